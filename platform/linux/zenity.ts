/*
 * Shows native dialogs by running zenity as a child process and reading what it prints. Both
 * dialog functions go through `runZenity`, which turns failure, dismissal and empty output alike
 * into undefined and doesn't reject on them.
 */
import { execFile } from 'node:child_process';
import { findProgram } from './programs';
import { utf8Environment } from './userEnvironment';

export function hasZenity(): boolean {
  return findProgram('zenity') !== undefined;
}

export async function zenityError(title: string, message: string): Promise<void> {
  await runZenity(['--error', '--no-markup', '--width=420', `--title=${title}`, `--text=${message}`]);
}

export function zenityChoose(title: string, options: string[]): Promise<string | undefined> {
  return runZenity(['--file-selection', `--title=${title}`, ...options]);
}

/** Undefined when the dialog was dismissed. It doesn't outlive this process. */
function runZenity(options: string[]): Promise<string | undefined> {
  return new Promise((resolve) => {
    const stop = () => dialog.kill();
    const dialog = execFile('zenity', options, { env: utf8Environment() }, (error, output) => {
      // Without this each finished dialog would leave a listener on the process.
      process.off('exit', stop);
      // Only the final line break goes, since a path may itself end in blanks.
      resolve((!error && output.replace(/\n$/, '')) || undefined);
    });
    process.once('exit', stop);
  });
}
