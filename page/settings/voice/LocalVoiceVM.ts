import { LatestAnswer } from '@/framework/requests/latestAnswer';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import { fetchWithin } from '@/voice/clients/localModelService';
import { DEFAULT_VOICE_SETTINGS, type LocalRecognition, normalizeTimeout } from '@/voice/settings/voiceSettings';
import { voiceSettingsStore } from '@/voice/settings/voiceSettingsStore';
import { saveVoiceSettings } from './saveVoiceSettings';

const TEST_TIMEOUT_MS = 3000;

const draftOf = (settings: LocalRecognition) => ({
  timeout: String(settings.localTimeoutMs),
  probeUrl: settings.localProbeUrl,
  transcribeUrl: settings.localTranscribeUrl,
});

type Draft = ReturnType<typeof draftOf>;

/** The form of the local recognition server. Nothing is stored until Save. */
export class LocalVoiceVM extends ProviderListener {
  testStatus: 'idle' | 'loading' | 'success' | 'failed' = 'idle';

  /** Only the fields that were typed into. The others follow what is stored, also by a migration or another window. */
  #edited: Partial<Draft> | undefined;
  readonly #tests = new LatestAnswer();

  get draft(): Draft {
    return { ...draftOf(voiceSettingsStore.get()), ...this.#edited };
  }

  get isDirty(): boolean {
    return JSON.stringify(this.draft) !== JSON.stringify(draftOf(voiceSettingsStore.get()));
  }

  edit(changes: Partial<Draft>): void {
    this.#edited = { ...this.#edited, ...changes };
    this.#tests.drop();
    this.#showStatus('idle');
  }

  restoreDefaults(): void {
    this.edit(draftOf(DEFAULT_VOICE_SETTINGS));
  }

  /** The store keeps its address in place of one that is none, and the form then shows that again. */
  save(): void {
    const { timeout, probeUrl: localProbeUrl, transcribeUrl: localTranscribeUrl } = this.draft;
    if (!saveVoiceSettings({ localTimeoutMs: normalizeTimeout(Number(timeout)), localProbeUrl, localTranscribeUrl }))
      return;
    this.#edited = undefined;
    this.notifyListener();
  }

  async testConnection(): Promise<void> {
    this.#showStatus('loading');
    await this.#tests.run(
      // Without its scheme an address would be read as a path of this page, which always answers.
      async () => fetchWithin(TEST_TIMEOUT_MS, new URL(this.draft.probeUrl).href, { redirect: 'manual' }),
      ({ ok }) => this.#showStatus(ok ? 'success' : 'failed'),
      () => this.#showStatus('failed'),
    );
  }

  #showStatus(status: LocalVoiceVM['testStatus']): void {
    this.testStatus = status;
    this.notifyListener();
  }
}
