import { belongsToInputMethod } from '@/framework/controls/inputMethod';
import type { DictationPhase } from '../engine/DictationVM';
import type { SpeakingMode, VoiceShortcut } from '../settings/voiceSettings';
import { voiceShortcutMatches } from '../settings/voiceShortcuts';

const PREPARING_DELAY_MS = 300;
const RECORDING_DELAY_MS = 500;

/** What an input method reports while a key is merely held. */
const HARMLESS_KEYS = ['Shift', 'Process', 'Unidentified'];

/** What the keys operate. */
export interface Talker {
  readonly phase: DictationPhase;
  /** "disabled" also while voice input is off. */
  readonly shortcut: VoiceShortcut;
  readonly speakingMode: SpeakingMode;
  /** Every control of the page hears every key, and only the one with the focus may start. */
  readonly hasFocus: boolean;
  /** Leaving the window, or letting go of a modifier in hold mode, sends a recording rather than dropping it. */
  readonly endsEagerly: boolean;
  /** A dialog has opened since the start: Escape is for that one. */
  readonly isCovered: boolean;
  startByKey(): void;
  stop(): void;
  cancel(): void;
  showPreparing(isPreparing: boolean): void;
}

/** The shortcut, tapped or held, and whatever else on the keyboard or in the window ends a recording. */
export class PushToTalk {
  readonly #talker: Talker;
  /** Of a key that is down, but not yet long enough to be a hold. */
  #timers: ReturnType<typeof setTimeout>[] = [];
  #isHeld = false;
  /** Shift went down, and nothing else has happened since. A capital letter begins like a tap. */
  #mayBeTap = false;

  constructor(talker: Talker) {
    this.#talker = talker;
  }

  /** Answers how to stop. It hears the keys first, or Escape would also close the dialog around the field. */
  listen(): () => void {
    const listening = new AbortController();
    const options = { capture: true, signal: listening.signal };
    window.addEventListener('keydown', (event) => this.#onKeyDown(event), options);
    window.addEventListener('keyup', (event) => this.#onKeyUp(event), options);
    // Shift with a click selects.
    window.addEventListener('pointerdown', () => this.#abandon(), options);
    // Shift with the wheel scrolls sideways.
    window.addEventListener('wheel', () => this.#dropTap(), { ...options, passive: true });
    window.addEventListener('blur', () => this.#onLeave(), { signal: listening.signal });
    document.addEventListener('visibilitychange', () => document.hidden && this.#onLeave(), options);
    return () => {
      listening.abort();
      this.#abandon();
    };
  }

  #onKeyDown(event: KeyboardEvent): void {
    const talker = this.#talker;
    const { phase, shortcut } = talker;
    const isShortcut = voiceShortcutMatches(event, shortcut);
    if (!isShortcut) this.#dropTap();
    const endsByEscape = (phase === 'opening' || phase === 'recording') && !talker.isCovered;
    if (event.key === 'Escape' && !belongsToInputMethod(event) && endsByEscape) {
      event.preventDefault();
      event.stopPropagation();
      talker.cancel();
    } else if (!isShortcut) {
      if (interruptsHold(event)) this.#abandon();
    } else if (isPressedAlone(event, shortcut) && talker.hasFocus) {
      // Left to itself, Alt opens the window's menu when it is let go.
      if (shortcut === 'alt-right') event.preventDefault();
      if (talker.speakingMode !== 'toggle') {
        if (phase === 'idle' && this.#timers.length === 0) this.#awaitHold();
      } else if (shortcut === 'alt-right') this.#toggle();
      // Within a word that is being composed, Shift is for the input method.
      else this.#mayBeTap = !event.isComposing;
    }
  }

  #toggle(): void {
    if (this.#talker.phase === 'idle') this.#talker.startByKey();
    else this.#talker.stop();
  }

  #awaitHold(): void {
    const talker = this.#talker;
    const begin = () => {
      this.#timers = [];
      this.#isHeld = talker.hasFocus && talker.shortcut !== 'disabled';
      if (this.#isHeld) talker.startByKey();
      if (talker.phase === 'idle') talker.showPreparing(false);
    };
    this.#timers = [
      setTimeout(() => talker.showPreparing(true), PREPARING_DELAY_MS),
      setTimeout(begin, RECORDING_DELAY_MS),
    ];
  }

  /** A release counts wherever the focus has gone: otherwise the microphone would stay open. */
  #onKeyUp(event: KeyboardEvent): void {
    const talker = this.#talker;
    const isShortcut = voiceShortcutMatches(event, talker.shortcut);
    // An input method may not tell of the capital letter's key, but it begins to compose.
    if (this.#mayBeTap && isShortcut && !event.isComposing && talker.hasFocus) this.#toggle();
    this.#dropTap();
    if (isShortcut) this.#abandon();
    if (this.#isHeld) {
      if (!isShortcut) return;
      this.#isHeld = false;
      if (talker.phase === 'recording') event.preventDefault();
      talker.stop();
    } else if (talker.endsEagerly && talker.phase === 'recording' && talker.speakingMode === 'hold') {
      if (talker.shortcut !== 'disabled' && ['Shift', 'Meta', 'Control'].includes(event.key)) talker.stop();
    }
  }

  /** No release will be heard. Any other start goes on, since the question for the microphone takes the focus too. */
  #onLeave(): void {
    const talker = this.#talker;
    this.#abandon();
    if (talker.phase === 'recording' && talker.endsEagerly) talker.stop();
    else if (talker.phase === 'recording' || (talker.phase === 'opening' && this.#isHeld)) talker.cancel();
    this.#isHeld = false;
  }

  #dropTap(): void {
    this.#mayBeTap = false;
  }

  #abandon(): void {
    this.#dropTap();
    if (this.#timers.length === 0) return;
    for (const timer of this.#timers.splice(0)) clearTimeout(timer);
    this.#talker.showPreparing(false);
  }
}

/** On many keyboards the right Alt key is AltGr, which types characters. */
function isPressedAlone(event: KeyboardEvent, shortcut: VoiceShortcut): boolean {
  if (event.repeat || event.ctrlKey || event.metaKey) return false;
  if (shortcut !== 'alt-right') return !event.altKey;
  return !event.shiftKey && event.key !== 'AltGraph' && !event.getModifierState('AltGraph');
}

function interruptsHold({ key, code, isComposing }: KeyboardEvent): boolean {
  return /^(Control|Alt|Meta)/.test(code) || !(isComposing || HARMLESS_KEYS.includes(key));
}
