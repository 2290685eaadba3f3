/*
 * Follows an HTML attachment from its address through the session checks and the signed link to
 * the loaded bytes, the saved file or a new tab. One variable holds the session, and the runtime
 * and the API client both read it anew at each call, so a test can end the login in the middle of
 * a step. The network, the blob addresses and the clicks on links are replaced, and the file
 * fetches and clicks are noted as strings in the order in which they happen.
 */
import { renderHook, waitFor } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { ListenerList } from '@/framework/registry/listenerList';
import { APIClient } from '@/framework/rest/apiClient';
import { resetApp } from '@/framework/testing/testApp';
import { openHtmlPreviewTab, readHtmlPreviewDescriptor } from '../standalone/descriptor';
import { extractChatFilePath, sanitizeAttachmentFileName } from './attachment';
import { downloadHtmlAttachment } from './downloadAttachment';
import { configureHtmlAttachmentRuntime, type HtmlAttachmentSession } from './session';
import { useHtmlAttachmentContent } from './useHtmlAttachment';

const API = 'https://chat.test/v1/';
const SIGNED = 'https://store.test/signed';
const FILE = { url: 'https://chat.test/file/chat/a.html', name: 'a:b.html', extension: 'html' };

const changes = new ListenerList();
let session: HtmlAttachmentSession | undefined;

/**
 * The session must go before the listeners are called: they compare it at once, and would
 * otherwise find the old one still current.
 */
function signOut() {
  session = undefined;
  changes.call();
}

beforeEach(() => {
  resetApp();
  session = { uid: 'ann', token: 'secret', sessionId: 'tab', spaceId: 'acme', apiURL: API };
  configureHtmlAttachmentRuntime(
    () => session,
    (listener) => changes.add(listener),
  );
  Object.assign(APIClient.shared.config, { apiURL: API, tokenCallback: () => session?.token });
});

afterEach(() => {
  configureHtmlAttachmentRuntime(undefined);
  // Makes a download that was just saved revoke its blob address and clear its timer of a minute,
  // so that neither outlasts the test.
  window.dispatchEvent(new Event('pagehide'));
  resetApp();
});

/** Answers the request for a link so, and any other with a page. Gives what was fetched and clicked. */
function playService(link = () => Response.json({ url: SIGNED })): string[] {
  const deeds: string[] = [];
  vi.stubGlobal('fetch', async (url: string, { credentials }: RequestInit) => {
    // A request for a link isn't noted, so the lists hold only fetched files and clicks.
    if (url.startsWith(API)) return link();
    // The credentials are noted as well, so each expected "omit" also proves that the file was
    // fetched without cookies.
    deeds.push(`${credentials} ${url}`);
    return new Response('<p>');
  });
  vi.spyOn(URL, 'createObjectURL').mockReturnValue('blob:a');
  // A plain function, since an arrow would have no anchor as its `this`.
  vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(function (this: HTMLAnchorElement) {
    deeds.push(`${this.download} ${this.href}`);
  });
  return deeds;
}

// In turn: a bare path, an own address with an encoded space, one below the API's path, and a
// foreign one that stays whole.
it.each([
  ['file/preview/chat/x/y.html', 'chat/x/y.html'],
  ['https://chat.test/file/chat/x%20y.html', 'chat/x y.html'],
  ['https://chat.test/v1/file/preview/chat/x.html', 'chat/x.html'],
  ['https://store.test/file/chat/x.html', 'https://store.test/file/chat/x.html'],
])('knows the stored file of %s', (sourceUrl, path) => {
  expect(extractChatFilePath({ ...FILE, sourceUrl }, API)).toBe(path);
});

it('saves under names that any disk takes', () => {
  expect(['a/b:c?.html. ', '...'].map(sanitizeAttachmentFileName)).toEqual(['a_b_c_.html', 'file.html']);
});

// The third file is declared one byte over 20 MB. It is refused before any fetch, so its list has
// no "omit" entry and the browser gets the signed link itself.
it.each([
  ['a stored file by its signed link', FILE, [`omit ${SIGNED}`, 'a_b.html blob:a']],
  ['a foreign one directly', { ...FILE, url: 'https://far.test/a' }, ['omit https://far.test/a', 'a_b.html blob:a']],
  ['a huge one through the browser', { ...FILE, size: 20 * 1024 * 1024 + 1 }, [`a_b.html ${SIGNED}`]],
])('downloads %s', async (_, file, expected) => {
  const deeds = playService();
  await downloadHtmlAttachment(file);
  expect(deeds).toEqual(expected);
});

it.each([
  ['is refused', () => new Response('{}', { status: 401 }), 'downloadFailed'],
  ['is no web address', () => Response.json({ url: 'javascript:alert(1)' }), 'downloadFailed'],
  [
    'comes after the login has ended',
    () => {
      // Ends the login while the link is on its way. The link is good, yet the check after it must
      // win and give `expired`.
      signOut();
      return Response.json({ url: SIGNED });
    },
    'expired',
  ],
])('downloads nothing and signs nobody out when the link %s', async (_, link, code) => {
  const deeds = playService(link);
  APIClient.shared.logoutCallback = () => deeds.push('signed out');
  await expect(downloadHtmlAttachment(FILE)).rejects.toMatchObject({ code });
  // The logout callback writes into the same list, so an empty one proves that nothing was
  // fetched, nothing clicked and nobody signed out.
  expect(deeds).toEqual([]);
});

it('takes a loaded attachment away when the login ends', async () => {
  playService();
  const { result } = renderHook(() => useHtmlAttachmentContent(FILE));
  // The page that `playService` answers with, "<p>", has three bytes.
  await waitFor(() => expect(result.current.size).toBe(3));
  signOut();
  await waitFor(() => expect(result.current).toMatchObject({ bytes: undefined, expired: true }));
});

it('hands a new tab a descriptor that it accepts only unspoilt, and only in a build that asks for it', () => {
  // The pretended tab shares this window's `sessionStorage`, so what is written for it can be read
  // back here.
  const tab = { opener: window, sessionStorage, location: { replace: vi.fn() } };
  const open = vi.spyOn(window, 'open').mockReturnValue(tab as never);
  openHtmlPreviewTab(FILE);
  expect(open).not.toHaveBeenCalled();

  vi.stubEnv('BUILD_BROWSER_ATTACHMENTS', '1');
  openHtmlPreviewTab(FILE);
  const id = new URL(tab.location.replace.mock.lastCall?.[0]).hash.slice(1);
  const descriptor = readHtmlPreviewDescriptor(id);
  // The tab loses its way back to the opener and gets the token under "token" plus the session's
  // id, "tab", which is where `storedAttachmentSession` looks.
  expect([tab.opener, sessionStorage.getItem('tokentab')]).toEqual([null, 'secret']);
  expect(descriptor).toMatchObject({ ownerUid: 'ann', spaceId: 'acme', file: FILE });

  const files = [{ name: 'a.txt' }, { size: -1 }, { url: 'https://a:b@chat.test/' }, { previewBaseUrl: API }];
  // Each round spoils one thing in a good descriptor, so a refusal can come only from that flaw.
  for (const flaw of [{ version: 2 }, { ownerUid: '' }, ...files.map((own) => ({ file: { ...FILE, ...own } }))]) {
    sessionStorage.setItem(`zuno.html-preview.${id}`, JSON.stringify({ ...descriptor, ...flaw }));
    expect(readHtmlPreviewDescriptor(id), JSON.stringify(flaw)).toBeUndefined();
  }

  // `window.open` gives null when the browser blocks the new tab.
  open.mockReturnValue(null);
  expect(() => openHtmlPreviewTab(FILE)).toThrow('popupBlocked');
});
