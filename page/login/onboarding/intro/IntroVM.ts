import { ProviderListener } from '@/framework/viewModel/providerListener';
import { Timers } from '../timers';

const CONTENT_TRANSITION_MS = 280;
const SILK_SHIFT_OUT_MS = 260;
const SILK_SHIFT_REVEAL_MS = 560;

/** How long each line of the narrative stays. The intro continues by itself after the last. */
export const narrativeDurations = [2150, 2150, 2900];
const SILK_AUTO_CONTINUE_MS = narrativeDurations.reduce((sum, duration) => sum + duration);

export type Stage = 'opening' | 'meaning' | 'silk';

export interface IntroOutcomes {
  /** The intro has played to its end. Called at most once. */
  onContinue(): void;
  onSkip(): void;
}

/** The three stages of the intro and the way from each to the next. */
export class IntroVM extends ProviderListener {
  stage: Stage = 'opening';
  transition: 'none' | 'content' | 'silkShift' = 'none';

  readonly #outcomes: IntroOutcomes;
  readonly #timers = new Timers();
  #ended = false;

  constructor(outcomes: IntroOutcomes) {
    super();
    this.#outcomes = outcomes;
  }

  get silkRevealed(): boolean {
    return this.stage === 'silk' && this.transition === 'none';
  }

  override didUnMount(): void {
    this.#timers.cancel();
  }

  /** What the stage's one button does. */
  advance(): void {
    if (this.transition !== 'none' || this.#ended) return;
    if (this.stage === 'opening') this.#toMeaning();
    else if (this.stage === 'meaning') this.#toSilk();
    else this.#continue();
  }

  skip(): void {
    this.#end();
    this.#outcomes.onSkip();
  }

  #toMeaning(): void {
    this.#show('opening', 'content');
    this.#timers.after(CONTENT_TRANSITION_MS, () => this.#show('meaning', 'none'));
  }

  #toSilk(): void {
    this.#show('meaning', 'silkShift');
    this.#timers.after(SILK_SHIFT_OUT_MS, () => this.#show('silk', 'silkShift'));
    this.#timers.after(SILK_SHIFT_OUT_MS + SILK_SHIFT_REVEAL_MS, () => {
      this.#show('silk', 'none');
      this.#timers.after(SILK_AUTO_CONTINUE_MS, () => this.#continue());
    });
  }

  #continue(): void {
    this.#end();
    this.#outcomes.onContinue();
  }

  #end(): void {
    this.#ended = true;
    this.#timers.cancel();
  }

  #show(stage: Stage, transition: IntroVM['transition']): void {
    this.stage = stage;
    this.transition = transition;
    this.notifyListener();
  }
}
