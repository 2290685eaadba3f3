/*
 * Draws the switch for local recognition and, while it is on, the form for its server. The switch
 * is stored at once, whereas the fields are edited in the view model's draft and reach the store
 * only through Save. The connection test uses the address in the draft, so it can be tried before
 * it is saved.
 */
import { Field } from '@/framework/controls/Field';
import { Switch } from '@/framework/controls/Switch';
import { VZButton } from '@/framework/controls/VZButton';
import { VZInput } from '@/framework/controls/VZInput';
import { useUnfinishedForm } from '@/framework/leaving/useUnfinishedWork';
import { useI18n } from '@/framework/text/I18nProvider';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import { useVoiceSettings } from '@/voice/settings/useVoiceSettings';
import { SettingsRow, SettingsStatusTag } from '../SettingsSection';
import { useSettingsT } from '../settingsTexts';
import { LocalVoiceVM } from './LocalVoiceVM';
import { saveVoiceSettings } from './saveVoiceSettings';

/**
 * A text key and a tone for each testStatus of the view model. The const assertion keeps the keys
 * as literal types, which the text function demands.
 */
const TEST_TAGS = {
  idle: ['value.notTested', 'neutral'],
  loading: ['value.testing', 'neutral'],
  success: ['value.connectionSuccess', 'success'],
  failed: ['value.connectionFailed', 'danger'],
} as const;

export function LocalVoiceSettings() {
  const { t } = useI18n();
  const text = useSettingsT();
  const { localEnabled } = useVoiceSettings();
  // The view model belongs to this component and not to the block below, so switching local
  // recognition off and on again keeps what was typed.
  const vm = useViewModel(() => new LocalVoiceVM());
  // Dirty means that the draft differs from the store, not that something was typed: changing a
  // stored 5000 to 6000 and back to 5000 leaves the form clean. The hook stands outside the
  // conditional block, so unsaved fields also count while the switch is off.
  useUnfinishedForm(vm.isDirty);
  const { draft, testStatus } = vm;
  // An edit to any field, the timeout included, drops a running test and sets the status back to
  // idle, so the tag never shows a result for an address that has since been changed.
  const [label, tone] = TEST_TAGS[testStatus];

  return (
    <>
      <SettingsRow title={text('row.localVoice')} description={text('row.localVoiceDescription')}>
        <Switch
          aria-label={text('row.localVoice')}
          checked={localEnabled}
          onChange={(isOn) => saveVoiceSettings({ localEnabled: isOn })}
        />
      </SettingsRow>
      {localEnabled && (
        <div className="vz-local-voice">
          <Field className="vz-local-voice__timeout" label={text('row.localTimeout')}>
            <VZInput inputMode="numeric" value={draft.timeout} onChange={(timeout) => vm.edit({ timeout })} />
          </Field>
          <Field label={text('row.localProbeUrl')} aside={<SettingsStatusTag tone={tone} label={text(label)} />}>
            <div className="vz-local-voice__line">
              <VZInput spellCheck={false} value={draft.probeUrl} onChange={(probeUrl) => vm.edit({ probeUrl })} />
              <VZButton
                disabled={testStatus === 'loading' || !draft.probeUrl.trim()}
                onClick={() => void vm.testConnection()}
              >
                {text('action.testConnection')}
              </VZButton>
            </div>
          </Field>
          <Field label={text('row.localTranscribeUrl')}>
            <VZInput
              spellCheck={false}
              value={draft.transcribeUrl}
              onChange={(transcribeUrl) => vm.edit({ transcribeUrl })}
            />
          </Field>
          <div className="vz-local-voice__line">
            <VZButton variant="ghost" onClick={() => vm.restoreDefaults()}>
              {text('action.restoreDefaults')}
            </VZButton>
            <VZButton variant="primary" disabled={!vm.isDirty} onClick={() => vm.save()}>
              {t('base.common.save')}
            </VZButton>
          </div>
        </div>
      )}
    </>
  );
}
