/*
 * Checks how the page talks to the desktop shell and which address it loads when it starts afresh.
 * The bridge cases put stubs in place of the shell's globals and look at the messages that arrive.
 * The address cases pass fixed addresses to a pure function, or record the navigation that a
 * reload would cause.
 */
import { SHELL_DOCUMENT_URL } from '@shared/shellDocument';
import { afterEach, expect, it, vi } from 'vitest';
import { resetApp } from '../testing/testApp';
import { recordNavigations, setPageAddress, stubShell } from '../testing/testWindow';
import {
  getDesktopVideoBridge,
  getDesktopWindowBridge,
  isDesktopShellBridgeAvailable,
  openDesktopSystemSettings,
  quitDesktopApp,
  sendDesktopCheckUpdate,
  sendDesktopConversationUnreadCount,
} from './desktopBridge';
import { buildShellDocumentUrl, replaceWithShellDocument } from './shellDocument';

afterEach(() => resetApp());

it('does nothing in a browser', async () => {
  quitDesktopApp();
  expect([isDesktopShellBridgeAvailable(), await openDesktopSystemSettings('microphone')]).toEqual([false, false]);
});

// The stub has no zunoDesktop, so the senders and the window bridge fall through to ipc and
// shellNotification. Video has no older global, hence undefined.
it('makes do with the older globals', async () => {
  const send = vi.fn();
  stubShell({ ipc: { send }, shellNotification: { isWindowFocused: async () => true } });
  sendDesktopCheckUpdate();
  sendDesktopConversationUnreadCount(3);
  quitDesktopApp();

  expect(send.mock.calls).toStrictEqual([['check-update'], ['conversation-manager-unread-count', 3], ['quit-app']]);
  expect(await getDesktopWindowBridge()?.isFocused()).toBe(true);
  expect(getDesktopVideoBridge()).toBeUndefined();
});

// The session id comes from the query first, then the present address, then the base. With
// "?sid=now" and "sid=given" the query already has an id, so nothing is appended. The base's x=1
// and #/chat are dropped in each case.
it.each([
  ['?y=2', undefined, '?sid=abc123'],
  ['?y=2', '?code=9', '?code=9&sid=abc123'],
  ['?sid=now', undefined, '?sid=now'],
  ['?sid=now', 'sid=given', '?sid=given'],
])("the shell's document, from %s with the query %s, is at %s", (current, query, expected) => {
  const base = `${SHELL_DOCUMENT_URL}?sid=abc123&x=1#/chat`;
  expect(buildShellDocumentUrl(base, SHELL_DOCUMENT_URL + current, query)).toBe(SHELL_DOCUMENT_URL + expected);
});

// Replacing an address by the same one with a fragment would only scroll, so a true reload is
// expected.
it('really reloads a served page whose address has a fragment', () => {
  setPageAddress('http://localhost:5173/#top');
  const navigations = recordNavigations();
  replaceWithShellDocument();
  expect(navigations.at(-1)).toBe('reload');
});
