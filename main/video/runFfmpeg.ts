import { spawn } from 'node:child_process';
import { existsSync, realpathSync } from 'node:fs';
import { delimiter, isAbsolute, join } from 'node:path';
import { parseProgressTime } from './encoderRules';

const FFMPEG_TIMEOUT_MS = 600_000;
const MAX_DIAGNOSTIC_LENGTH = 1_000_000;

export interface FfmpegOptions {
  /** Aborting kills the encoder at once. */
  signal: AbortSignal;
  /** Of the input, in seconds. Without it there is no progress. */
  duration?: number;
  onPercent?(percent: number): void;
}

export interface FfmpegOutcome {
  /** -1 when the encoder was ended by a signal. */
  exitCode: number;
  diagnostics: string;
}

/** Runs the encoder once. Rejects when it can't be started, is aborted or takes too long. */
export function runFfmpeg(args: string[], { signal, duration = 0, onPercent }: FfmpegOptions): Promise<FfmpegOutcome> {
  return new Promise((resolve, reject) => {
    const [program, ...first] = encoderCommand();
    // With an open standard input the encoder can wait for keys from a terminal.
    const encoder = spawn(program, [...first, ...args], {
      stdio: ['ignore', 'ignore', 'pipe'],
      windowsHide: true,
      signal,
      killSignal: 'SIGKILL',
    });
    const timer = setTimeout(() => {
      encoder.kill('SIGKILL');
      reject(new Error('ffmpeg timeout'));
    }, FFMPEG_TIMEOUT_MS);

    let diagnostics = '';
    let lastPercent: number | undefined;
    encoder.stderr.setEncoding('utf8').on('data', (chunk: string) => {
      diagnostics += chunk;
      if (diagnostics.length > MAX_DIAGNOSTIC_LENGTH) diagnostics = diagnostics.slice(-MAX_DIAGNOSTIC_LENGTH / 2);
      const time = parseProgressTime(chunk);
      if (duration <= 0 || time < 0) return;
      const percent = Math.min(99, Math.round((time / duration) * 100));
      if (percent !== lastPercent) onPercent?.(percent);
      lastPercent = percent;
    });
    encoder.on('error', (error) => {
      clearTimeout(timer);
      reject(error);
    });
    encoder.on('close', (exitCode) => {
      clearTimeout(timer);
      resolve({ exitCode: exitCode ?? -1, diagnostics });
    });
  });
}

/** Linux can end the encoder with a shell that was killed, and so had no time to do it. */
function encoderCommand(): [program: string, ...first: string[]] {
  const encoder = findProgram(process.platform === 'win32' ? 'ffmpeg.exe' : 'ffmpeg');
  if (!encoder) throw new Error('ffmpeg is not installed');
  const guard = findProgram('setpriv');
  // BusyBox has a program of that name, which can't.
  return guard && !realpathSync(guard).endsWith('busybox') ? [guard, '--pdeathsig', 'KILL', encoder] : [encoder];
}

/** The current folder is never searched: anyone may have put a program there. */
function findProgram(name: string): string | undefined {
  const folders = (process.env.PATH ?? '').split(delimiter).filter((folder) => isAbsolute(folder));
  return folders.map((folder) => join(folder, name)).find((candidate) => existsSync(candidate));
}
