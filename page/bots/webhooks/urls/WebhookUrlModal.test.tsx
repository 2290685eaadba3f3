/*
 * Renders the address dialog, then tries to leave the right pane, and expects a question to appear
 * while the leaving itself is held back.
 */
import { act, render, screen } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { rightPane } from '@/framework/leaving/places';
import '@/framework/leaving/guardPageEnd';
import { WebhookUrlModal } from './WebhookUrlModal';

it('asks before its addresses go with the page, since nobody gets them again', async () => {
  const leave = vi.fn();
  render(<WebhookUrlModal response={{ url: '/v1/secret', token: 'secret' }} onClose={() => {}} />);
  act(() => rightPane.leave(leave));
  await screen.findByRole('button', { name: 'Leave anyway' });
  expect(leave).not.toHaveBeenCalled();
});
