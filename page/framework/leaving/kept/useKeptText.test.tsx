/*
 * Follows a text whose form closes while its save is still on its way. `send` leaves each save
 * open until the test calls `accept` or `refuse` on `answer`, so a form can be closed or opened
 * before the outcome is known. What later forms show tells whether the text was kept.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { Channel } from '@/imClient/records';
import { resetApp, signInApp } from '../../testing/testApp';
import { useKeptText } from './useKeptText';

beforeEach(() => signInApp({ uid: 'ann', token: 't', spaceId: 'acme' }));
afterEach(() => {
  cleanup();
  resetApp();
});

const CREW = new Channel('crew', 2);

let answer: { accept(): void; refuse(): void };
let sent = 0;
/**
 * The promise settles only through `answer`, which belongs to the latest call. `sent` goes on
 * counting across the tests, so compare it with an earlier value and not with a fixed number.
 */
const send = () =>
  new Promise<void>((accept, reject) => {
    sent++;
    answer = { accept, refuse: () => reject(new Error('refused')) };
  });

function Form({ stored = 'Old', channel = CREW }: { stored?: string; channel?: Channel }) {
  const [text, setText, , untilSaved] = useKeptText('notice', stored, channel);
  return (
    <>
      <input value={text} onChange={(event) => setText(event.target.value)} />
      <button type="button" onClick={() => untilSaved(send).catch(() => {})}>
        Save
      </button>
    </>
  );
}

const shown = () => screen.getByRole<HTMLInputElement>('textbox').value;

/** What a form shows that opens now. */
function reopen(form = <Form />): string {
  cleanup();
  render(form);
  return shown();
}

/**
 * The order matters: the form has to close after the click, while the save is pending, because a
 * text that isn't being saved is not kept when only its view goes.
 */
function saveAndClose(): void {
  cleanup();
  render(<Form />);
  fireEvent.change(screen.getByRole('textbox'), { target: { value: 'New' } });
  fireEvent.click(screen.getByRole('button'));
  cleanup();
}

it('has what was refused after its form had closed, in the next form for the same place', async () => {
  saveAndClose();
  await act(async () => answer.refuse());
  // The same kind in another channel finds nothing, and looking there doesn't use up what was kept
  // for `CREW`.
  expect(reopen(<Form channel={new Channel('launch', 2)} />)).toBe('Old');
  expect(reopen()).toBe('New');
  // The user has closed it with that.
  expect(reopen()).toBe('Old');
});

it('is rid of what got through, also in a form that has opened before that', async () => {
  saveAndClose();
  await act(async () => answer.accept());
  // `stored` is still 'Old' in these forms, so 'Old' means that no kept text was found.
  expect(reopen()).toBe('Old');

  saveAndClose();
  expect(reopen()).toBe('New');
  const before = sent;
  fireEvent.click(screen.getByRole('button'));
  // The first save is still pending, so a click in the new form must not send the same text again.
  expect(sent).toBe(before);
  await act(async () => answer.accept());
  // This form stayed open. News of the save clears its typed text, since it equals the saved one,
  // and it follows `stored` again.
  expect(shown()).toBe('Old');
});

it('says so when somebody else’s text would be replaced', async () => {
  saveAndClose();
  await act(async () => answer.refuse());
  // The text was typed over 'Old' and now meets 'Bo’s'. The kept text still wins, but the user is
  // warned.
  expect(reopen(<Form stored="Bo’s" />)).toBe('New');
  await screen.findByText('Somebody else has changed this text meanwhile. Saving replaces it with yours.');
});
