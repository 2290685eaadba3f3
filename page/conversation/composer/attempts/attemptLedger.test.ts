/*
 * Checks with fake timers that an attempt stuck before another holds it up only for a limited time
 * once there is a connection.
 */
import { expect, it, vi } from 'vitest';
import { AttemptLedger } from './attemptLedger';

it('lets a text pass pictures that take longer than 30 s, but not while there is no line', async () => {
  vi.useFakeTimers();
  const isOnline = vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false);
  const ledger = new AttemptLedger();
  const captured = { previewText: '', draftText: '', attachments: [], origin: {} };
  const sendText = vi.fn(async () => {});
  void ledger.enqueue(captured, () => new Promise(() => {}));
  void ledger.enqueue(captured, sendText);
  // The first send never ends, so only the ledger's repeated wait can free the second: still
  // offline at 59 s, online when it looks again by 60 s.
  await vi.advanceTimersByTimeAsync(59_000);
  expect(sendText).not.toHaveBeenCalled();
  isOnline.mockReturnValue(true);
  await vi.advanceTimersByTimeAsync(1000);
  expect(sendText).toHaveBeenCalledOnce();
});
