/*
 * Turns the reading of chapters into tracking events. Showing a chapter first closes the one
 * before, so durations never overlap, and finishing or closing the run closes the last.
 */
import type { Zoz } from '@/framework/analytics/zoz';

export type Tracker = Pick<typeof Zoz.shared, 'track'>;

/** Reports how one run of the onboarding is read: which chapters, for how long, and how it ended. */
export class ChapterUsage {
  readonly #tracker: Tracker;
  readonly #viewed = new Set<string>();
  #started = false;
  #onScreen?: { id: string; since: number };

  constructor(tracker: Tracker) {
    this.#tracker = tracker;
  }

  started(): void {
    if (!this.#started) this.#tracker.track('onboarding_started');
    this.#started = true;
  }

  shown(id: string, chapterCount: number): void {
    // A repeated call for the chapter on screen must not restart its clock.
    if (this.#onScreen?.id === id) return;
    this.#leaveChapter('completed');
    this.#onScreen = { id, since: Date.now() };
    this.#tracker.track('onboarding_chapter_viewed', { chapter_id: id });

    if (this.#viewed.has(id)) return;
    this.#viewed.add(id);
    // Checked only when a chapter is new, so going back to one already viewed can't send this
    // event again.
    if (this.#viewed.size === chapterCount) this.#tracker.track('onboarding_all_viewed');
  }

  finished(): void {
    this.#leaveChapter('completed');
  }

  closed(): void {
    this.#leaveChapter('exited');
    this.#tracker.track('onboarding_closed');
  }

  #leaveChapter(outcome: 'completed' | 'exited'): void {
    if (!this.#onScreen) return;
    const { id, since } = this.#onScreen;
    // Cleared, so that leaving twice reports once.
    this.#onScreen = undefined;
    this.#tracker.track('onboarding_chapter', { chapter_id: id, outcome, duration_ms: Date.now() - since });
  }
}
