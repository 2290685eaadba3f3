/*
 * Draws the share page against stubbed answers, to check that it recovers from a failed request
 * and leaves a loaded snapshot alone.
 */
import { act, render, screen } from '@testing-library/react';
import { afterEach, expect, it } from 'vitest';
import { bus } from '@/framework/app/bus';
import { resetApp } from '@/framework/testing/testApp';
import { envelope, stubSummary } from '../../service/testing/stubSummary';
import { SummaryShareDetailPage } from './SummaryShareDetailPage';

afterEach(() => resetApp());

it('shows a shared text with its angle brackets once the line is back, and asks no more', async () => {
  const answers = [new Response('', { status: 502 })];
  const snapshot = { task_id: 7, space_id: 'acme', title: 'Types', content: 'use List<String> here' };
  // pop hands out the 502 first and empties the list, so each later request gets the snapshot.
  const requests = stubSummary(() => answers.pop() ?? envelope({ source_accessible: false, snapshot }));
  render(<SummaryShareDetailPage shareId="s1" />);
  await screen.findByRole('button', { name: 'Retry' });
  act(() => bus.emit('vz:outdated'));
  await screen.findByText('use List<String> here');
  act(() => bus.emit('vz:outdated'));
  // The failed request and the one after the first signal make two. A third would mean that renew
  // had asked despite its snapshot.
  expect(requests).toHaveLength(2);
});
