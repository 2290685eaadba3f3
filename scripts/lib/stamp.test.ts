/*
 * Tests the stamp in separate Node.js processes, because the lock under it works between
 * processes. The processes of a test share a temporary folder with the stamp file and a log, and
 * the log's lines show who did the work and in what order.
 */
import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';

/**
 * Under --eval there is no script path in process.argv, so the arguments begin at index 1.
 */
const COMMAND = `
  import { appendFileSync } from 'node:fs';
  import { setTimeout as delay } from 'node:timers/promises';
  import { unlessUpToDate } from '${new URL('stamp.js', import.meta.url)}';
  const [folder, name, workMs] = process.argv.slice(1);
  await unlessUpToDate(folder + '/stamp', 'inputs', async () => {
    appendFileSync(folder + '/log', name + ' begins\\n');
    await delay(Number(workMs));
    appendFileSync(folder + '/log', name + ' ends\\n');
  });`;

let folder = '';
let commands: ChildProcess[] = [];

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'stamp-'));
  commands = [];
});

afterEach(() => {
  // A test that fails halfway may leave a process at work for up to a minute.
  for (const command of commands) command.kill('SIGKILL');
  rmSync(folder, { recursive: true });
});

function start(name: string, workMs: number) {
  const args = ['--input-type=module', '--eval', COMMAND, folder, name, `${workMs}`];
  const command = spawn(process.execPath, args, { stdio: ['ignore', 'pipe', 'inherit'] });
  commands.push(command);
  return command;
}

const readLog = () => (existsSync(join(folder, 'log')) ? readFileSync(join(folder, 'log'), 'utf8') : '');

test('of commands that need the same work, one does it and the others wait for it', async () => {
  const ends = ['a', 'b', 'c'].map((name) => once(start(name, 500), 'exit'));
  expect(await Promise.all(ends)).toEqual(Array(3).fill([0, null]));
  // The back-reference demands that the name that began also ended, and that no other wrote a
  // line.
  expect(readLog()).toMatch(/^(\w) begins\n\1 ends\n$/);
});

test('a killed command leaves its work to the one that waits', async () => {
  const first = start('first', 60_000);
  await expect.poll(readLog, { timeout: 10_000 }).toBe('first begins\n');
  const next = start('next', 0);
  // The waiting command's first output is its message that the lock is taken, so the kill can't
  // come too early.
  await once(next.stdout, 'data');
  first.kill('SIGKILL');
  expect(await once(next, 'exit')).toEqual([0, null]);
  expect(readLog()).toBe('first begins\nnext begins\nnext ends\n');
});
