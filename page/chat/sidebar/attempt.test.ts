import { screen, waitFor } from '@testing-library/react';
import { expect, it } from 'vitest';
import { attempt } from './attempt';

it('takes the toast of a failure back at the next try for the same row', async () => {
  const pin = (row: string, step: () => unknown) => attempt('base.conversationList.error.pinFailed', row, step);
  expect(await pin('bo', () => Promise.reject(new Error('offline')))).toBe(false);
  await screen.findByText('Failed to change the pin');
  expect(await pin('cy', () => {})).toBe(true);
  expect(screen.queryByText('Failed to change the pin')).not.toBeNull();
  expect(await pin('bo', () => {})).toBe(true);
  await waitFor(() => expect(screen.queryByText('Failed to change the pin')).toBeNull());
});
