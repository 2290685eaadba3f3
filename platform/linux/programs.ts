import { spawn } from 'node:child_process';
import { accessSync, constants, realpathSync } from 'node:fs';
import { basename, delimiter, isAbsolute, join } from 'node:path';

/** An opener that runs longer than this is waiting for the program that it has started. */
const OPENER_WAIT_MS = 3000;

export function findProgram(name: string): string | undefined {
  const folders = (process.env.PATH ?? '').split(delimiter).filter(isAbsolute);
  return folders.map((folder) => join(folder, name)).find(isExecutable);
}

function isExecutable(file: string): boolean {
  try {
    accessSync(file, constants.X_OK);
    // A snap may not write into hidden folders, where the browser's profile lies.
    return basename(realpathSync(file)) !== 'snap';
  } catch {
    return false;
  }
}

/** Hands an absolute address or path to the desktop's handler for it. */
export function openWithSystem(target: string): Promise<void> {
  return new Promise((resolve, reject) => {
    // Anything else could be taken for an option.
    if (!isAbsolute(target) && !/^[a-z][a-z\d+.-]*:/i.test(target)) throw new Error('Not an absolute address or path');
    const opener = spawn('xdg-open', [target], { stdio: 'ignore', detached: true });
    opener.unref();
    const timer = setTimeout(resolve, OPENER_WAIT_MS);
    opener.once('error', reject).once('close', (code) => {
      clearTimeout(timer);
      if (code === 0) resolve();
      else reject(new Error(`xdg-open ended with code ${code}`));
    });
  });
}

/** Starts a program once this process has gone: the waiter reads a pipe that only this process holds open. */
export function startAfterExit(command: string[]): void {
  const waiter = ['-c', 'read -r _; exec "$@" </dev/null', 'sh', ...command];
  spawn('/bin/sh', waiter, { stdio: ['pipe', 'inherit', 'inherit'], detached: true }).unref();
}
