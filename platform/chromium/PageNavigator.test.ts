/*
 * Feeds crash events to a navigator through a session with a mocked `send`, and counts the reloads
 * under fake timers.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { Emitter } from '../common/Emitter';
import type { Page } from './Browser';
import { Session } from './Connection';
import { PageNavigator } from './PageNavigator';

test('a page that keeps crashing is tried again after a minute, unless it has come back or its window has gone', () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] });
  onTestFinished(() => void vi.useRealTimers());
  const send = vi.fn(async () => undefined);
  const session = new Session(send);
  const browser = { requests: { guard() {} } };
  new PageNavigator({ browser, session, frameId: 'top' } as unknown as Page, new Emitter(), () => {});
  const reloadsAfter = (step: () => void) => {
    send.mockClear();
    for (let crashes = 0; crashes < 5; crashes++) session.emit('Inspector.targetCrashed');
    // Three crashes are answered at once. The fourth starts the late timer and the fifth replaces
    // it, so one more reload is due, not two.
    expect(send).toHaveBeenCalledTimes(3);
    step();
    // Outlasts the one-minute delay, and lets the next round start with three immediate reloads
    // again.
    vi.advanceTimersByTime(120_000);
    return send.mock.calls.length - 3;
  };

  expect(reloadsAfter(() => {})).toBe(1);
  const frame = { id: 'top', loaderId: '1', url: 'https://app.local/' };
  expect(reloadsAfter(() => session.emit('Page.frameNavigated', { frame }))).toBe(0);
  expect(reloadsAfter(() => session.emit('ended', 'closed'))).toBe(0);
});
