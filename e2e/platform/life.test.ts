/*
 * Starts, kills and restarts the shell as a real process to check its lock, its browser process
 * and its window. The notes are appended to one file across launches, so a count such as 2 in
 * `noted` stands for the second time a line appears, often from a later process. An exit of `[0,
 * null]` means code 0 and no signal.
 */
import { spawn } from 'node:child_process';
import { createHash } from 'node:crypto';
import { once } from 'node:events';
import { existsSync, readFileSync, realpathSync, rmSync, symlinkSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished } from 'vitest';
import { isRunning, test } from './theatre';

const FIRST_SCRIPT = 'first script sees --from-shell at https://app.local/index.html?sid=1';

test('a second launch only knocks, and a killed shell leaves neither lock nor browser', async ({ theatre }) => {
  // Without this variable the puppet passes no debug port file, and the browser must then leave no
  // port file in its profile.
  delete theatre.env.ZUNO_DEBUG_PORT_FILE;
  const first = await theatre.start();
  expect(existsSync(join(theatre.home, '.config/Puppet/Browser/DevToolsActivePort'))).toBe(false);

  const second = theatre.launch();
  expect(await once(second, 'exit')).toEqual([0, null]);
  expect(theatre.notes()).toContain(`started ${second.pid} without the lock`);
  await theatre.noted('secondInstance');

  // The process id is read while the first browser still runs, because the next launch starts
  // another one.
  const browser = theatre.browserProcess();
  // SIGKILL gives the shell no chance to clean up, so the next launch has to cope with what is
  // left.
  first.kill('SIGKILL');
  await once(first, 'exit');
  theatre.launch();
  await theatre.noted('loaded', 2);
  expect(isRunning(browser)).toBe(false);
});

test('a profile that a computer of another name has locked is asked about, in words of the program', async ({
  theatre,
}) => {
  const first = await theatre.start();
  const lock = join(theatre.home, '.config/Puppet/Browser/SingletonLock');
  const browser = theatre.browserProcess();
  first.kill('SIGKILL');
  await expect.poll(() => isRunning(browser)).toBe(false);
  rmSync(lock, { force: true });
  // Chromium's lock is a symbolic link to a host name and a process id. Here the name is that of
  // another computer, so the id can't be checked locally.
  symlinkSync(`old-name-${browser}`, lock);

  const declined = once(theatre.launch(), 'exit');
  await theatre.dismiss('Puppet', 'Escape');
  expect(await declined).toEqual([0, null]);

  // Declining has left the lock as it was, so the same question comes again and is accepted this
  // time.
  theatre.launch();
  await theatre.accept('Puppet');
  await theatre.noted('loaded', 2);
});

// Only root can play another account.
test.runIf(process.getuid?.() === 0)("another account can't keep the program from starting", async ({ theatre }) => {
  const first = await theatre.start();
  // The instance name contains a hash of the real path of the profile folder. It is found in the
  // system's list of sockets, along with whatever suffix follows the hash.
  const digest = createHash('sha256')
    .update(realpathSync(join(theatre.home, '.config/Puppet')))
    .digest('hex');
  const name = new RegExp(`instance-0-${digest}[\\w-]*`).exec(readFileSync('/proc/net/unix', 'utf8'))?.[0] ?? '';
  expect(name).not.toBe('');
  first.kill();
  await once(first, 'exit');

  // The doubled backslash reaches the child as `\0`, which on Linux puts the socket name in the
  // abstract namespace, outside the file system.
  const squat = `net.createServer().listen('\\0${name}', () => console.log('taken'))`;
  const squatter = spawn(process.execPath, ['-e', squat], { uid: 65534, cwd: '/' });
  onTestFinished(() => void squatter.kill());
  await once(squatter.stdout, 'data');
  theatre.launch();
  await theatre.noted('loaded', 2);

  // Once the name is free again, a further launch must still find the running shell and exit after
  // notifying it.
  squatter.kill();
  await once(squatter, 'exit');
  expect(await once(theatre.launch(), 'exit')).toEqual([0, null]);
  await theatre.noted('secondInstance');
});

test('a launch that lost the lock can show an error', async ({ theatre }) => {
  await theatre.start();
  await theatre.inFront('Puppet page');
  const exit = once(theatre.launch('--complain'), 'exit');
  await theatre.dismiss('Already running', 'Return');
  expect(await exit).toEqual([0, null]);
});

test('a restart finds the lock free and the stored data in place', async ({ theatre }) => {
  await theatre.start();
  await (await theatre.page()).evaluate(() => localStorage.setItem('draft', 'kept'));
  await theatre.run(({ platform }) => {
    platform.app.restartAfterExit();
    // The delay lets the step answer before its process goes away.
    setTimeout(() => platform.app.exit(0));
  });
  await theatre.noted('loaded', 2);
  expect(await (await theatre.page()).evaluate(() => localStorage.getItem('draft'))).toBe('kept');
});

test('the window comes back after a crash of the browser, and the page after a crash of its own', async ({
  theatre,
}) => {
  await theatre.start();
  // The first script's note is counted: 1 from the start, 2 after the browser crash, 3 after the
  // page crash.
  process.kill(theatre.browserProcess(), 'SIGKILL');
  await theatre.noted(FIRST_SCRIPT, 2);
  await theatre.inFront('Puppet page');

  const page = await theatre.page();
  // The crash may take the command's reply with it, so the call isn't awaited and its failure is
  // ignored.
  void (await page.context().newCDPSession(page)).send('Page.crash').catch(() => {});
  await theatre.noted(FIRST_SCRIPT, 3);
  expect(theatre.notes()).not.toContain('closed');
});

test('closing the last window by hand ends shell and browser in order', async ({ theatre }) => {
  const exit = once(await theatre.start(), 'exit');
  const browser = theatre.browserProcess();
  await theatre.inFront('Puppet page');
  await theatre.xdotool('key', 'alt+F4');
  expect(await exit).toEqual([0, null]);
  expect(theatre.notes().slice(-3)).toEqual(['closeRequested', 'closed', 'beforeQuit']);
  expect(isRunning(browser)).toBe(false);
});

test("pages are asked for in the user's language, whatever the browser's own texts speak", async ({ theatre }) => {
  // The locale has to be set before the start, since a process gets its environment when it is
  // launched.
  theatre.env.LANG = 'zh_CN.UTF-8';
  await theatre.start();
  expect(await (await theatre.page()).evaluate(() => navigator.languages)).toEqual(['zh-CN']);
});
