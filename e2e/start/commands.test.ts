/*
 * Starts the local service in real child processes and checks how it is shared, how its death is
 * reported and how an interrupt ends what it has started. Each process prints JSON lines, the
 * first of which describes the service, and the tests read them in order. Vitest runs the clean-up
 * in reverse, so processes end before their data folder is removed.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { text } from 'node:stream/consumers';
import { expect, onTestFinished, test } from 'vitest';
import { dist } from '../../scripts/lib/build.js';
import { root } from '../../scripts/lib/run.js';
import { isRunning } from '../platform/theatre';

function dataFolder(): string {
  const folder = mkdtempSync(join(tmpdir(), 'zuno-start-'));
  onTestFinished(() => rmSync(folder, { recursive: true, maxRetries: 10 }));
  return folder;
}

/** Starts the service as `npm start` does, and goes on with `then`. */
async function start(folder: string, then = '') {
  const script = `
    import { startLocalService } from './scripts/lib/localService.js';
    import { run } from './scripts/lib/run.js';
    const service = await startLocalService(...${JSON.stringify([join(dist, 'node/service.js'), ['--data', folder, '--share']])});
    console.log(JSON.stringify(service));
    ${then}`;
  const command = spawn(process.execPath, ['--input-type=module', '-e', script], { cwd: root });
  // Listens from the beginning, so that neither an early exit nor its message is lost.
  const ended = Promise.all([once(command, 'exit'), text(command.stderr)]);
  onTestFinished(async () => {
    command.kill();
    await ended;
  });
  const lines = createInterface(command.stdout)[Symbol.asyncIterator]();
  const nextLine = async () => JSON.parse((await lines.next()).value);
  return { command, ended, nextLine, service: await nextLine() };
}

test('a second start shares the service on its data folder, and no other; its death is reported', async () => {
  const folder = dataFolder();
  const first = await start(folder);
  expect((await start(folder)).service).toEqual({ origin: first.service.origin, isShared: true });
  expect((await start(dataFolder())).service).toMatchObject({ isShared: false });

  const { pid } = first.command;
  // The kernel lists the children in this file, separated by blanks. The conversion to a number
  // works only while the command has exactly one child, the service.
  process.kill(Number(readFileSync(`/proc/${pid}/task/${pid}/children`, 'utf8')), 'SIGKILL');
  expect(await first.ended).toEqual([[1, null], 'The local service has ended with SIGKILL.\n']);
  expect((await start(folder)).service).toMatchObject({ isShared: false });
});

test("Ctrl+C that doesn't reach the window, as it has only just been started, ends it too", async () => {
  // The shell prints its process id and then becomes the sleep under the same id, so the printed
  // number stays valid.
  const { command, nextLine } = await start(dataFolder(), `await run('sh', ['-c', 'echo $$; exec sleep 60']);`);
  const window = await nextLine();
  // A terminal would signal the whole group. Here only the command gets the signal and must pass
  // the end on to its child.
  command.kill('SIGINT');
  await expect.poll(() => isRunning(window)).toBe(false);
});
