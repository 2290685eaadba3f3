/*
 * Checks the bridge in memory, from the address test to the calls that reach the shell. The helper
 * `open` joins a router that records calls, a simulated contents and the exposed globals, so a
 * test can act as the page on one side and read `calls` or push events with `contents.send` on the
 * other. Blocked traffic is proved by empty records, passed traffic by the exact channel and
 * values. Two tests need no document: one compares the channel table with its lists, the other
 * runs `findDistrustReason` over a table of addresses and shell arguments.
 */
import { MessageRouter } from '@platform/common/MessageRouter';
import { MemoryContents } from '@platform/memory/MemoryContents';
import * as channels from '@shared/channels';
import type { DesktopGlobals } from '@shared/desktopRecords';
import { SHELL_DOCUMENT_URL } from '@shared/shellDocument';
import { expect, test, vi } from 'vitest';
import { exposeBridge } from './exposeBridge';
import { findDistrustReason } from './trust';

const PACKAGED = `--zuno-shell-file=${SHELL_DOCUMENT_URL}`;
const DEV = '--zuno-dev-origin=http://localhost:3000/path';

/** A document with the bridge, in front of a shell that notes every call on any channel of the table. */
function open(address: string) {
  const messages = new MessageRouter();
  const calls: unknown[][] = [];
  // Both kinds of handler go on both kinds of channel, so a message that got through in the wrong
  // way would still be noted instead of vanishing.
  for (const channel of [...channels.ALLOWED_SEND_CHANNELS, ...channels.ALLOWED_INVOKE_CHANNELS]) {
    messages.on(channel, (_sender, ...values) => calls.push(['send', channel, ...values]));
    // `push` returns the new length, at least 1, so the expression yields 'reply' once the call is
    // noted.
    messages.handle(channel, (_sender, ...values) => calls.push(['invoke', channel, ...values]) && 'reply');
  }
  const contents = new MemoryContents(messages, [PACKAGED]);
  // The address has to be set before the bridge is exposed, since `exposeBridge` reads it once and
  // picks the open or the closed bridge from it.
  contents.navigate(address);
  exposeBridge(contents.bridgeHost);
  return { contents, calls, ...(contents.bridgeHost.globals as unknown as DesktopGlobals) };
}

test('every channel stands in exactly one allow-list', () => {
  const listed = [
    ...channels.ALLOWED_SEND_CHANNELS,
    ...channels.ALLOWED_INVOKE_CHANNELS,
    ...channels.ALLOWED_RECEIVE_CHANNELS,
  ];
  // The set drops duplicates while `listed` keeps them, so a channel in two lists fails the
  // comparison just as one in no list does. The filter leaves out the exported arrays.
  const named = new Set(Object.values(channels).filter((value) => typeof value === 'string'));
  expect(listed.toSorted()).toEqual([...named].toSorted());
});

// In the first row two shell-file flags are given and the first one counts. In the second, the
// `/path` of the development address falls away because just its origin is kept.
test.each([
  [`${SHELL_DOCUMENT_URL}?sid=1#/chat`, [PACKAGED, '--zuno-shell-file=https://b.example/'], undefined],
  ['http://localhost:3000/chat', [PACKAGED, DEV], undefined],
  ['https://app.local/x.html', [PACKAGED], 'packaged shell path mismatch (current=/x.html, expected=/index.html)'],
  [
    'https://id.example/index.html',
    [PACKAGED],
    'origin mismatch (current=https://id.example, expected=https://app.local)',
  ],
  ['http://localhost:3001/', [DEV], 'origin mismatch (current=http://localhost:3001, expected=http://localhost:3000)'],
  ['blob:http://localhost:3000/1', [DEV], expect.stringContaining('mismatch')],
  [SHELL_DOCUMENT_URL, ['--zuno-shell-file=index.html'], 'invalid packaged shell URL'],
  [
    'ftp://a.example/',
    ['--zuno-dev-origin=ftp://a.example'],
    'no packaged shell file or development origin was provided',
  ],
])('%s with %j: %s', (address, shellArguments, reason) => {
  expect(findDistrustReason(address, shellArguments)).toEqual(reason);
});

test('a channel is reached only in the way of its kind', async () => {
  const { ipc, zunoDesktop, shellNotification, calls, contents } = open(SHELL_DOCUMENT_URL);
  const listener = vi.fn();
  // The casts get past the channel types, so that the gates at run time are what is tested.
  ipc.send(channels.IPC_KEEP_AWAKE_GET as never, ...([] as never));
  ipc.on('private' as never, listener);
  contents.send('private', 1);
  await expect(ipc.invoke(channels.IPC_QUIT_APP as never, ...([] as never))).rejects.toThrow(
    'IPC channel not allowed: quit-app',
  );
  expect([calls, listener.mock.calls]).toEqual([[], []]);

  zunoDesktop.conversation.setUnreadCount(3);
  expect(await shellNotification.isWindowFocused()).toBe('reply');
  expect(calls).toEqual([
    ['send', channels.IPC_CONVERSATION_UNREAD_COUNT, 3],
    ['invoke', channels.IPC_WINDOW_IS_FOCUSED],
  ]);
});

test('listeners get an empty record and the payload, until exactly they are removed', () => {
  const { ipc, contents } = open(SHELL_DOCUMENT_URL);
  const [always, once, never] = [vi.fn(), vi.fn(), vi.fn()];
  ipc.on(channels.IPC_DEEP_LINK, always);
  ipc.once(channels.IPC_DEEP_LINK, once);
  ipc.once(channels.IPC_DEEP_LINK, never);
  ipc.removeListener(channels.IPC_DEEP_LINK, never);
  // A removal needs both channel and listener to match: `always` is registered for deep links, so
  // this changes nothing and it still hears 'a' and 'b'.
  ipc.removeListener(channels.IPC_UPDATE_ERROR, always);
  contents.send(channels.IPC_DEEP_LINK, 'a');
  contents.send(channels.IPC_DEEP_LINK, 'b');
  ipc.removeListener(channels.IPC_DEEP_LINK, always);
  contents.send(channels.IPC_DEEP_LINK, 'c');
  expect(once.mock.calls).toStrictEqual([[{}, 'a']]);
  expect([always.mock.calls.length, never.mock.calls.length]).toEqual([2, 0]);
});

test('a subscription gets the payload alone, and its remover leaves other subscriptions alone', () => {
  const { zunoDesktop, contents } = open(SHELL_DOCUMENT_URL);
  const callback = vi.fn();
  const remove = zunoDesktop.video.onProgress(callback);
  zunoDesktop.video.onProgress(callback);
  remove();
  // Both subscriptions share one callback, but each has its own listener. The second call of
  // `remove` finds nothing left and must not take the other subscription.
  remove();
  contents.send(channels.IPC_VIDEO_COMPRESS_PROGRESS, { percent: 5 });
  expect(callback.mock.calls).toEqual([[{ percent: 5 }]]);
});

test('a foreign page sees the globals and reaches nothing', async () => {
  const { __POWERED_DESKTOP__, zunoDesktop, calls, contents } = open('https://id.example/');
  const callback = vi.fn();
  zunoDesktop.system.quitApp();
  const remove = zunoDesktop.notification.onClicked(callback);
  contents.send(channels.IPC_NOTIFICATION_CLICKED, {});
  remove();
  await expect(zunoDesktop.oidc.clearAuthSession()).rejects.toThrow('IPC unavailable outside app shell');
  expect([__POWERED_DESKTOP__, calls, callback.mock.calls]).toEqual([true, [], []]);
});
