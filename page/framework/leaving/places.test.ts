/*
 * Takes works through the ways out of a place: leaving, signing out, and ends at which nobody can
 * be asked. Each test holds works with mocked `drop` and `keep`, so the calls show whether a work
 * was given up, stored or left alone. The works held are shared by the whole module, so each test
 * has to release its own.
 */
import { fireEvent, screen, waitFor } from '@testing-library/react';
import { expect, it, onTestFinished, vi } from 'vitest';
import { bus } from '../app/bus';
import './askToLeave';
import { guardPageEnd } from './guardPageEnd';
import { Place, rightPane, type UnfinishedWork, wholePage } from './places';

/**
 * Unfinished by default, with `change` replacing single members. Releasing twice is harmless,
 * because the second time the work is no longer held, so a test may also call `release` itself.
 */
function hold(place: Place, change: Partial<UnfinishedWork> = {}) {
  const [drop, keep] = [vi.fn(), vi.fn()];
  const release = place.hold({ name: 'base.leaving.form', isUnfinished: () => true, drop, keep, ...change });
  onTestFinished(release);
  return { drop, keep, release };
}

/**
 * Waits for the dialog to go as well, so that the next question can't be mistaken for this one.
 */
async function press(name: string) {
  fireEvent.click(await screen.findByRole('button', { name }));
  await waitFor(() => expect(screen.queryByRole('dialog')).toBeNull());
}

it('asks once for everything that a way out ends, and gives it up with the user’s word', async () => {
  const panel = new Place(rightPane);
  const inner = hold(panel, { name: 'base.leaving.files' });
  const outer = hold(rightPane);
  const elsewhere = hold(wholePage, { name: 'base.leaving.uploads' });
  const goOn = vi.fn();

  rightPane.leave(goOn);
  await screen.findByText('Files attached to a message');
  // `panel` stands within `rightPane`, so its work counts. The one in `wholePage` lies further out
  // and isn't asked about.
  expect(screen.getAllByRole('listitem')).toHaveLength(2);
  await press('Stay');
  expect(goOn).not.toHaveBeenCalled();

  rightPane.leave(goOn);
  await press('Leave anyway');
  expect(goOn).toHaveBeenCalledOnce();
  expect([inner, outer, elsewhere].map(({ drop }) => drop.mock.calls.length)).toEqual([1, 1, 0]);

  // Nobody is asked twice, and what was given up isn't kept.
  rightPane.leave(goOn);
  inner.release();
  // After 'Leave anyway' neither work is held, so the second way out proceeds at once, and
  // releasing `inner` has nothing left to keep.
  expect([goOn.mock.calls.length, inner.keep.mock.calls.length]).toEqual([2, 0]);
});

it('lets a newer wish take the place of an unanswered one, and drops the question with its work', async () => {
  const { release } = hold(rightPane, { ask: (leave) => ({ title: 'Discard?', okText: 'Discard', onOk: leave }) });
  const [older, newer] = [vi.fn(), vi.fn()];
  rightPane.leave(older);
  const question = await screen.findByText('Discard?');
  rightPane.leave(newer);
  await waitFor(() => expect(question).not.toBeInTheDocument());
  await press('Discard');
  // Withdrawing the older question also discards its `proceed`, so agreeing to the newer one runs
  // only that.
  expect([older.mock.calls.length, newer.mock.calls.length]).toEqual([0, 1]);

  const next = hold(rightPane);
  rightPane.leave(older);
  await screen.findByText('This will be lost:');
  release();
  // The first `release` changes nothing, since 'Discard' has given up its work already. This one
  // closes the question, because the waiting wish lists its work.
  next.release();
  await waitFor(() => expect(screen.queryByText('This will be lost:')).toBeNull());
  expect(older).not.toHaveBeenCalled();
});

it('goes on at once over what comes back by itself, but signs out only after a question', async () => {
  hold(rightPane, { outlives: 'place' });
  hold(wholePage, { outlives: 'page' });
  const goOn = vi.fn();
  rightPane.leave(goOn);
  expect(goOn).toHaveBeenCalledOnce();
  // Signing out erases what was kept, so `outlives` doesn't count here, and both works are asked
  // about.
  wholePage.signOut(goOn);
  await press('Log out anyway');
  expect(goOn).toHaveBeenCalledTimes(2);
});

it('keeps, once, what loses its place without a question', async () => {
  const [left, taken, expired] = [hold(rightPane), hold(rightPane), hold(wholePage)];
  // Still held at this moment, so this counts as losing only the view.
  left.release();
  await rightPane.end();
  taken.release();
  guardPageEnd();
  const deeds: Promise<unknown>[] = [];
  bus.emit('vz:session-ended', deeds);
  await Promise.all(deeds);
  expired.release();
  // Each was kept exactly once, with the loss that came first. `end` lets go of its works before
  // it stores them, so the later releases of `taken` and `expired` add no 'view'.
  expect([left, taken, expired].map(({ keep }) => keep.mock.calls)).toEqual([[['view']], [['place']], [['page']]]);
});

it('has the browser ask before the page ends, unless nothing is lost with it', () => {
  guardPageEnd();
  // `dispatchEvent` answers false when a listener has prevented the default, which is how a page
  // has the browser ask. That works only on a cancelable event.
  const isAsked = () => !window.dispatchEvent(new Event('beforeunload', { cancelable: true }));
  hold(wholePage, { outlives: 'page' });
  expect(isAsked()).toBe(false);
  const { release } = hold(rightPane, { outlives: 'place' });
  // Coming back after its place was left isn't enough here: only 'page' outlives the page.
  expect(isAsked()).toBe(true);
  release();
  expect(isAsked()).toBe(false);
  // A save that is still on its way would end with the page.
  hold(rightPane, { isUnfinished: () => false, isSaving: true });
  expect(isAsked()).toBe(true);
});
