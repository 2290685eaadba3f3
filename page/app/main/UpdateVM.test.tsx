/*
 * Drives UpdateVM through the rendered dialog and a stubbed shell, so the tests see what a user
 * would see. openInShell keeps the listeners that the view model registers, and its emit plays the
 * updater's part by calling one of them inside act. The order of events within a test matters,
 * since each builds on the state that earlier ones left. The last two tests go without the dialog:
 * one checks the wording of errors, the other the reloads of a page in a browser.
 */
import { act, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import type { startVersionCheck } from '@/framework/format/versionCheck';
import { resetApp } from '@/framework/testing/testApp';
import { recordNavigations, stubShell } from '@/framework/testing/testWindow';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import { UpdateDialog } from '@/settings/UpdateDialog';
import { getDesktopUpdateErrorText } from './desktopUpdateTexts';
import { mounted } from './testing/mainWindow';
import { UpdateVM } from './UpdateVM';

afterEach(() => resetApp());

/**
 * A payload of type never lets a handler for any payload fit here, which is why emit has to cast
 * what it passes.
 */
type Listener = (event: object, payload: never) => void;

function Host(actions: Record<'onInstallUpdate' | 'onCancelUpdateDownload' | 'onQuitApp', () => void>) {
  const vm = useViewModel(() => new UpdateVM());
  return <UpdateDialog {...vm.state} {...actions} onSetShowAppVersion={vm.setShowAppVersion} />;
}

/**
 * Stubs the shell before rendering, because the view model picks its source of updates once, when
 * it mounts.
 */
function openInShell() {
  const listeners = new Map<string, Listener>();
  const send = vi.fn();
  const ipc = {
    send,
    on: (channel: string, listener: Listener) => void listeners.set(channel, listener),
    removeListener: (channel: string) => void listeners.delete(channel),
  };
  stubShell({ ipc });
  const actions = { onInstallUpdate: vi.fn(), onCancelUpdateDownload: vi.fn(), onQuitApp: vi.fn() };

  const { unmount } = render(<Host {...actions} />);
  const emit = (channel: string, payload: unknown) => act(() => listeners.get(channel)?.({}, payload as never));
  return { emit, send, listeners, unmount, ...actions };
}

const press = (name: string) => fireEvent.click(screen.getByRole('button', { name }));
const dialog = () => screen.queryByRole('dialog');

it('offers an update, shows its download, and offers it again after a failure', async () => {
  const shell = openInShell();
  expect(shell.send.mock.calls).toEqual([['check-update', { silent: true }]]);

  shell.emit('update-available', { version: '2.0.0', releaseNotes: '**Faster**' });
  expect((await screen.findByText('Faster')).tagName).toBe('STRONG');
  press('Update');
  expect(shell.onInstallUpdate).toHaveBeenCalledOnce();

  // With a percent of -1 the dialog still tells the bytes: 5 * 1024 * 1024 is shown as 5.0 MB.
  shell.emit('download-progress', { percent: -1, downloadedBytes: 5 * 1024 * 1024 });
  expect(dialog()?.textContent).toContain('5.0 MB');
  shell.emit('download-progress', 42);
  expect(screen.getByRole('progressbar').getAttribute('aria-valuenow')).toBe('42');
  fireEvent.keyDown(document, { key: 'Escape' });
  expect(dialog()).not.toBeNull();

  // The version info outlives the download, so the failure brings back the offer, and Cancel now
  // dismisses it and stores 2.0.0 as read.
  shell.emit('update-error', { code: 'download-timeout', message: 'timeout' });
  expect((await screen.findByRole('alert')).textContent).toContain('took too long');
  press('Cancel');
  expect(dialog()).toBeNull();
  expect(localStorage.getItem('pelmark_last_read_version_default')).toBe('2.0.0');

  shell.unmount();
  expect(shell.listeners.size).toBe(0);
});

it('closes without a word when the user has cancelled the download', async () => {
  const shell = openInShell();
  shell.emit('update-available', { version: '2.0.0' });
  shell.emit('download-progress', 1);
  press('Cancel');
  expect(shell.onCancelUpdateDownload).toHaveBeenCalledOnce();
  shell.emit('update-error', { code: 'download-cancelled', message: 'cancelled' });
  expect(dialog()).toBeNull();

  // This clears the remembered version, so the failed check below finds nothing to offer and the
  // dialog stays closed.
  shell.emit('update-not-available', {});
  expect((await screen.findByRole('status')).textContent).toContain('already on the latest version');
  expect(screen.queryByRole('alert')).toBeNull();

  shell.emit('update-error', { code: 'check-failed', message: 'offline' });
  expect(dialog()).toBeNull();
});

// Each row gives a code, its text, the channels that must leave the notice standing and the one
// that ends it.
it.each([
  ['download-in-progress', /already/, ['update-available', 'download-progress'], 'update-downloaded'],
  ['macos-install-failed', /macOS update couldn’t be installed/, ['update-available'], 'download-progress'],
])('lets "%s" stand until it is out of date', async (code, text, next, end) => {
  const shell = openInShell();
  const alert = () => screen.queryByText(text);
  shell.emit('update-error', { code, message: '' });
  // One payload serves both channels, as each handler reads only its own fields.
  for (const channel of next) shell.emit(channel, { version: '2.0.0', percent: 5 });
  expect(alert()).toBeVisible();
  shell.emit(end, { version: '2.0.0', percent: 6 });
  await expect.poll(alert).toBeNull();
});

it('shows a download that was running before the page was loaded', () => {
  const shell = openInShell();
  // No update-available comes first: progress alone has to open the dialog with its Cancel button.
  shell.emit('download-progress', 42);
  press('Cancel');
  expect(shell.onCancelUpdateDownload).toHaveBeenCalledOnce();
});

it('leaves only installing and quitting when the update is forced', () => {
  const shell = openInShell();
  shell.emit('update-available', { version: '2.0.0', forceUpdate: true });
  fireEvent.keyDown(document, { key: 'Escape' });
  expect(screen.getAllByRole('button').map((button) => button.textContent)).toEqual(['Quit Suilan', 'Update']);
});

// The second message holds no code or path, so the general text is expected. Ordinary objects
// inherit the name constructor, and the last row proves that such a code still falls through to
// the message.
it.each([
  [
    'macos-install-failed',
    'Failed with code 12. See /Logs/My App/update.log',
    /code 12\).*\/Logs\/My App\/update\.log/,
  ],
  ['macos-install-failed', 'Failed', /installed\. See the update log\.$/],
  ['constructor', 'The disk is full', /^The disk is full$/],
])('words the error %s "%s"', (code, message, text) => {
  expect(getDesktopUpdateErrorText(code, message)).toMatch(text);
});

it('reloads for a newer page three times, and after that only tells of it', () => {
  const navigations = recordNavigations();
  const check = vi.fn<typeof startVersionCheck>(() => () => {});
  const vm = mounted(new UpdateVM(check));
  const report = () => check.mock.lastCall?.[0]?.onNewVersion?.(true, '2.0.0');

  // The first three reports each end in a reload, so the flag stays false until the fourth.
  for (let round = 0; round < 3; round++) report();
  expect(vm.hasNewVersion).toBe(false);
  report();
  expect([vm.hasNewVersion, navigations.length]).toEqual([true, 3]);
});
