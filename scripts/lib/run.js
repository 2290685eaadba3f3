import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { accessSync, constants, realpathSync } from 'node:fs';
import { basename, delimiter, join, resolve } from 'node:path';

export const root = resolve(import.meta.dirname, '../..');

/** A failure that the user can mend: it is printed as one line, without a stack. */
export class Refusal extends Error {}

/**
 * Runs a program of the system or of the project's packages in the foreground.
 * @param {string} program
 * @param {string[]} args
 * @param {{ env?: NodeJS.ProcessEnv, isRepeatable?: boolean }} [options] `isRepeatable`: it may be cut off at any point
 */
export async function run(program, args, { env = {}, isRepeatable = false } = {}) {
  const PATH = [join(root, 'node_modules/.bin'), process.env.PATH].join(delimiter);
  const child = spawn(program, args, {
    cwd: root,
    stdio: 'inherit',
    env: { ...process.env, PATH, ...env },
    // npm and its programs are batch files there.
    shell: process.platform === 'win32' && program !== process.execPath,
  });
  const end = () => child.kill(isRepeatable ? 'SIGKILL' : 'SIGTERM');
  const exit = () => process.exit(1);
  process.on('SIGTERM', end);
  // Ctrl+C reaches only the children that were there when it was pressed.
  process.on('exit', end);
  if (isRepeatable) process.on('SIGINT', exit);
  const [code, signal] = await once(child, 'exit').finally(() =>
    process.off('SIGTERM', end).off('exit', end).off('SIGINT', exit),
  );
  if (code !== 0) throw new Refusal(`${[program, ...args].join(' ')} ended with ${signal ?? `exit code ${code}`}`);
}

/**
 * The full path of the first of these programs, given by name or by path, that is installed.
 * @param {...string} names
 */
export function findProgram(...names) {
  const folders = (process.env.PATH ?? '').split(delimiter);
  return names.flatMap((name) => folders.map((folder) => resolve(folder, name))).find(isExecutable);
}

/** @param {string} path */
function isExecutable(path) {
  try {
    accessSync(path, constants.X_OK);
    // A snap may not write into hidden folders, where the browser's profile lies.
    return basename(realpathSync(path)) !== 'snap';
  } catch {
    return false;
  }
}

/**
 * For a step whose refusal is worth a line, but is no reason to stop.
 * @param {unknown} error
 */
export function warnOfRefusal(error) {
  if (!(error instanceof Refusal)) throw error;
  console.warn(error.message);
}

/**
 * The body of a command.
 * @param {() => Promise<void>} body
 */
export async function command(body) {
  try {
    await body();
  } catch (error) {
    console.error(error instanceof Refusal ? error.message : error);
    process.exit(1);
  }
}
