/*
 * Edits a row while its value changes twice from outside, which is played by rendering it again
 * with another value. The first save must only warn and keep the typed text, and the second must
 * send it.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { resetApp, signInApp } from '@/framework/testing/testApp';
import { Channel } from '@/imClient/records';
import { ChannelSettingInlineEditRow } from './InlineEditRow';

const CREW = new Channel('crew', 2);

beforeEach(() => signInApp({ uid: 'ann', token: 't', spaceId: 'acme' }));
afterEach(() => {
  cleanup();
  resetApp();
});

it('replaces only at the second try what somebody else has changed meanwhile', async () => {
  const save = vi.fn(async () => true);
  const row = (value: string) => (
    <ChannelSettingInlineEditRow channel={CREW} title="Notice" value={value} onSave={save} />
  );
  const press = (name: string | RegExp) => fireEvent.click(screen.getByRole('button', { name }));
  const { rerender } = render(row('Old'));
  press(/^Notice/);
  // What came before anything was typed shows in the field.
  rerender(row('Bo’s first'));
  // From here the text differs from the value, so the editor holds on to `Bo’s first` as the text
  // that the user knows they are replacing.
  fireEvent.change(screen.getByRole('textbox'), { target: { value: 'Ann’s' } });
  rerender(row('Bo’s second'));
  press('Save');
  await screen.findByText('Somebody else has changed this text meanwhile. Saving replaces it with yours.');
  expect([save.mock.calls, screen.getByRole<HTMLInputElement>('textbox').value]).toEqual([[], 'Ann’s']);
  // The warning has made `Bo’s second` the known text, so this press finds no further change and
  // saves.
  press('Save');
  expect(save).toHaveBeenCalledWith('Ann’s');
  // The row is never given the saved text as its value, so what shows here is its own copy.
  await screen.findByRole('button', { name: /Ann’s$/ });
});
