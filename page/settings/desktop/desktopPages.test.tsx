/*
 * Tests the desktop pages against a stubbed shell whose replies are set per channel. The pages run
 * with their real view models and adapters, so the tests cover the path from a control to the
 * channel and back to the screen.
 */
import { fireEvent, render, screen } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { stubShell } from '@/framework/testing/testWindow';
import { detectRuntimeEnvironment, type OperatingSystem } from '../environment';
import { DesktopBehaviorSettingsPage } from './DesktopBehaviorSettingsPage';
import { DownloadsSettingsPage } from './DownloadsSettingsPage';

/**
 * With showOnTray false, Windows loses its choice for closing the window, while macOS keeps it.
 */
const STORED = { zoomFactor: 1, launchAtLogin: true, showOnTray: false, closeBehavior: 'quit' };

/** A channel without a reply fails. */
function shellOn(os: OperatingSystem, replies: Record<string, unknown>) {
  // Replies are looked up at each call, so a test can add one after rendering.
  const invoke = vi.fn(async (channel: string) => replies[channel] ?? Promise.reject(new Error(channel)));
  stubShell({ ipc: { invoke: invoke as never } });
  // The shell has to be stubbed first, because the detection looks for its bridge to grant
  // "shellSettings". Only the system is then overridden.
  return { invoke, environment: { ...detectRuntimeEnvironment(), os } };
}

it.each<[OperatingSystem, string[]]>([
  ['macos', ['Open Suilan at login', 'Show icon in the menu bar', 'Keep the computer awake', 'When the window closes']],
  ['windows', ['Start Suilan with the computer', 'Show icon in the system tray', 'Keep the computer awake']],
  ['linux', ['Keep the computer awake']],
])('without a tray icon, %s has its own controls', async (os, names) => {
  const { environment } = shellOn(os, { 'desktop-settings-get': STORED });
  render(<DesktopBehaviorSettingsPage environment={environment} />);
  // The scale appears once the record is read, so the system rows are settled too.
  await screen.findByRole('combobox', { name: 'Interface scale' });
  const controls = screen.getByRole('region', { name: 'System' }).querySelectorAll('button, select');
  expect([...controls].map((control) => control.getAttribute('aria-label'))).toEqual(names);
});

it('sends one field at a time, and shows what the shell answers or else what held before', async () => {
  const replies: Record<string, unknown> = { 'desktop-settings-get': STORED };
  const { environment, invoke } = shellOn('macos', replies);
  render(<DesktopBehaviorSettingsPage environment={environment} />);
  const scale = await screen.findByRole('combobox', { name: 'Interface scale' });
  // Forgets the reads made on mounting, so that only changes are counted.
  invoke.mockClear();
  fireEvent.change(scale, { target: { value: '1.25' } });
  // The first change is still pending here, so this click is dropped and only one call is
  // recorded.
  fireEvent.click(screen.getByRole('switch', { name: 'Open Suilan at login' }));
  await screen.findByText('Couldn’t save. Nothing was changed.');
  expect(invoke.mock.calls).toEqual([['desktop-settings-set', { zoomFactor: 1.25 }]]);
  expect(scale).toHaveValue('1');

  // The answer differs from the request on purpose: 1.25 is asked for, 1.1 comes back, and 110%
  // must show.
  replies['desktop-settings-set'] = { ...STORED, zoomFactor: 1.1 };
  fireEvent.change(scale, { target: { value: '1.25' } });
  await screen.findByDisplayValue('110%');
});

// With no replies the read fails, so both rows show the tag. Any slash or backslash in the text
// would mean that a path had been displayed.
it('names no download folder when the shell has named none', async () => {
  const { container } = render(<DownloadsSettingsPage environment={shellOn('linux', {}).environment} />);
  await screen.findAllByText('Coming soon');
  expect(container.textContent).not.toMatch(/[\\/]/);
});
