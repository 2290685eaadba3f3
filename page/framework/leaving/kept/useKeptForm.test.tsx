/*
 * Checks that fields typed into a form come back in the next form of the same `kind`, and only
 * once. Each case types a name, ends the whole page's place with a given loss, and then mounts
 * fresh forms to read what they show.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { useState } from 'react';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { resetApp, signInApp } from '../../testing/testApp';
import { wholePage } from '../places';
import { useChanged } from '../useUnfinishedWork';
import { useKeptForm } from './useKeptForm';

beforeEach(() => signInApp({ uid: 'ann', token: 't', spaceId: 'acme' }));
afterEach(() => {
  cleanup();
  resetApp();
});

function Form({ kind, isSaving = false }: { kind: string; isSaving?: boolean }) {
  const [fields, setFields] = useState({ name: 'Bot', on: true });
  useKeptForm({ kind, fields, isChanged: useChanged(fields), isSaving, takeUp: setFields });
  return <input value={fields.name} onChange={({ target }) => setFields({ ...fields, name: target.value })} />;
}

/** What a form shows that opens now. */
function reopen(kind = 'hook:1'): string {
  cleanup();
  // Strict mode runs effects twice on mounting, so the fields that the first run takes up must
  // still show after the second.
  render(<Form kind={kind} />, { reactStrictMode: true });
  return screen.getByRole<HTMLInputElement>('textbox').value;
}

it.each([
  ['page', false, 'Builds'],
  ['page', true, 'Builds'],
  ['place', false, 'Builds'],
  ['place', true, 'Bot'],
] as const)('after the end of its %s, while it was saved: %s, opens with "%s"', async (loss, isSaving, name) => {
  const { rerender } = render(<Form kind="hook:1" />);
  fireEvent.change(screen.getByRole('textbox'), { target: { value: 'Builds' } });
  rerender(<Form kind="hook:1" isSaving={isSaving} />);
  await act(() => wholePage.end(loss));
  // The form for 'hook:2' finds nothing under its own kind and shows the initial 'Bot'. The first
  // one for 'hook:1' takes what was kept, and closing it keeps nothing, so the last shows 'Bot'
  // again.
  expect([reopen('hook:2'), reopen(), reopen()]).toEqual(['Bot', name, 'Bot']);
});
