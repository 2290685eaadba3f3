/*
 * Draws a bell button and the flyout menu that it opens, both from one QuickMuteVM. The view model
 * knows whether notifications are paused, whether the menu is open and which time was entered; the
 * component itself keeps just a reference to the button. A choice goes to vm.choose(), which
 * closes the menu after a successful save, and otherwise leaves a failed action that the menu
 * offers to retry.
 */
import { Bell, BellOff, ChevronDown, ChevronUp } from 'lucide-react';
import { useRef } from 'react';
import { formatLocalDateTime } from '@/base/quickMute/quickMuteTime';
import { MenuItem, MenuSeparator } from '@/framework/controls/Menu';
import { NavFlyout } from '@/framework/controls/NavFlyout';
import { VZButton } from '@/framework/controls/VZButton';
import { VZInput } from '@/framework/controls/VZInput';
import { useI18n } from '@/framework/text/I18nProvider';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import { QuickMuteVM } from './QuickMuteVM';
import { RailButton } from './RailButton';
import './QuickMuteSidebar.css';

/**
 * The choices that need no time, each with its text key. The first element goes to vm.choose() as
 * it is, so "as const" is needed: a plain string would not fit the action type.
 */
const CHOICES = [
  ['manual', 'base.navRail.settingsCenter.action.muteManual'],
  ['30m', 'base.navRail.settingsCenter.action.mute30m'],
  ['1h', 'base.navRail.settingsCenter.action.mute1h'],
] as const;

/** The bell in the rail, and its menu that pauses notifications. */
export function QuickMuteSidebar() {
  const { t } = useI18n();
  const vm = useViewModel(() => new QuickMuteVM());
  // The flyout is a sibling of the button, not its child, and finds it through this reference.
  const trigger = useRef<HTMLButtonElement>(null);
  // The menu's state exists only while the menu is open, so its presence is the open flag and no
  // second flag can disagree with it.
  const open = vm.menu !== undefined;

  return (
    <>
      <RailButton
        ref={trigger}
        icon={vm.active ? <BellOff size={20} /> : <Bell size={20} />}
        label={t(`base.navRail.settingsCenter.value.${vm.active ? 'muted' : 'remindersOn'}`)}
        aria-haspopup="menu"
        aria-expanded={open}
        onClick={() => vm.setOpen(!open)}
      />
      <NavFlyout
        open={open}
        triggerRef={trigger}
        onOpenChange={(next) => vm.setOpen(next)}
        role="menu"
        ariaLabel={t('base.navRail.quickMute.menuTitle')}
      >
        <QuickMuteMenu vm={vm} />
      </NavFlyout>
    </>
  );
}

/**
 * The content of the flyout. It holds no state: what the user enters goes into vm.menu through
 * changeMenu(), and comes back with the next render.
 */
function QuickMuteMenu({ vm }: { vm: QuickMuteVM }) {
  const { t } = useI18n();
  // A closed menu has no state to show, and the fields below could not be read from undefined.
  if (!vm.menu) return null;
  // A failed action stays together with the entered time, so a retry of "custom" sends the same
  // time again.
  const { customOpen, customTime, failedAction } = vm.menu;
  // True until the store has answered for the first time, and again while a choice is being saved.
  const { disabled } = vm;

  // The min of the time field does not replace the check in choose(): an empty or past time typed
  // there sends nothing to the store and comes back as the failed action. The entry that resumes
  // notifications appears only while they are paused.
  return (
    <>
      <div className="vz-quick-mute__head">
        <b>{t('base.navRail.quickMute.menuTitle')}</b>
        <p className="vz-quick-mute__hint">{t('base.navRail.quickMute.menuHint')}</p>
      </div>
      {CHOICES.map(([action, text]) => (
        <MenuItem key={action} disabled={disabled} onClick={() => vm.choose(action)}>
          {t(text)}
        </MenuItem>
      ))}
      <MenuItem
        disabled={disabled}
        aria-expanded={customOpen}
        trailing={customOpen ? <ChevronUp /> : <ChevronDown />}
        onClick={() => vm.changeMenu({ customOpen: !customOpen })}
      >
        {t('base.navRail.quickMute.chooseDateTime')}
      </MenuItem>
      {customOpen && (
        <div className="vz-quick-mute__custom">
          <VZInput
            type="datetime-local"
            aria-label={t('base.navRail.settingsCenter.row.customMuteTime')}
            min={formatLocalDateTime(new Date())}
            value={customTime}
            onChange={(text) => vm.changeMenu({ customTime: text })}
          />
          <VZButton variant="primary" block disabled={disabled} onClick={() => vm.choose('custom')}>
            {t('base.navRail.settingsCenter.action.muteUntil')}
          </VZButton>
        </div>
      )}
      {vm.active && (
        <>
          <MenuSeparator />
          <MenuItem icon={<Bell />} disabled={disabled} onClick={() => vm.choose('resume')}>
            {t('base.navRail.settingsCenter.action.resume')}
          </MenuItem>
        </>
      )}
      {failedAction && (
        <p className="vz-quick-mute__error" role="alert">
          {t('base.navRail.settingsCenter.value.saveFailed')}{' '}
          <button type="button" className="vz-link" onClick={() => vm.choose(failedAction)}>
            {t('base.navRail.settingsCenter.action.retry')}
          </button>
        </p>
      )}
    </>
  );
}
