/*
 * Runs as the shell process of the platform tests. It takes the instance lock, and the holder
 * opens one window and then executes the steps that arrive as messages from the parent process,
 * while a process without the lock quits. Reports go as lines to a `notes` file in the home
 * folder, which outlives the process, so a test can follow several launches in one place.
 */
import { appendFileSync } from 'node:fs';
import { join } from 'node:path';
import { createPlatform } from '@platform/chromium/createPlatform';
import type { Platform, PlatformWindow } from '@platform/types';

/** A shell that does nothing of its own: it notes what the platform reports and runs the steps that a test sends. */
export interface Puppet {
  platform: Platform;
  window: PlatformWindow;
  note(line: string): void;
}

const home = process.env.HOME ?? '';
const note = (line: string) => appendFileSync(join(home, 'notes'), `${line}\n`);

const platform = createPlatform({
  pageOrigin: 'https://app.local',
  pageFiles: { directory: join(home, 'page') },
  version: '1.0.0',
  debugPortFile: process.env.ZUNO_DEBUG_PORT_FILE,
});
const { app, messages } = platform;
app.setName('Puppet');
/**
 * The lock is requested before `whenReady`, so its result is noted even if the start gets no
 * further.
 */
const holdsLock = app.takeInstanceLock();
note(`started ${process.pid} ${holdsLock ? 'with' : 'without'} the lock`);
app.on('secondInstance', () => note('secondInstance'));
app.on('beforeQuit', () => note('beforeQuit'));
app.on('allWindowsClosed', () => app.quit());
await app.whenReady();

if (holdsLock) {
  const window = openWindow();
  process.on('message', async ({ step, value }: { step: string; value: unknown }) => {
    try {
      // The step arrives as the source text of a function and is rebuilt here, so it can use
      // nothing but its two arguments. Its result is awaited, which lets a step be asynchronous.
      process.send?.({ result: await new Function(`return ${step}`)()({ platform, window, note }, value) });
    } catch (error) {
      // The error is sent as a string, and the process goes on to accept further steps.
      process.send?.({ error: String(error) });
    }
  });
} else {
  if (process.argv.includes('--complain')) await platform.dialogs.showError('Already running', '另一个实例正在运行');
  app.quit();
}

function openWindow(): PlatformWindow {
  const bridge = { scriptPath: join(home, 'bridge.js'), arguments: ['--from-shell'] };
  const window = platform.windows.create({ width: 1000, height: 700, minWidth: 640, minHeight: 480, bridge });
  const { contents } = window;
  // The handlers are registered before the load at the end, or the notes of the page's first
  // script could be lost.
  messages.on('note', (_, line) => note(String(line)));
  messages.handle('echo', (_, value) => value);
  contents.on('navigated', ({ address, status }) => note(`navigated ${address} ${status}`));
  contents.on('loadFailed', ({ address, code }) => note(`loadFailed ${address} ${code}`));
  contents.on('windowRequested', (address) => note(`windowRequested ${address}`));
  window.on('closeRequested', () => note('closeRequested'));
  window.on('closed', () => note('closed'));
  // The window is shown only at its first paint, not when it is created.
  window.once('firstPaint', () => window.show());
  void contents.load('https://app.local/index.html?sid=1').then(() => note('loaded'));
  return window;
}
