// The application inside the fake AppImage: the updater, and a page that accepts every update and prints what it hears.
// Without UPDATER_URL it only starts. FAULT is "<what happens> <before|during|after> <file operation> <end of a path>".
import fs from 'node:fs';
import { syncBuiltinESMExports } from 'node:module';
import { dirname } from 'node:path';
import * as channels from '@shared/channels';
import { createPageWindows } from '../../testing/pageWindows';
import { setUpUpdater } from '../setUpUpdater';
import { readImageVersion, startImage } from './fakeAppImage';

const { APPIMAGE = '', USER_DATA = '', UPDATER_URL, FAULT } = process.env;
const print = (line: string) => fs.writeSync(1, `${line}\n`);

function injectFault([fault, moment, name = '', pathEnd = '']: string[]): void {
  const operation = Reflect.get(fs.promises, name);
  function strike(): never {
    if (fault === 'kill') process.kill(process.pid, 'SIGKILL');
    throw new Error(fault);
  }
  Reflect.set(fs.promises, name, async (...values: unknown[]) => {
    const path = values.map(String).find((value) => value.endsWith(pathEnd));
    if (!path) return operation(...values);
    if (moment !== 'before') await operation(...values);
    if (moment === 'during') fs.truncateSync(path, 100_000);
    strike();
  });
  syncBuiltinESMExports();
}

const shell = createPageWindows({ version: readImageVersion(APPIMAGE) ?? 'broken' });
const window = shell.openWindow();
const page = window.contents.bridgeHost;
print(`started ${shell.platform.app.version}`);

// The test reads this process's output, so the updater's log stays out of it.
console.info = () => {};

setUpUpdater({
  ...shell,
  userData: USER_DATA,
  config: { appId: '', updaterApiUrl: UPDATER_URL, updaterCodeSigningTeamId: '', updaterWindowsPublisherName: '' },
}).checkUpdate(window, {
  acceptsLoss: async () => true,
  quitApp() {
    print(`quit, leaving ${fs.readdirSync(dirname(APPIMAGE)).join(' ')}`);
    const program = shell.platform.app.restart?.programPath;
    if (program) process.on('exit', () => startImage(program, process.argv[1] ?? '', process.env, 'inherit'));
    process.exit();
  },
});

page.on(channels.IPC_UPDATE_AVAILABLE, () => {
  if (FAULT) injectFault(FAULT.split(' '));
  page.send(channels.IPC_UPDATE_DOWNLOAD);
});
page.on(channels.IPC_UPDATE_NOT_AVAILABLE, () => print('up to date'));
page.on(channels.IPC_UPDATE_DOWNLOADED, () => print('downloaded'));
page.on(channels.IPC_UPDATE_ERROR, (error) => print(`error ${JSON.stringify(error)}`));
if (UPDATER_URL) page.send(channels.IPC_UPDATE_CHECK);
