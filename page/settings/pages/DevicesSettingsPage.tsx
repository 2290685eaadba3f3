/*
 * Shows where else the product can be used, as cards in groups. A static table describes the
 * resources, and a card renders just the parts its entry has. The phone entries name an updater
 * path instead of a description; for them the card looks up a download address and shows it as a
 * QR code, with states for loading and failure.
 */
import { QRCodeSVG } from 'qrcode.react';
import { ZERuv } from '@/framework/app/ZERuv';
import { Spinner } from '@/framework/controls/Spinner';
import { VZButton } from '@/framework/controls/VZButton';
import { ANDROID_UPDATER_PATH, IOS_UPDATER_PATH, useMobileDownloadUrl } from '@/framework/download/mobileDownload';
import { apiFetchJson } from '@/framework/rest/apiFetch';
import { makerLinks } from '../makerLinks';
import { ComingSoonTag, OutsideLink, SettingsPageFrame, SettingsSection } from '../SettingsSection';
import { type SettingsKey, useSettingsT } from '../settingsTexts';
import { ResourceBrandIcon, type ResourceId } from './ResourceBrandIcon';
import './pages.css';

/**
 * The optional fields are independent of each other: each one present adds its part to the card.
 * The windows entry, for instance, gives a description and the tag, but no link and no code.
 */
interface SettingsResource {
  /**
   * Also the card's React key, the choice of its icon and the end of its title's text key, so it
   * must be unique and have a text under "resource.".
   */
  id: ResourceId;
  /** A phone app shows the QR code of the address that the updater names there, in place of a description. */
  updaterPath?: string;
  descriptionKey?: SettingsKey;
  isComingSoon?: boolean;
  source?: string;
  /**
   * Names an entry of makerLinks, not an address, because the address is a setting of the build
   * and may be missing.
   */
  link?: { to: keyof ReturnType<typeof makerLinks>; textKey: SettingsKey };
}

/**
 * The order here is the order on the page, for the groups and for the cards in them.
 */
const settingsResourceGroups: { titleKey: SettingsKey; resources: SettingsResource[] }[] = [
  {
    titleKey: 'resource.mobile',
    resources: [
      { id: 'android', updaterPath: ANDROID_UPDATER_PATH, link: { to: 'android', textKey: 'action.download' } },
      { id: 'iphone', updaterPath: IOS_UPDATER_PATH },
    ],
  },
  {
    titleKey: 'resource.desktop',
    resources: [
      { id: 'windows', descriptionKey: 'resource.windowsDescription', isComingSoon: true },
      { id: 'macos', descriptionKey: 'resource.macosDescription', isComingSoon: true },
    ],
  },
  {
    titleKey: 'resource.extensions',
    resources: [
      { id: 'chrome', descriptionKey: 'resource.chromeDescription', link: { to: 'chrome', textKey: 'action.install' } },
      {
        id: 'openclaw',
        descriptionKey: 'resource.openclawDescription',
        source: 'ClawHub · GitHub',
        link: { to: 'openclaw', textKey: 'action.viewProject' },
      },
    ],
  },
];

export function DevicesSettingsPage() {
  const text = useSettingsT();
  return (
    <SettingsPageFrame title={text('page.devices.title')} description={text('page.devices.description')}>
      {settingsResourceGroups.map(({ titleKey, resources }) => (
        <SettingsSection key={titleKey} title={text(titleKey)}>
          <div className="vz-resources">
            {resources.map((resource) => (
              <ResourceCard key={resource.id} {...resource} />
            ))}
          </div>
        </SettingsSection>
      ))}
    </SettingsPageFrame>
  );
}

/**
 * The maker's links are looked up during rendering, when the card has a link to show. The code is
 * a component of its own, so its hook runs only for cards with an updater path and the others
 * start no lookup.
 */
function ResourceCard({ id, updaterPath, descriptionKey, isComingSoon, source, link }: SettingsResource) {
  const text = useSettingsT();
  const title = text(`resource.${id}`);
  return (
    <article className="vz-resource" aria-label={title}>
      <ResourceBrandIcon id={id} />
      <div className="vz-resource__text">
        <h4>{title}</h4>
        {descriptionKey && <p className="vz-settings__description">{text(descriptionKey)}</p>}
        {source && <p className="vz-settings__description">{text('resource.sourcePrefix') + source}</p>}
        {link && <OutsideLink href={makerLinks()[link.to]}>{text(link.textKey)}</OutsideLink>}
      </div>
      {updaterPath && <DownloadCode path={updaterPath} label={`${title} QR code`} />}
      {isComingSoon && <ComingSoonTag />}
    </article>
  );
}

/**
 * The three states exclude each other, so the figure holds a spinner, a code or a message with a
 * retry button. It is marked busy only while loading, and the failure is an alert, so that screen
 * readers announce it.
 */
function DownloadCode({ path, label }: { path: string; label: string }) {
  const text = useSettingsT();
  const download = useMobileDownloadUrl(path, apiFetchJson, ZERuv.apiClient.config.apiURL);
  return (
    <figure className="vz-resource__code" aria-label={label} aria-busy={download.status === 'loading'}>
      {download.status === 'loading' && <Spinner />}
      {download.status === 'ready' && (
        <div className="vz-resource__paper" data-theme="light">
          <QRCodeSVG value={download.downloadUrl} size={104} aria-label={download.downloadUrl} />
        </div>
      )}
      {download.status === 'error' && (
        <>
          <p role="alert">{text('value.qrLoadFailed')}</p>
          <VZButton size="sm" onClick={download.retry}>
            {text('action.retry')}
          </VZButton>
        </>
      )}
    </figure>
  );
}
