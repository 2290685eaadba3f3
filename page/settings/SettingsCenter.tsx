/*
 * Shows the settings as a dialog with a list of pages at the side and the current page in a column
 * beside it. The page drawn follows from two sources: the entry chosen here and, ahead of it, a
 * request from outside to open the secrets. Changes of page pass through `place.leave`, which can
 * ask about unfinished work before it lets them happen. The same way is taken when a clicked
 * notification brings up its chat and the dialog has to close.
 */
import { LogOut } from 'lucide-react';
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { Zoz } from '@/framework/analytics/zoz';
import { subscribeBus } from '@/framework/app/bus';
import { MenuItem } from '@/framework/controls/Menu';
import { usePage } from '@/framework/controls/usePage';
import { VZModal } from '@/framework/controls/VZModal';
import { lateView } from '@/framework/late/lateView';
import { useInnerPlace } from '@/framework/leaving/useUnfinishedWork';
import { useI18n } from '@/framework/text/I18nProvider';
import { useVoiceSettings } from '@/voice/settings/useVoiceSettings';
import { detectRuntimeEnvironment } from './environment';
import type { SettingsPageInputs } from './SettingsPage';
import { getAvailableSettingsGroups, type SettingsPageId } from './settingsGroups';
import { settingsT } from './settingsTexts';
import './settings.css';

/** Only the pages come late. The frame is always at hand, and with it the way to log out. */
export const LateSettingsPage = lateView(() => import('./SettingsPage').then((m) => m.SettingsPage));

/**
 * Without `onLogout` the side has no entry for logging out. `onSecretsClosed` has to clear
 * `openSecretsRequest`, since the secrets stay in view for as long as a request is there.
 */
interface SettingsCenterProps extends SettingsPageInputs {
  onClose(): void;
  onLogout?(): void;
  onSecretsClosed(): void;
}

/** Open for as long as it is drawn, so each opening begins on the first page. */
export function SettingsCenter({ onClose, onLogout, onSecretsClosed, ...inputs }: SettingsCenterProps) {
  const { t } = useI18n();
  // Passed uncalled, so React runs it for the first draw only and the environment stays the same
  // while the dialog is open.
  const [environment] = useState(detectRuntimeEnvironment);
  const groups = getAvailableSettingsGroups(environment, useVoiceSettings());
  const [chosen, setChosen] = useState<SettingsPageId | 'secrets'>('general');
  const currentEntry = useRef<HTMLButtonElement>(null);
  useEffect(() => Zoz.shared.track('settings_menu_opened'), []);

  // The groups depend on the voice settings as well, so the chosen page can drop out while the
  // dialog is open. Setting the state during the draw makes React start over before it draws the
  // children. The secrets are in no group and are let through by name.
  const exists = chosen === 'secrets' || groups.some(({ items }) => items.some(({ id }) => id === chosen));
  if (!exists) setChosen('general');
  // A request wins over the choice. With "general" chosen and a request present, the page is
  // "secrets" and the marked entry "account", as the secrets have no entry of their own.
  const page = inputs.openSecretsRequest ? 'secrets' : chosen;
  const selected = page === 'secrets' ? 'account' : page;
  const column = useRef<HTMLDivElement>(null);
  // Two requests in a row give "secrets 1" and "secrets 2", so the second gets a new column
  // although the page is the same.
  const columnKey = `${page} ${inputs.openSecretsRequest?.sequence}`;
  const columnPage = usePage(column, columnKey);
  const place = useInnerPlace();
  // Lets the effect below subscribe once and still call the `onClose` of the latest draw.
  const makeWay = useEffectEvent(() => place.leave(onClose));
  // A notification's chat would open unseen. Any other was asked for before the settings were, and has come late.
  useEffect(() => {
    let isAskedFor = false;
    const stops = [
      subscribeBus('vz:notification-clicked', () => {
        isAskedFor = true;
      }),
      subscribeBus('vz:conversation-shown', () => {
        // The flag is lowered with the first chat shown, whatever the user answers, so a later
        // chat doesn't close the settings on the strength of an old click.
        if (isAskedFor) makeWay();
        isAskedFor = false;
      }),
    ];
    return () => {
      for (const stop of stops) stop();
    };
  }, []);

  // Compares with the page in view, not with the choice: when a request covers a chosen "general",
  // pressing General must still lead there. The request is given up along with the secrets, or it
  // would go on overriding the new choice.
  function select(id: typeof chosen) {
    if (id === page) return;
    place.leave(() => {
      setChosen(id);
      if (page === 'secrets') onSecretsClosed();
    });
  }

  return (
    <VZModal
      visible
      className="vz-settings-center-modal"
      ariaLabel={settingsT('title')}
      width={1080}
      bodyStyle={{ display: 'flex', padding: 0 }}
      place={place}
      onCancel={onClose}
    >
      <div className="vz-settings__side">
        <h2 className="vz-settings__name">{settingsT('title')}</h2>
        <nav className="vz-settings__nav" aria-label={settingsT('navigation')}>
          {groups.map(({ titleKey, items }) => (
            <div key={titleKey}>
              <h3 className="vz-settings__group">{settingsT(titleKey)}</h3>
              {items.map(({ id, labelKey, Icon }) => (
                <MenuItem
                  key={id}
                  ref={id === selected ? currentEntry : undefined}
                  role="button"
                  icon={<Icon />}
                  aria-current={id === selected ? 'page' : undefined}
                  onClick={() => select(id)}
                >
                  {settingsT(labelKey)}
                </MenuItem>
              ))}
            </div>
          ))}
        </nav>
        {onLogout && (
          <div className="vz-settings__foot">
            <MenuItem role="button" danger icon={<LogOut />} onClick={onLogout}>
              {t('base.navRail.settingsPanel.logout')}
            </MenuItem>
          </div>
        )}
      </div>

      {/* A new column for each page and each request, so that it starts afresh and at its top. */}
      <div key={columnKey} ref={column} className="vz-settings__content" {...columnPage}>
        <LateSettingsPage
          {...inputs}
          page={page}
          environment={environment}
          onSecrets={() => select('secrets')}
          onLeaveSecrets={() => {
            // The back button disappears with its column, so the focus moves to the side list. The
            // account entry is already the marked one while the secrets are shown, so the ref
            // points to it without waiting for the next draw.
            select('account');
            currentEntry.current?.focus();
          }}
        />
      </div>
    </VZModal>
  );
}
