/*
 * Builds the about page out of an identity block, rows of links and a footer. The caller hands in
 * the result of the last version check, and Identity turns its status into a note, a tag and a
 * button label, showing the note and the tag only on the web. Link addresses are either fixed
 * paths or come from the build's settings. LinkRow resolves them and gives a click to the desktop
 * shell if there is one that can take it; otherwise the click keeps its default action.
 */
import type { MouseEvent } from 'react';
import { Zoz } from '@/framework/analytics/zoz';
import { ZERuv } from '@/framework/app/ZERuv';
import { Logo } from '@/framework/controls/Logo';
import { VZButton } from '@/framework/controls/VZButton';
import { getDesktopLinksBridge } from '@/framework/desktop/desktopBridge';
import { isSafeUrl } from '@/framework/format/security';
import type { VersionCheckResult } from '@/framework/format/versionCheck';
import type { EnvironmentProps } from '../environment';
import { makerLinks } from '../makerLinks';
import {
  ExternalSettingsRow,
  OutsideLink,
  SettingsPageFrame,
  SettingsRow,
  SettingsSection,
  SettingsStatusTag,
  type StatusTone,
} from '../SettingsSection';
import { type SettingsKey, useSettingsT } from '../settingsTexts';
import { resolveWebAddress } from '../webAddress';
import './AboutSettingsPage.css';

export interface AboutSettingsProps {
  aboutUpdateStatus: VersionCheckResult;
  onAbout(): void;
  /**
   * Without this handler the guide's row is left out.
   */
  onOpenOnboarding?(): void;
}

/**
 * The Record type demands an entry for every status the version check can report, so a new status
 * does not compile until its texts and tone are chosen here.
 */
const STATUSES: Record<VersionCheckResult['status'], { note: SettingsKey; tag: SettingsKey; tone: StatusTone }> = {
  update: { note: 'about.updateAvailableDescription', tag: 'value.updateAvailable', tone: 'attention' },
  error: { note: 'about.updateCheckFailedDescription', tag: 'value.updateCheckFailed', tone: 'danger' },
  latest: { note: 'about.latestVersionDescription', tag: 'value.latestVersion', tone: 'success' },
  skipped: { note: 'about.webUpdateDescription', tag: 'value.updateNotChecked', tone: 'neutral' },
};

export function AboutSettingsPage(props: AboutSettingsProps & EnvironmentProps) {
  const text = useSettingsT();
  // Read on each render, because the address of the about link depends on the current locale.
  const links = makerLinks();

  // The row that calls this is rendered only when the handler exists; the optional call is there
  // because that check does not narrow the type inside this function.
  function openGuide() {
    Zoz.shared.track('settings_onboarding_guide_reopened');
    props.onOpenOnboarding?.();
  }

  return (
    <SettingsPageFrame title={text('page.about.title')}>
      <Identity {...props} />
      <SettingsSection title={text('section.help')}>
        {props.onOpenOnboarding && <SettingsRow title={text('row.guide')} onClick={openGuide} />}
        <LinkRow title={text('row.feedback')} address={links.feedback} />
      </SettingsSection>
      <SettingsSection title={text('section.productInfo')}>
        <LinkRow title={text('row.productManual')} address="/product-docs" />
        <LinkRow title={text('row.changelog')} address="/changelog" usageEvent="settings_changelog_viewed" />
        <LinkRow title={text('row.officialWebsite')} address={links.website} />
        <LinkRow title={text('row.openSource')} address={links.openSource} />
        <LinkRow title={text('row.license')} address={links.license} />
      </SettingsSection>
      <footer className="vz-about__maker">
        <svg viewBox="0 0 24 24" role="img" aria-label={text('about.corvelleLogoAlt')}>
          <path d="M18.4 5.6a9 9 0 1 0 0 12.8M12 9l3 3-3 3-3-3Z" />
        </svg>
        <p>{text('about.developedBy')}</p>
        <OutsideLink href={links.about}>{text('about.learnCorvelle')}</OutsideLink>
        <OutsideLink href={links.website}>{text('about.enterpriseSupport')}</OutsideLink>
      </footer>
    </SettingsPageFrame>
  );
}

/**
 * The button's label has to agree with what onAbout does: in useAboutUpdate, the status 'update'
 * leads to a reload and every other status to a new check.
 */
function Identity({ environment: { target, os }, aboutUpdateStatus, onAbout }: AboutSettingsProps & EnvironmentProps) {
  const text = useSettingsT();
  const isWeb = target === 'web';
  // Only a result with the status 'update' is read for a version; for the others the note is given
  // an empty one.
  const version = aboutUpdateStatus.status === 'update' ? aboutUpdateStatus.version : '';
  const { note, tag, tone } = STATUSES[aboutUpdateStatus.status];
  // On a system other than the three desktop ones the middle entry is false, and the filter drops
  // it before the join. A phone's browser thus shows two facts with one separator between them,
  // not an empty place.
  const facts = [
    text(`about.${target}`),
    (os === 'macos' || os === 'windows' || os === 'linux') && text(`about.${os}`),
    text('page.about.versionPrefix') + text('about.versionSeparator') + ZERuv.config.appVersion,
  ];

  return (
    <div className="vz-about__identity">
      <span role="img" aria-label={text('about.zunoLogoAlt')}>
        <Logo size={48} />
      </span>
      <div className="vz-about__text">
        <div className="vz-about__name">
          <b>{isWeb ? 'Zuno Web' : 'Zuno Desktop'}</b>
          {isWeb && <SettingsStatusTag tone={tone} label={text(tag)} />}
        </div>
        <p className="vz-settings__description">{facts.filter(Boolean).join(' · ')}</p>
        {isWeb && <p className="vz-settings__description">{text(note, { version })}</p>}
      </div>
      <VZButton onClick={onAbout}>
        {text(aboutUpdateStatus.status === 'update' ? 'action.refresh' : 'action.checkUpdate')}
      </VZButton>
    </div>
  );
}

/** These are the product's own pages, so the shell opens them without asking whether their host is trusted. */
function LinkRow({ title, address, usageEvent }: { title: string; address?: string; usageEvent?: string }) {
  // A missing address skips the resolving, and the row then gets no address either.
  const href = address && resolveWebAddress(address);

  // The usage event is tracked first, so it counts in a browser as well as in the shell. The
  // default action is prevented only after the shell and the address have passed the checks, since
  // preventing it earlier would leave a plain browser with a dead row. A rejection from the shell
  // is swallowed so that it does not surface as an unhandled one.
  function open(event: MouseEvent) {
    if (usageEvent) Zoz.shared.track(usageEvent);
    const shell = getDesktopLinksBridge();
    if (!shell || !href || !isSafeUrl(href)) return;
    event.preventDefault();
    shell.openExternal(href).catch(() => {});
  }

  return <ExternalSettingsRow title={title} href={href} onClick={open} />;
}
