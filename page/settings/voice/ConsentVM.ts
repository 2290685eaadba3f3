import { LatestAnswer } from '@/framework/requests/latestAnswer';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import { getDocument } from '@/voice/clients/voiceService';
import { voiceRuntime } from '@/voice/engine/voiceRuntime';
import { voiceSettingsStore } from '@/voice/settings/voiceSettingsStore';
import { beginSaving } from '../settingsTexts';
import { switchVoiceInput } from './saveVoiceSettings';

/** The terms of voice input, and the user's answer to them. */
export class ConsentVM extends ProviderListener {
  /** HTML from outside: none while it loads, empty when it couldn't be loaded. */
  terms: string | undefined;
  allowsFeedback = false;
  isSaving = false;

  readonly #answers = new LatestAnswer();

  override didMount(): void {
    void this.#answers.run(
      () => getDocument('asr_service_doc'),
      (document) => this.#show(document?.content ?? ''),
      () => this.#show(''),
    );
  }

  override didUnMount(): void {
    this.#answers.drop();
  }

  setAllowsFeedback(allows: boolean): void {
    this.allowsFeedback = allows;
    this.notifyListener();
  }

  /** Answers whether voice input is on now. */
  async accept(): Promise<boolean> {
    this.isSaving = true;
    this.notifyListener();
    const complain = beginSaving();
    try {
      await voiceRuntime.acceptVoiceInput(this.allowsFeedback);
      voiceSettingsStore.acknowledge();
      return switchVoiceInput(true);
    } catch {
      complain();
      return false;
    } finally {
      this.isSaving = false;
      this.notifyListener();
    }
  }

  #show(terms: string): void {
    this.terms = terms;
    this.notifyListener();
  }
}
