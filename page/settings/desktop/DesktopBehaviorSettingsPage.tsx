/*
 * Shows the shell's window and system settings, each row with either its control or a tag saying
 * that it is still to come. One view model holds the whole settings record, and a control sends
 * only the field it changes; the record that comes back then feeds all the rows. The keep-awake
 * row has a view model of its own, because that value is read and set by separate requests.
 */
import { type DesktopSettings, ZOOM_FACTORS, type ZoomFactor } from '@shared/desktopRecords';
import { Select } from '@/framework/controls/Select';
import { Switch } from '@/framework/controls/Switch';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import type { EnvironmentProps } from '../environment';
import { ComingSoonTag, SettingsPageFrame, SettingsRow, SettingsSection } from '../SettingsSection';
import { useSettingsT } from '../settingsTexts';
import { ShellSettingVM } from './ShellSettingVM';
import { desktopSettingsAdapter, keepAwakeAdapter } from './shellAdapters';

/**
 * The options carry strings, which the change handler turns back into numbers. Rounding is needed
 * because 1.1 * 100 is slightly more than 110 in floating point.
 */
const SCALES = ZOOM_FACTORS.map((factor) => ({ value: String(factor), label: `${Math.round(factor * 100)}%` }));

export function DesktopBehaviorSettingsPage({ environment }: EnvironmentProps) {
  const text = useSettingsT();
  const vm = useViewModel(() => new ShellSettingVM(environment, desktopSettingsAdapter.get));
  // The reply replaces the whole value, so the shell must answer a patch with the full record.
  // While a request runs the controls are only marked aria-disabled, and it is the view model that
  // ignores further changes.
  const save = (patch: Partial<DesktopSettings>) => vm.change((ipc) => desktopSettingsAdapter.set(ipc, patch));
  const { os } = environment;
  const settings = vm.value;
  // False during the first read, so that the rows stay empty for that time and do not flash the
  // tag. Once the read has failed, or when there is no shell, the tag takes the control's place.
  const missing = !vm.isLoading && <ComingSoonTag />;
  // Linux gets the tag in the rows fed by this value, even when the record was read. The interface
  // scale uses the record itself and so works there too.
  const system = os === 'linux' ? undefined : settings;
  // Without the tray, nothing on Windows would lead back to a window that was closed.
  const closing = os === 'windows' && system?.showOnTray === false ? undefined : system;

  // Each pair joins a field of the record to the row text that suits the system: launchAtLogin is
  // titled by row.launchAtLogin on macOS and by row.launchAtStartup elsewhere. The const assertion
  // keeps the names literal, so that the text keys built from them are type-checked.
  const switches = [
    ['launchAtLogin', os === 'macos' ? 'launchAtLogin' : 'launchAtStartup'],
    ['showOnTray', os === 'macos' ? 'menuBar' : 'systemTray'],
  ] as const;

  return (
    <SettingsPageFrame title={text('page.desktopBehavior.title')}>
      <SettingsSection title={text('section.display')}>
        <SettingsRow title={text('row.interfaceScale')} description={text('row.interfaceScaleDescription')}>
          {settings ? (
            <Select
              aria-label={text('row.interfaceScale')}
              aria-disabled={vm.isBusy}
              options={SCALES}
              value={String(settings.zoomFactor)}
              onChange={(factor) => save({ zoomFactor: Number(factor) as ZoomFactor })}
            />
          ) : (
            missing
          )}
        </SettingsRow>
      </SettingsSection>

      <SettingsSection title={text('section.system')}>
        {switches.map(([field, row]) => (
          <SettingsRow key={field} title={text(`row.${row}`)} description={text(`row.${row}Description`)}>
            {system ? (
              <Switch
                aria-label={text(`row.${row}`)}
                aria-disabled={vm.isBusy}
                checked={system[field]}
                onChange={(isOn) => save({ [field]: isOn })}
              />
            ) : (
              missing
            )}
          </SettingsRow>
        ))}
        <KeepAwakeRow environment={environment} />
        <SettingsRow title={text('row.closeWindowBehavior')} description={text('row.closeWindowBehaviorDescription')}>
          {closing ? (
            <Select<DesktopSettings['closeBehavior']>
              aria-label={text('row.closeWindowBehavior')}
              aria-disabled={vm.isBusy}
              options={[
                { value: 'background', label: text('value.continueInBackground') },
                { value: 'quit', label: text('value.quitZuno') },
              ]}
              value={closing.closeBehavior}
              onChange={(closeBehavior) => save({ closeBehavior })}
            />
          ) : (
            missing
          )}
        </SettingsRow>
      </SettingsSection>
    </SettingsPageFrame>
  );
}

/**
 * Being busy here does not block the page's other controls, nor they this one. The switch depends
 * on the shell being there, not on a value having been read, so it is in place from the first
 * render and stays after a failed read. It is also offered on Linux.
 */
function KeepAwakeRow({ environment }: EnvironmentProps) {
  const text = useSettingsT();
  const vm = useViewModel(() => new ShellSettingVM(environment, keepAwakeAdapter.get));
  return (
    <SettingsRow title={text('row.keepAwake')} description={text('row.keepAwakeDescription')}>
      {vm.hasShell ? (
        <Switch
          aria-label={text('row.keepAwake')}
          aria-disabled={vm.isBusy}
          checked={vm.value}
          onChange={(isOn) => vm.change((ipc) => keepAwakeAdapter.set(ipc, isOn), 'value.keepAwakeSaveFailed')}
        />
      ) : (
        <ComingSoonTag />
      )}
    </SettingsRow>
  );
}
