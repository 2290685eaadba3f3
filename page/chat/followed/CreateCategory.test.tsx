/*
 * Checks that the form for a new category can be closed as soon as the name is stored, even if the
 * work that follows never ends.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { CreateCategory } from './CreateCategory';
import type { Save } from './FollowVM';

afterEach(cleanup);

it('can be left without a question once the name is stored', async () => {
  const onCancel = vi.fn();
  // The save succeeds, but the promise returned here never settles, which holds the form between
  // storing and finishing.
  async function storeAndLoadForever(_name: string, save: Save) {
    await save(async () => true);
    await new Promise(() => {});
  }
  render(<CreateCategory existingNames={[]} onConfirm={storeAndLoadForever} onCancel={onCancel} />);
  fireEvent.change(screen.getByRole('textbox'), { target: { value: 'Trips' } });
  await act(async () => fireEvent.click(screen.getByRole('button', { name: 'OK' })));
  fireEvent.click(screen.getByRole('button', { name: 'Close' }));
  expect(onCancel).toHaveBeenCalled();
});
