// @vitest-environment node
import { expect, it, vi } from 'vitest';
import { APIClient } from '../rest/apiClient';
import { VZRemoteConfig } from './VZRemoteConfig';

/**
 * The fake service answers with whatever service.reply holds at that moment, so a test can change
 * it between requests; 'down' gives a 503. The request times come from Date.now, which follows the
 * fake clock where a test installs one.
 */
function setUp(reply: object | 'down') {
  const service = { reply, askedAt: [] as number[] };
  const apiClient = new APIClient({
    fetch: async () => {
      service.askedAt.push(Date.now());
      return service.reply === 'down' ? new Response(null, { status: 503 }) : Response.json(service.reply);
    },
  });
  const config = new VZRemoteConfig({ apiClient, setTrackingEnabled: () => {} });
  const [first, changed] = [vi.fn(), vi.fn()];
  config.addListener(first);
  config.addConfigChangeListener(changed);
  return { config, service, first, changed };
}

it('gives up after six requests, and recovers with a later one', async () => {
  vi.useFakeTimers({ now: 0 });
  const { config, service, first, changed } = setUp('down');
  await config.startRequestConfig();
  await vi.advanceTimersByTimeAsync(600_000);
  // The waits are 3, 6, 12, 24 and 48 seconds, each counted from the failure before it. The clock
  // runs on to 600 seconds, where a seventh request would show.
  expect(service.askedAt).toEqual([0, 3000, 9000, 21_000, 45_000, 93_000]);
  expect([config.requestFailed, first.mock.calls.length, changed.mock.calls.length]).toEqual([true, 1, 0]);

  // The outcome is already known, so this listener is dropped and the count below stays at 1.
  config.addListener(first);
  service.reply = {};
  await config.requestConfig();
  expect([config.requestFailed, first.mock.calls.length, changed.mock.calls.length]).toEqual([false, 1, 1]);
});

it('stops retrying at the first reply', async () => {
  vi.useFakeTimers();
  const { config, service, first } = setUp('down');
  // The request at 0 has failed by now; the retry at 3 seconds gets this reply.
  await config.startRequestConfig();
  service.reply = { mail_on: 1 };
  await vi.advanceTimersByTimeAsync(600_000);
  expect([service.askedAt.length, config.mailOn, first.mock.calls.length]).toEqual([2, true, 1]);
});

it('notifies only of changes that views show, and past a listener that throws', async () => {
  const { config, service, changed } = setUp({ zuno_assistant_uids: 'a, ,b' });
  const last = vi.fn();
  changed.mockImplementation(() => {
    throw new Error('broken view');
  });
  config.addConfigChangeListener(last);
  await config.requestConfig();
  // The same uids in another order count as equal, and the other three values aren't compared, so
  // the second listener stays at one call.
  service.reply = { zuno_assistant_uids: ['b', 'a'], revoke_second: 30, thread_on: 1, tracking_enabled: true };
  await config.requestConfig();
  expect([last.mock.calls.length, config.revokeSecond]).toEqual([1, 30]);
});

/**
 * The id repeats the path, so the expected result shows which path was accepted.
 */
const provider = (path: string) => ({ id: path, name: 'Acme', authorize_path: path, account_url: 'javascript:x' });

// Each row pairs a reply with the fields it must lead to; fields not named in the row aren't
// checked.
it.each([
  [{}, { revokeSecond: undefined, messageReaction: { read: true, write: false } }],
  [
    { thread_on: '0', mail_on: '0', docs_on: ' TRUE ', drive_on: 2 },
    { threadOn: true, mailOn: false, docsOn: true, driveOn: false },
  ],
  [{ message_reaction: { read: false, write: true } }, { messageReaction: { read: false, write: false } }],
  [{ message_reaction: { write: '1' } }, { messageReaction: { read: true, write: true } }],
  [
    { sticker_upload_limits: { max_size_kb: '2048.7', max_dimension: 0, allowed_formats: ['PNG', '', 3, '.gif'] } },
    { stickerUploadLimits: { maxSizeKB: 2048, maxDimension: 512, allowedFormats: ['.png', '.gif'] } },
  ],
  [
    { oidc_providers: [null, ...['//evil.example', '/\\evil', '/\t/evil', '/a?b', '/', '/go'].map(provider)] },
    { oidcProviders: [{ id: '/go', authorizePath: '/go', accountUrl: undefined }] },
  ],
])('reads %j', async (reply, expected) => {
  const { config } = setUp(reply);
  await config.requestConfig();
  expect(config).toMatchObject(expected);
});
