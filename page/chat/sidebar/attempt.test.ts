import { screen, waitFor } from '@testing-library/react';
import { expect, it } from 'vitest';
import { attempt } from './attempt';

it('takes the toast of a failure back at the next try', async () => {
  const pin = (step: () => unknown) => attempt('base.conversationList.error.pinFailed', step);
  expect(await pin(() => Promise.reject(new Error('offline')))).toBe(false);
  await screen.findByText('Failed to change the pin');
  expect(await pin(() => {})).toBe(true);
  await waitFor(() => expect(screen.queryByText('Failed to change the pin')).toBeNull());
});
