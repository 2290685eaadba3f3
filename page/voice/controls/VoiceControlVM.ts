import { beginDeed } from '@/framework/controls/deed';
import { floatingHost } from '@/framework/controls/dialogStack';
import { t } from '@/framework/text/i18n';
import type { VoiceMode } from '../clients/utterance';
import { DICTATION_FAILED, type DictationRequest, DictationVM } from '../engine/DictationVM';
import { describeMicrophoneError } from '../engine/microphone';
import type { VoiceRuntime } from '../engine/voiceRuntime';
import type { VoiceShortcut } from '../settings/voiceSettings';
import { voiceSettingsStore } from '../settings/voiceSettingsStore';
import { getVoiceOs, getVoiceShortcut } from '../settings/voiceShortcuts';
import { PushToTalk, type Talker } from './PushToTalk';
import { capture, type DictationField, placeResult, textToEdit } from './placement';

export interface VoiceControlHost extends Pick<DictationRequest, 'getChatContext' | 'onStarted'> {
  /** Beside a form's field dictation is a small help: it keeps quiet about the microphone, and gives up sooner. */
  place: 'composer' | 'form';
  /** None while it isn't drawn. */
  field(): DictationField | undefined;
  /** Before the microphone is asked for. */
  onStarting?(): void;
}

/** A dictation that is tied to a field and operated by a button, a menu and the shortcut. */
export class VoiceControlVM extends DictationVM implements Talker {
  readonly #host: () => VoiceControlHost;
  #isPreparing = false;
  #startedIn?: HTMLElement;
  #stopListening?: () => void;

  constructor(host: () => VoiceControlHost, runtime?: VoiceRuntime) {
    super(runtime);
    this.#host = host;
  }

  override didMount(): void {
    super.didMount();
    this.#stopListening = new PushToTalk(this).listen();
  }

  override didUnMount(): void {
    this.#stopListening?.();
    super.didUnMount();
  }

  get isUsable(): boolean {
    return navigator.onLine || this.runtime.localAvailable;
  }

  /** The key is held, or the microphone is being opened: a wireless one takes seconds, and nobody speaks to it yet. */
  get isPreparing(): boolean {
    return this.phase === 'opening' || (this.#isPreparing && this.phase === 'idle');
  }

  get canEdit(): boolean {
    return Boolean(this.#host().field()?.text().trim());
  }

  get shortcut(): VoiceShortcut {
    const settings = voiceSettingsStore.get();
    return settings.enabled && this.runtime.isVoiceEnabled ? getVoiceShortcut(settings, getVoiceOs()) : 'disabled';
  }

  get speakingMode() {
    return voiceSettingsStore.get().speakingMode;
  }

  get hasFocus(): boolean {
    return Boolean(this.#host().field()?.hasFocus()) && !document.querySelector('dialog .vz-settings-center-modal');
  }

  get endsEagerly(): boolean {
    return this.#host().place === 'composer';
  }

  get isCovered(): boolean {
    return floatingHost() !== this.#startedIn;
  }

  press(): void {
    if (this.phase === 'idle') this.choose('append_only');
    else this.stop();
  }

  choose(mode: VoiceMode): void {
    if (!this.#mayStart()) return;
    this.#host().onStarting?.();
    this.#begin(mode);
  }

  startByKey(): void {
    this.choose('append_only');
  }

  showPreparing(isPreparing: boolean): void {
    this.#isPreparing = isPreparing && this.#host().place === 'composer';
    this.notifyListener();
  }

  override cancel(): void {
    this.#isPreparing = false;
    super.cancel();
  }

  /** Tells the user why not. */
  #mayStart(): boolean {
    const { place, field } = this.#host();
    const switchedOff = place === 'composer' ? 'disabled' : 'unavailable';
    const obstacle = this.isUsable ? !voiceSettingsStore.get().enabled && switchedOff : 'networkUnavailable';
    const complain = beginDeed(DICTATION_FAILED);
    if (obstacle) complain(t(`base.voiceInput.error.${obstacle}`), { tone: 'warning' });
    return !obstacle && field() !== undefined;
  }

  #begin(mode: VoiceMode): void {
    const { place, field, getChatContext, onStarted } = this.#host();
    const target = field();
    if (!target) return;
    this.#startedIn = floatingHost();
    const then = capture(target);
    const complain = beginDeed(DICTATION_FAILED);
    this.start({
      mode,
      contextText: mode === 'edit_only' ? textToEdit(then) : undefined,
      getChatContext,
      // The window may have been left while the microphone was opening, as by Alt+Tab with the shortcut's Alt.
      onStarted: () => (document.hasFocus() ? onStarted?.() : this.cancel()),
      onTranscribed: (text) => {
        // The host as it was last drawn: a form merges into the text that it holds now.
        const now = this.#host().field();
        now?.apply(text, ...placeResult(now, mode, then));
      },
      onMicrophoneError: (error) => {
        if (place === 'composer') complain(t(`base.voiceInput.error.${describeMicrophoneError(error)}`));
      },
    });
  }
}
