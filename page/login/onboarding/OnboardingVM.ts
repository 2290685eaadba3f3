import { ProviderListener } from '@/framework/viewModel/providerListener';
import { ChapterUsage, type Tracker } from './chapterUsage';
import type { OnboardingConfig } from './config';
import { prefersReducedMotion } from './mediaQueries';
import { markOnboardingSeen, shouldShowOnboarding } from './seen';
import { Timers } from './timers';
import { type OnboardingTransition, runOnboardingViewTransition } from './viewTransition';

const COMPLETION_CELEBRATION_MS = 1180;
const COMPLETION_REDUCED_MOTION_MS = 120;
const HAND_OVER_FALLBACK_MS = 620;

export interface Point {
  x: number;
  y: number;
}

export interface OnboardingOptions {
  config: OnboardingConfig;
  forceVisible: boolean;
  skipIntro: boolean;
  tracker: Tracker;
}

/**
 * - `introLeaving`: the intro fades out, because there are no view transitions.
 * - `introSkipped`: the intro is invisible while a view transition reveals the main window.
 */
type Phase = 'intro' | 'introLeaving' | 'introSkipped' | 'panel' | 'completing' | 'hidden';

/** One run of the onboarding, from the intro over the chapters until it hides. */
export class OnboardingVM extends ProviderListener {
  readonly usage: ChapterUsage;
  phase: Phase;
  activeId?: string;
  /** Where the celebration starts, in viewport pixels. There is none with reduced motion. */
  celebrationOrigin?: Point;

  readonly #forceVisible: boolean;
  readonly #timers = new Timers();
  #handingOver = false;

  constructor(options: OnboardingOptions) {
    super();
    this.usage = new ChapterUsage(options.tracker);
    this.phase = firstPhase(options);
    this.#forceVisible = options.forceVisible;
  }

  override didUnMount(): void {
    this.#timers.cancel();
  }

  /** Counts as seen from here on, so that closing the window during the intro doesn't bring it back. */
  appeared(): void {
    if (!this.#forceVisible) markOnboardingSeen();
    this.usage.started();
  }

  continueFromIntro(): void {
    this.#handOver({ onTransition: () => this.#enter('panel') });
  }

  skipIntro(): void {
    markOnboardingSeen();
    this.#handOver({ onTransition: () => this.#enter('introSkipped'), onFinished: () => this.#enter('hidden') });
  }

  select(id: string): void {
    if (this.phase !== 'panel') return;
    this.activeId = id;
    this.notifyListener();
  }

  close(): void {
    if (this.phase !== 'panel') return;
    this.usage.closed();
    markOnboardingSeen();
    this.#enter('hidden');
  }

  finish(origin: Point): void {
    if (this.phase !== 'panel') return;
    this.usage.finished();
    markOnboardingSeen();
    const celebrates = !prefersReducedMotion();
    if (celebrates) this.celebrationOrigin = origin;
    this.#enter('completing');
    this.#timers.after(celebrates ? COMPLETION_CELEBRATION_MS : COMPLETION_REDUCED_MOTION_MS, () =>
      this.#enter('hidden'),
    );
  }

  #handOver(transition: OnboardingTransition): void {
    if (this.#handingOver) return;
    this.#handingOver = true;

    function cut(): void {
      transition.onTransition();
      transition.onFinished?.();
    }
    if (prefersReducedMotion()) {
      cut();
    } else if (!runOnboardingViewTransition(transition)) {
      this.#enter('introLeaving');
      this.#timers.after(HAND_OVER_FALLBACK_MS, cut);
    }
  }

  #enter(phase: Phase): void {
    this.phase = phase;
    this.notifyListener();
  }
}

function firstPhase({ config, forceVisible, skipIntro }: OnboardingOptions): Phase {
  if (!forceVisible && !shouldShowOnboarding(config)) return 'hidden';
  return !skipIntro && (config.intro.enabled || isIntroPreviewMode()) ? 'intro' : 'panel';
}

function isIntroPreviewMode(): boolean {
  return new URLSearchParams(location.search).get('intro') === '1';
}
