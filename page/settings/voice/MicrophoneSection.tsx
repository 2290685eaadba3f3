/*
 * Lets the user choose a microphone and shows whether the page may use it. The chosen id comes
 * from the stored voice settings, while the list of devices and the permission come from the view
 * model, which follows changes in both. The permission decides the description, the tag and the
 * button: prompt offers to ask for access, denied leads to the settings or a guide.
 */
import { Select } from '@/framework/controls/Select';
import { VZButton } from '@/framework/controls/VZButton';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import { useVoiceSettings } from '@/voice/settings/useVoiceSettings';
import { getVoiceOs } from '@/voice/settings/voiceShortcuts';
import { openSystemSettings } from '../desktop/shellAdapters';
import type { EnvironmentProps } from '../environment';
import { SettingsRow, SettingsSection, SettingsStatusTag } from '../SettingsSection';
import { useSettingsT } from '../settingsTexts';
import { MicrophoneVM } from './MicrophoneVM';
import { saveVoiceSettings } from './saveVoiceSettings';

export function MicrophoneSection({ environment }: EnvironmentProps) {
  const text = useSettingsT();
  const vm = useViewModel(() => new MicrophoneVM());
  const { microphoneDeviceId } = useVoiceSettings();
  // An empty id means the system default, which has its own option. Any other id missing from the
  // list counts as unlisted: with 'usb' stored and no devices known yet, every() is true for the
  // empty list. The hidden option added below then gives the Select a label for its value without
  // offering it as a choice.
  const isUnlisted = microphoneDeviceId !== '' && vm.devices.every(({ deviceId }) => deviceId !== microphoneDeviceId);
  const isWeb = environment.target === 'web';
  const client = isWeb ? 'Web' : 'Desktop';
  const system = getVoiceOs(environment.os) === 'macos' ? 'Macos' : 'Windows';
  /** Whose settings hold a refusal. */
  const keeper = isWeb ? 'Web' : system;

  // The suffixes complete text keys. On a macOS desktop a refusal reads row.microphoneDeniedMacos,
  // while a granted permission reads row.microphoneGrantedDesktop, since only a refusal depends on
  // the system.
  const states = {
    granted: { note: `row.microphoneGranted${client}`, tag: 'value.granted', tone: 'success' },
    denied: { note: `row.microphoneDenied${keeper}`, tag: 'value.denied', tone: 'danger' },
    prompt: { note: `row.microphonePrompt${client}`, tag: 'value.unauthorized', tone: 'attention' },
    unsupported: { note: `row.microphoneUnsupported${client}`, tag: 'value.unsupported', tone: 'neutral' },
  } as const;
  // Undefined until the browser has answered; the row then shows its general description, with no
  // tag and no button.
  const state = vm.permission && states[vm.permission];

  return (
    <SettingsSection title={text('section.audioDevice')}>
      <SettingsRow title={text('row.microphoneInput')} description={text('row.microphoneInputDescription')}>
        <Select
          aria-label={text('row.microphoneInput')}
          options={[
            { value: '', label: text('value.systemDefaultMicrophone') },
            ...vm.devices.map(({ deviceId, label }) => ({ value: deviceId, label: label || text('value.microphone') })),
            ...(isUnlisted ? [{ value: microphoneDeviceId, label: text('value.microphone'), hidden: true }] : []),
          ]}
          value={microphoneDeviceId}
          onChange={(id) => saveVoiceSettings({ microphoneDeviceId: id })}
        />
      </SettingsRow>
      <SettingsRow
        title={text('row.microphonePermission')}
        description={text(state?.note ?? `row.microphonePermission${client}Description`)}
      >
        {state && <SettingsStatusTag tone={state.tone} label={text(state.tag)} />}
        {vm.permission === 'prompt' && (
          <VZButton onClick={() => void vm.grant()}>{text('action.allowMicrophone')}</VZButton>
        )}
        {vm.permission === 'denied' && (
          <VZButton onClick={() => void openSystemSettings('microphone', `row.microphoneGuide${keeper}`)}>
            {text(isWeb ? 'action.viewHowToEnable' : 'action.openSystemSettings')}
          </VZButton>
        )}
      </SettingsRow>
    </SettingsSection>
  );
}
