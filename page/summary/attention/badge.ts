// The number on the menu. It comes from several readers at once: polls, refreshes, the list, other windows. Each says at
// what time its count was true, and the latest of these times wins, whatever the order of the answers.
import { bus } from '@/framework/app/bus';
import { ZERuv } from '@/framework/app/ZERuv';

/** Clocks of two windows agree, but for what a message takes. */
const FUTURE_TOLERANCE_MS = 1000;

let shown = { count: 0, sampleAt: Number.NEGATIVE_INFINITY };

export function getSummaryAttentionBadge(): number {
  return shown.count;
}

/** Shows a count that this window has read. */
export function commitSummaryAttentionBadge(count: number, sampleAt: number): void {
  if (sampleAt >= shownSampleAt()) show(count, sampleAt);
}

/** Takes a count from another window, if it tells anything new. */
export function acceptRemoteAttentionCount(count: number, sampleAt: number): void {
  if (sampleAt > shownSampleAt() && !isInFuture(sampleAt)) show(count, sampleAt);
}

/** For another space or account, of which nothing is known yet. */
export function clearSummaryAttentionBadge(): void {
  show(0, Number.NEGATIVE_INFINITY);
}

/** What a clock has dated that was set back since counts as old. */
const shownSampleAt = () => (isInFuture(shown.sampleAt) ? Number.NEGATIVE_INFINITY : shown.sampleAt);

const isInFuture = (time: number) => time > Date.now() + FUTURE_TOLERANCE_MS;

function show(count: number, sampleAt: number): void {
  const whole = Number.isFinite(count) ? Math.max(0, Math.trunc(count)) : 0;
  const isNew = whole !== shown.count;
  shown = { count: whole, sampleAt };
  if (!isNew) return;
  ZERuv.menus.refresh();
  bus.emit('summary-attention-changed');
}
