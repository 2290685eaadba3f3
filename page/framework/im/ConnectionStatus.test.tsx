/*
 * Checks the grades and bars at their borders, the wording of a duration, and one long life of the
 * badge. That last test runs on a faked clock, which also drives Date.now, so a latency comes out
 * as an exact number. It catches the listener that the view model registers and calls it by hand,
 * so each change of status happens when the test says so. The counted calls of the stubbed fetch
 * show when a probe went out.
 */
import { act, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import type { ConnectStatus, ConnectStatusListener } from '@/imClient/connectManager';
import { NavSignalBadge } from './ConnectionStatus';
import { connectedForText, connectionQuality } from './connectionQuality';
import { currentImRuntime, replaceImRuntime } from './currentImRuntime';

afterEach(() => replaceImRuntime());

// The pairs 99 and 100, 300 and 301 stand on either side of a border.
it.each([
  ['connected', 99, 'good', 3],
  ['connected', 100, 'fair', 2],
  ['connected', 300, 'fair', 2],
  ['connected', 301, 'bad', 1],
  ['connected', undefined, 'good', 2],
  ['connecting', undefined, 'fair', 0],
  ['kicked', undefined, 'bad', 0],
] as const)('%s at %s ms is %s with %i bars', (status, latency, grade, bars) => {
  expect(connectionQuality(status, latency)).toEqual({ grade, bars });
});

it.each([
  [59, '59s'],
  [60, '1m'],
  [3725, '1h 2m'],
])('%i seconds read "%s"', (seconds, text) => {
  expect(connectedForText(seconds * 1000)).toBe(text);
});

it('reconnects on a click, probes only while connected, and drops answers that come too late', async () => {
  vi.useFakeTimers();
  const im = currentImRuntime();
  const connect = vi.spyOn(im, 'connect').mockImplementation(() => {});
  let listener: ConnectStatusListener | undefined;
  vi.spyOn(im.connectManager, 'addConnectStatusListener').mockImplementation((added) => {
    listener = added;
    return () => {};
  });
  // Read at each call, so a later change slows only the probes that start after it.
  let answerAfterMs = 42;
  // It ignores the abort signal, so an answer to a probe that was given up still arrives and has
  // to be dropped.
  const fetch = vi.fn((_url: string) => new Promise((resolve) => setTimeout(resolve, answerAfterMs, new Response())));
  vi.stubGlobal('fetch', fetch);
  const report = (status: ConnectStatus) => act(() => listener?.(status));
  const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms));

  const { container, unmount } = render(<NavSignalBadge />);
  fireEvent.click(screen.getByRole('button', { name: 'Disconnected' }));
  expect(connect).toHaveBeenCalledOnce();

  report('connected');
  await pass(42);
  expect(container.textContent).toBe('42ms');
  expect(screen.queryByRole('button')).toBeNull();
  // The lookbehind refuses a doubled slash before the path.
  expect(fetch.mock.lastCall?.[0]).toMatch(/(?<!\/)\/health$/);
  fireEvent.pointerEnter(screen.getByRole('img', { name: 'Connected' }));
  expect(screen.getByRole('tooltip', { hidden: true })).toHaveTextContent(
    'Status: ConnectedLatency: 42msConnected for: 0s',
  );

  // A service that has gone silent must not go on looking fast.
  answerAfterMs = 7000;
  // The probe sent at 5 s would answer at 12 s. The one at 10 s finds it unanswered and clears the
  // 42 ms.
  await pass(10_000);
  expect(container.textContent).toBe('Connected');

  report('connecting');
  await pass(20_000);
  expect(container.textContent).toBe('Connecting...');
  // One at the connection and two by the interval. The 20 s of connecting add none.
  expect(fetch).toHaveBeenCalledTimes(3);

  report('connected');
  unmount();
  await pass(20_000);
  // The fourth went out at once with the second connection. After unmounting, none follows.
  expect(fetch).toHaveBeenCalledTimes(4);
});
