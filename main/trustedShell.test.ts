/*
 * Checks on the whole shell that only the shell page in the top frame is heard. One table holds
 * the refusal of every request channel, and the tests put other documents or frames in the
 * sender's place. The last test follows the trust itself through navigations that commit, are
 * cancelled or belong to a subframe.
 */
import * as channels from '@shared/channels';
import { SHELL_DOCUMENT_URL } from '@shared/shellDocument';
import { expect, test } from 'vitest';
import { API, PROVIDER, settled, startTestShell } from './testing/testShell';

/**
 * As `outcome` renders it. Channels whose callers expect a result of a certain shape refuse in
 * that shape instead, such as `false` for a notification.
 */
const REJECTED = 'rejected: untrusted sender';

/** What a refused sender hears, with arguments that would succeed for the shell page. */
const REFUSALS: Record<channels.InvokeChannel, [refusal: unknown, ...values: unknown[]]> = {
  [channels.IPC_MEDIA_ACCESS_STATUS]: ['denied', 'camera'],
  [channels.IPC_NOTIFICATION_SHOW]: [false, { title: 'a', body: 'b' }],
  [channels.IPC_NOTIFICATION_CLOSE]: [undefined, 'tag'],
  [channels.IPC_NOTIFICATION_CLOSE_ALL]: [undefined],
  [channels.IPC_NOTIFICATION_TEST_ICON]: [false],
  [channels.IPC_WINDOW_IS_FOCUSED]: [false],
  [channels.IPC_KEEP_AWAKE_GET]: [REJECTED],
  [channels.IPC_KEEP_AWAKE_SET]: [REJECTED, true],
  [channels.IPC_DESKTOP_SETTINGS_GET]: [REJECTED],
  [channels.IPC_DESKTOP_SETTINGS_SET]: [REJECTED, {}],
  [channels.IPC_DOWNLOAD_SETTINGS_GET]: [REJECTED],
  [channels.IPC_DOWNLOAD_SETTINGS_SET]: [REJECTED, {}],
  [channels.IPC_DOWNLOAD_DIRECTORY_CHOOSE]: [REJECTED],
  [channels.IPC_DOWNLOAD_URL]: ['rejected: invalid download URL', `${API}/file`],
  [channels.IPC_OPEN_SYSTEM_SETTINGS]: [false, 'microphone'],
  [channels.IPC_OIDC_AUTHORIZE_START]: [{ ok: false, code: 'untrusted-sender' }, API, 'code', 'corp', API],
  [channels.IPC_OIDC_AUTHORIZE_END]: [{ ok: false }],
  [channels.IPC_OIDC_HTTP_REQUEST]: ['rejected: Untrusted OIDC sender'],
  [channels.IPC_OIDC_OPEN_EXTERNAL]: [{ ok: false }, `${PROVIDER}/logout`],
  [channels.IPC_OIDC_CLEAR_AUTH_SESSION]: [{ ok: false, code: 'untrusted-sender' }],
  [channels.IPC_TRUSTED_DOMAINS_GET]: [REJECTED],
  [channels.IPC_TRUSTED_DOMAIN_REMOVE]: [REJECTED, 'a.example'],
  [channels.IPC_ASK_TRUST_CONVOY_HOST]: [{ mode: 'cancel' }, `${API}/convoy/p/issues/1`],
  [channels.IPC_OPEN_EXTERNAL_URL]: [{ ok: false, reason: 'untrusted-sender' }, API],
  [channels.IPC_VIDEO_COMPRESS]: [REJECTED, {}],
};

/**
 * Turns a rejection into text, so that refusals by error and by value can be compared in the same
 * way.
 */
const outcome = (request: Promise<unknown>) => request.catch((error: Error) => `rejected: ${error.message}`);

// The first three differ from the shell page in their address. The last two carry its very
// address, so only the frame can be the reason to refuse them.
test.each([
  ['a foreign page', 'top', PROVIDER],
  ["the service's own page", 'top', `${API}/index.html`],
  ['another file of the program', 'top', 'https://app.local/other.html'],
  ['a subframe of the shell page', 'sub', SHELL_DOCUMENT_URL],
  ['a document that has gone', 'gone', SHELL_DOCUMENT_URL],
] as const)('every request refuses %s', async (_name, frame, address) => {
  const { page } = await startTestShell({ system: 'macos' });
  await page.load(address);
  for (const [channel, [refusal, ...values]] of Object.entries(REFUSALS)) {
    // The channel is passed as the message, since one loop covers them all and a failure must tell
    // which one it was.
    expect(await outcome(page.invokeFrom(frame, channel, ...values)), channel).toEqual(refusal);
  }
});

test('no message of a foreign page has any effect', async () => {
  // On macOS the 7 sent below would become the title ' 7' if the unread count were accepted, so
  // the empty title shows that it was dropped.
  const { page, app, desktop } = await startTestShell({ system: 'macos', config: { updaterApiUrl: undefined } });
  await page.load(PROVIDER);
  for (const channel of channels.ALLOWED_SEND_CHANNELS) page.sendFromPage(channel, 7);
  await settled();
  expect([app.exitCode, desktop.captureTool.running, desktop.trays[0]?.title, page.sent]).toEqual([
    undefined,
    false,
    '',
    [],
  ]);
});

test('trust follows the committed document of the main frame, and nothing else', async () => {
  const { page } = await startTestShell();
  // The shell page gets the setting, which is `false` here, and any other sender gets the
  // rejection. So `false` means trusted.
  const ask = () => outcome(page.invoke(channels.IPC_KEEP_AWAKE_GET));

  // Neither step may cost the page its trust: the first commits a foreign address, but in a
  // subframe, and the second is cancelled before it commits.
  page.emit('navigated', { address: PROVIDER, isMainFrame: false, status: 200 });
  page.once('willNavigate', ({ cancel }) => cancel());
  page.navigate(PROVIDER);
  expect(await ask()).toBe(false);

  await page.load(PROVIDER);
  // The reverse case: a subframe with the shell's address doesn't win trust back for a foreign
  // main document.
  page.emit('navigated', { address: SHELL_DOCUMENT_URL, isMainFrame: false, status: 200 });
  expect(await ask()).toBe(REJECTED);

  // Query and fragment don't count in the comparison, so the page is trusted again when it comes
  // back with sign-on parameters.
  await page.load(`${SHELL_DOCUMENT_URL}?sid=abc123&authcode=1#/chat`);
  expect(await ask()).toBe(false);
});
