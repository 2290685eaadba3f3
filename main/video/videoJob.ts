/*
 * Turns a request of unknown shape into one compression run and its result. The request is first
 * reduced to a job id, an output name and one input, and the input is checked before anything is
 * written. The job's folder then exists just as long as the compression. Progress gets the job id
 * on its way out, and whatever is thrown on the way becomes a reason.
 */
import { existsSync } from 'node:fs';
import { mkdir, stat, writeFile } from 'node:fs/promises';
import { extname, join, resolve } from 'node:path';
import type { VideoCompressProgress, VideoCompressResult } from '@shared/desktopRecords';
import { discard } from '../temporaryFiles';
import { isFilledText, isRecord, textOf } from '../values';
import { type CompressOptions, compressVideo } from './compressVideo';

interface Workspace {
  /** Made for the job, and gone after it. */
  folder: string;
  /** Ends the job, and the encoder with it. */
  signal: AbortSignal;
}

/**
 * The limit itself is allowed: 262,143 bytes are refused, 262,144 are not.
 */
const MIN_INPUT_BYTES = 256 * 1024;

const ALLOWED_INPUT_EXTS = new Set([
  '.mp4',
  '.m4v',
  '.mov',
  '.mkv',
  '.avi',
  '.webm',
  '.wmv',
  '.flv',
  '.3gp',
  '.ts',
  '.mpg',
  '.mpeg',
]);

/** Answers one request of the page, whatever it holds. Never rejects: a failure is a result with a reason. */
export async function runVideoJob(
  request: unknown,
  workspace: Workspace,
  sendProgress: (progress: VideoCompressProgress) => void,
): Promise<VideoCompressResult> {
  const { jobId, outputName, input } = readRequest(request);
  try {
    return await compressInput(input, outputName, workspace, (percent, stage) =>
      sendProgress({ jobId, percent, stage }),
    );
  } catch (error) {
    // Something thrown that is no Error, or an Error with an empty message, gives the general
    // reason.
    return { ok: false, reason: (error instanceof Error && error.message) || 'compress-error' };
  }
}

function readRequest(request: unknown) {
  const { jobId, name, inputPath, inputData } = isRecord(request) ? request : {};
  // Cuts only the last extension. A name such as ".mov" leaves nothing, and "video" takes its
  // place.
  const baseName = textOf(name).replace(/\.[a-z0-9]+$/i, '');
  // An absolute path can't be mistaken by the encoder for an option or a protocol.
  const path = isFilledText(inputPath) ? resolve(inputPath) : undefined;
  // Empty bytes count as no input. When there is a path as well, the path wins.
  const bytes = inputData instanceof Uint8Array && inputData.length > 0 ? inputData : undefined;
  return {
    jobId: isFilledText(jobId) ? jobId : `vc-${Date.now()}`,
    outputName: `${baseName || 'video'}.mp4`,
    input: path ?? bytes,
  };
}

async function compressInput(
  input: string | Uint8Array | undefined,
  name: string,
  { folder, signal }: Workspace,
  onProgress: CompressOptions['onProgress'],
): Promise<VideoCompressResult> {
  if (!input) return { ok: false, reason: 'no-input' };
  const isPath = typeof input === 'string';
  if (isPath && !ALLOWED_INPUT_EXTS.has(extname(input).toLowerCase())) {
    return { ok: false, reason: 'unsupported-extension' };
  }
  if (isPath && !existsSync(input)) return { ok: false, reason: 'input-missing' };
  const size = isPath ? (await stat(input)).size : input.length;
  if (size < MIN_INPUT_BYTES) return { ok: false, reason: 'too-small' };

  // Not recursive, so a folder that is already there fails the job. This comes before the "try",
  // so that such a folder isn't discarded.
  await mkdir(folder, { mode: 0o700 });
  try {
    const inputPath = isPath ? input : join(folder, 'input');
    if (!isPath) await writeFile(inputPath, input);
    const result = await compressVideo(inputPath, join(folder, 'out.mp4'), size, { signal, onProgress });
    // Sent for a result that is not ok, too, but not when the compression throws.
    onProgress(100, 'done');
    return result.ok ? { ...result, name } : result;
  } finally {
    discard(folder);
  }
}
