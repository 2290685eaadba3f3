/*
 * Checks that a foreign page, a redirect or a frame can't choose the query of the shell page,
 * while the page itself can. The main window is led along addresses that a scripted network
 * answers, and has to end where it started. Frames are tried by emitting their navigation events
 * directly.
 */
import { IPC_OIDC_AUTHORIZE_START } from '@shared/channels';
import { SHELL_DOCUMENT_URL, SHELL_ORIGIN } from '@shared/shellDocument';
import { expect, test, vi } from 'vitest';
import { API, PROVIDER, settled, startTestShell } from '../testing/testShell';

const FORGED = `${SHELL_DOCUMENT_URL}?sid=zzzzzz&__zuno_route=/oidc/bind&token=theirs`;
const HOP = `${PROVIDER}/hop`;

test.each([
  ['a foreign page', [PROVIDER, FORGED]],
  ['a redirect behind a foreign page', [PROVIDER, HOP]],
  ['a redirect behind a link of the page', [HOP]],
  ['a foreign page that fails to load', [`${PROVIDER}/broken`]],
])('%s ends on the shell page with its own query', async (_, addresses) => {
  const { page } = await startTestShell();
  const home = page.address();
  page.network = (address) => {
    if (address.endsWith('/broken')) return { errorCode: -2 };
    return address === HOP ? { redirect: FORGED } : { status: 200 };
  };
  // An armed sign-on lets the page leave. Without it the exit guard would cancel the first
  // navigation, and the entry guard would never be put to the test.
  await page.invoke(IPC_OIDC_AUTHORIZE_START, API, 'code', 'corp', `${API}/authorize`);
  for (const address of addresses) page.navigate(address);
  await settled();
  expect(page.address()).toBe(home);
});

test('the page itself may load its document with any query', async () => {
  const { page } = await startTestShell();
  expect(page.navigate(`${SHELL_DOCUMENT_URL}?invite=acme-open`)).toBe(true);
});

test('a frame inside it may not, and loads only the document that is made for frames', async () => {
  const { page } = await startTestShell();
  const cancel = vi.fn();
  page.emit('willNavigate', { address: `${SHELL_ORIGIN}/preview-frame.html`, isMainFrame: false, cancel });
  // Has to come before the second event, since both share one mock.
  expect(cancel).not.toHaveBeenCalled();
  page.emit('willNavigate', { address: FORGED, isMainFrame: false, cancel });
  expect(cancel).toHaveBeenCalled();
});
