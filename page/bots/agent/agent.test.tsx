/*
 * Covers the rules that word and judge an agent's report, the drawing of file text, and the
 * loading of cards and files. The pure functions are checked with tables. The view model gets held
 * requests that the test settles in an order of its choice, and the dialog runs against a stubbed
 * APIClient.get.
 */
import { fireEvent, render, screen } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { APIClient } from '@/framework/rest/apiClient';
import type { JsonObject } from '@/imClient/frames';
import { heldRequests } from '../testing/heldRequests';
import { AgentCardService } from './agentCardService';
import { getRelativeTime, getReportFreshness, healthChecksOf, sessionsOf } from './agentRules';
import { ClawInfoModal } from './ClawInfoModal';
import { ClawInfoVM } from './ClawInfoVM';
import { FileText } from './FileText';

/**
 * Handed to the functions as their "now", so the ages are exact whatever the machine's clock says.
 */
const NOW = Date.parse('2026-06-18T12:00:00Z');

// The first time lies five minutes after NOW and still counts as fresh. Exactly two hours, here
// given as a number, is already a warning because the limit is exclusive. Thirty hours are rounded
// down to one day, hence "yesterday".
it.each([
  ['2026-06-18T12:05:00Z', 'success', 'this minute'],
  ['2026-06-18T10:30:00Z', 'success', '1 hour ago'],
  [NOW - 2 * 3_600_000, 'warning', '2 hours ago'],
  ['2026-06-17T06:00:00Z', 'error', 'yesterday'],
  ['soon', 'error', 'Unknown'],
])('judges a report of %s', (time, freshness, text) => {
  expect([getReportFreshness(time, NOW), getRelativeTime(time, NOW)]).toEqual([freshness, text]);
});

// The second column is the place of the check in the returned list, 1 for the gateway and 3 for
// memory, so reordering healthChecksOf breaks these rows.
it.each([
  [{ gateway_status: 'connected', network_latency_ms: 100 }, 1, 'success', 'Latency 100.00ms'],
  [{ gateway_status: 'connected', network_latency_ms: 100.5 }, 1, 'warning', 'Latency 100.50ms'],
  [{ gateway_status: 'connected', network_latency_ms: null }, 1, 'success', 'Connected'],
  [{ network_latency_ms: 5 }, 1, 'error', 'Disconnected'],
  [{ memory_gb: 3.9 }, 3, 'warning', '4GB'],
  [{ memory_gb: 4 }, 3, 'success', '4GB'],
  [{}, 3, 'warning', '—'],
])('checks the health of %j', (runtime, index, status, value) => {
  expect(healthChecksOf(runtime)[index]).toMatchObject({ status, value });
});

it('lists the running sessions first, whatever each leaves out', () => {
  // The running session stands last here and must come out first, while the other two keep their
  // order. The empty status reads as DONE, the unknown "paused" gets no badge, and a total of 0
  // has to give 0 percent.
  const sessions = [
    { status: '', channel: 'feishu', peer_type: 'group', context_used: 5000, context_total: 0 },
    { status: 'paused', peer_name: 'tom' },
    { status: 'running', peer_name: 'ivy', peer_display_name: 'Ivy', context_used: 71_000, context_total: 100_000 },
  ];
  expect(sessionsOf({ sessions })).toMatchObject([
    { badge: { text: 'RUNNING' }, party: 'Ivy (ivy)', context: { text: '71.0K / 100K (71%)', isNearlyFull: true } },
    { badge: { text: 'DONE' }, channel: 'Feishu（Group chat）', context: { percent: 0 } },
    { badge: undefined, channel: '—', party: 'tom' },
  ]);
});

// The first row shows that the line break after a heading is swallowed. In the second, a hash
// without a space, four hashes and a hash with nothing behind it all stay text. In the third, code
// runs across a line break and markup comes out escaped.
it.each([
  ['# One `a`\r\n### Three\ntext', '<h3>One <code>a</code></h3><h5>Three</h5>text'],
  ['#tag\n#### four\n# \n**b** ` alone', '#tag\n#### four\n# \n**b** ` alone'],
  ['`a\n<b>` <img src=x>', '<code>a\n&lt;b&gt;</code> &lt;img src=x&gt;'],
])('draws the file %j', (text, html) => {
  expect(render(<FileText text={text} />).container.innerHTML).toBe(html);
});

// Request 0 is for file a and request 1 for file b. The answer for a arrives after b was chosen
// and must leave the file unset; the failure of b is then shown as the content of a file named b.
it('shows the file that was chosen last', async () => {
  const files = heldRequests<JsonObject>();
  const vm = new ClawInfoVM('pilot', { ...AgentCardService, getFileData: files.request });
  vm.openFile('a');
  vm.openFile('b');
  await files.answer(0, { file_name: 'a' });
  expect(vm.file).toBeUndefined();
  await files.fail(1, new Error('Gone'));
  expect(vm.file).toMatchObject({ name: 'b', size: '—', mtime: '—', content: expect.stringMatching(/^## Failed/) });
});

it('tells why the card failed, and the files try again by themselves, also without a list of memories', async () => {
  // The answers are used up in the order of the calls: the card fails, opening the files tab asks
  // for it again, and then the content of its first file is fetched.
  vi.spyOn(APIClient.shared, 'get')
    .mockResolvedValueOnce({ code: 7, message: 'The gateway sleeps' })
    .mockResolvedValueOnce({ code: 0, data: { core_files: [{ file_name: 'A.md', file_size: 1536 }] } })
    .mockResolvedValueOnce({ code: 0, data: { file_name: 'A.md', content: 'Hello' } });
  render(<ClawInfoModal botId="pilot" botName="Pilot" onClose={() => {}} />);
  await screen.findByText('Failed to load');
  expect(screen.getByText('Closed')).not.toBeVisible();
  fireEvent.click(screen.getByRole('tab', { name: 'Session info' }));
  screen.getByText('The gateway sleeps');
  fireEvent.click(screen.getByRole('tab', { name: 'Core files' }));
  await screen.findByText('Hello');
  expect(screen.getByRole('button', { name: 'A.md 1.5KB' })).toHaveAttribute('aria-current', 'true');
});
