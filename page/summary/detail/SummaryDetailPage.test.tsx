/*
 * Renders the whole page against a service that refuses each request, and checks how much it
 * explains beside the service's own message.
 */
import { render, screen } from '@testing-library/react';
import { afterEach, expect, it } from 'vitest';
import { resetApp } from '@/framework/testing/testApp';
import { stubSummary } from '../service/testing/stubSummary';
import { SummaryDetailPage } from './SummaryDetailPage';
import { messaging } from './testing/task';

afterEach(() => resetApp());

it.each([
  ['alone where the service has said no', 404, 0],
  ['with what may have caused it where nobody knows', 500, 1],
])('says why a summary can’t be shown, %s', async (_, status, causes) => {
  stubSummary(() => Response.json({ code: status * 100, message: 'No such summary' }, { status }));
  render(<SummaryDetailPage taskId={7} messaging={messaging} />);
  // Waiting for the message first matters: a count taken before the answer would be 0 in both
  // cases.
  await screen.findByText('No such summary');
  expect(screen.queryAllByText(/network instability/)).toHaveLength(causes);
});
