/*
 * Shows where downloads go and whether to ask before saving. Both rows read one record through a
 * single view model, so a change in either makes both busy, and the shell's reply refreshes both.
 * The folder's path is only displayed here; the button asks the shell to let the user choose
 * another.
 */
import { Switch } from '@/framework/controls/Switch';
import { VZButton } from '@/framework/controls/VZButton';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import type { EnvironmentProps } from '../environment';
import { ComingSoonTag, SettingsPageFrame, SettingsRow, SettingsSection } from '../SettingsSection';
import { useSettingsT } from '../settingsTexts';
import { ShellSettingVM } from './ShellSettingVM';
import { downloadSettingsAdapter } from './shellAdapters';

export function DownloadsSettingsPage({ environment }: EnvironmentProps) {
  const text = useSettingsT();
  const vm = useViewModel(() => new ShellSettingVM(environment, downloadSettingsAdapter.get));
  // Undefined until the first answer, after a failed first read, and without a shell. A later
  // change that fails leaves the record as it was.
  const settings = vm.value;
  // While the first read runs this is false, so neither a control nor the tag shows yet.
  const missing = !vm.isLoading && <ComingSoonTag />;
  // The path joins the description only when there is a record, so no empty code element is left
  // behind.
  const description = (
    <>
      {text('row.downloadDirectoryDescription')}
      {settings && <code className="vz-settings__path">{settings.directory}</code>}
    </>
  );

  return (
    <SettingsPageFrame title={text('page.downloads.title')}>
      <SettingsSection title={text('section.downloads')}>
        <SettingsRow title={text('row.downloadDirectory')} description={description}>
          {settings ? (
            <VZButton
              aria-description={text('row.downloadDirectory')}
              aria-disabled={vm.isBusy}
              onClick={() => vm.change(downloadSettingsAdapter.chooseDirectory)}
            >
              {text('action.change')}
            </VZButton>
          ) : (
            missing
          )}
        </SettingsRow>
        <SettingsRow title={text('row.askBeforeSaving')} description={text('row.askBeforeSavingDescription')}>
          {settings ? (
            <Switch
              aria-label={text('row.askBeforeSaving')}
              aria-disabled={vm.isBusy}
              checked={settings.askBeforeSaving}
              onChange={(asks) => vm.change((ipc) => downloadSettingsAdapter.set(ipc, asks))}
            />
          ) : (
            missing
          )}
        </SettingsRow>
      </SettingsSection>
    </SettingsPageFrame>
  );
}
