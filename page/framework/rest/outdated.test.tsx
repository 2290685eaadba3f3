/*
 * Checks that a refused change is announced as `vz:outdated`, and that shown view models and lists
 * then load again. Requests run through the real `fetchWithinOrigin`, with a function in place of
 * the network that makes up the reply. Both tests render `Window` first, and `answers` presses a
 * key before each request, because announcements are limited to one for each act of the user.
 */
import { fireEvent, render } from '@testing-library/react';
import { useRef } from 'react';
import { expect, it, onTestFinished, vi } from 'vitest';
import { subscribeBus } from '../app/bus';
import { usePage } from '../controls/usePage';
import { PagedList } from '../requests/pagedList';
import { Provider } from '../viewModel/Provider';
import { ProviderListener } from '../viewModel/providerListener';
import { fetchWithinOrigin } from './fetchWithinOrigin';

function Window() {
  const frame = useRef<HTMLDivElement>(null);
  return <div ref={frame} {...usePage(frame, true)} />;
}

async function answers(method: string, status: number, type = 'application/json'): Promise<void> {
  fireEvent.keyDown(document.body);
  const headers = { 'content-type': type };
  await fetchWithinOrigin('/v1/things', { method }, async () => new Response('{}', { status, headers }));
}

it('tells of refused changes only, and once for each act of the user', async () => {
  render(<Window />);
  const told = vi.fn();
  onTestFinished(subscribeBus('vz:outdated', told));
  for (const status of [400, 403, 404, 409, 410, 412]) await answers('POST', status);
  expect(told).toHaveBeenCalledTimes(6);

  for (const status of [200, 401, 429, 500]) await answers('PUT', status);
  await answers('GET', 409);
  await answers('DELETE', 404, 'text/plain');
  expect(told).toHaveBeenCalledTimes(6);

  // A page that loads again sends the same hopeless request, and the user types on meanwhile.
  const rereadWhileTyping = async () => {
    // The wait puts the key press after the request was sent but before its reply, so the act
    // count has moved on by the time the refusal arrives.
    await new Promise(setImmediate);
    fireEvent.keyDown(document.body);
    return Response.json({}, { status: 404 });
  };
  // Subscribed only now, so the refusals above set off no rereads. Each announcement sends a
  // request that is refused in turn, which would go round endlessly if that refusal were announced
  // too.
  onTestFinished(
    subscribeBus('vz:outdated', () => void fetchWithinOrigin('/v1/read', { method: 'POST' }, rereadWhileTyping)),
  );
  await answers('POST', 404);
  for (let turn = 0; turn < 5; turn++) await new Promise(setImmediate);
  expect(told).toHaveBeenCalledTimes(7);
});

it('has a shown view model load again, and a list as much as it showed', async () => {
  render(<Window />);
  const renew = vi.fn();
  class Thing extends ProviderListener {
    override renew = renew;
  }
  const view = render(<Provider create={() => new Thing()} render={() => null} />);

  let stored = ['a', 'b', 'c', 'd'];
  const list = new PagedList<string>((item) => item);
  // Pages hold two items: start 0 gives `ab` and next 2, start 2 gives `cd` and no next.
  await list.start(async (start = 0) => {
    const next = start + 2 < stored.length ? start + 2 : undefined;
    return { items: stored.slice(start, start + 2), next };
  });
  await list.loadMore();
  const states: string[] = [];
  list.subscribe(() => states.push(list.getSnapshot().items.join('')));

  // Four items were shown, so four come back, in a single state `bcde` without `bc` before it; `f`
  // is left for `loadMore`.
  stored = ['b', 'c', 'd', 'e', 'f'];
  await answers('DELETE', 404);
  await vi.waitFor(() => expect(states).toEqual(['bcde']));
  await list.loadMore();
  expect(list.getSnapshot().items.join('')).toBe('bcdef');

  // Once unmounted or cleared, neither may react to a further refusal: `renew` stays at one call
  // and the list stays empty.
  view.unmount();
  list.clear();
  await answers('DELETE', 404);
  expect([renew.mock.calls.length, list.getSnapshot().items]).toEqual([1, []]);
});
