import { readFile, stat } from 'node:fs/promises';
import type { VideoCompressProgress, VideoCompressResult } from '@shared/desktopRecords';
import {
  bitratePassArguments,
  parseProbe,
  probeArguments,
  qualityPassArguments,
  TARGET_MAX_BYTES,
} from './encoderRules';
import { runFfmpeg } from './runFfmpeg';

/** An output that keeps this share of the input's size isn't worth its loss of quality. */
const NOT_WORTH_RATIO = 0.95;

export interface CompressOptions {
  signal: AbortSignal;
  onProgress(percent: number, stage: VideoCompressProgress['stage']): void;
}

type Success = Extract<VideoCompressResult, { ok: true }>;
type Compression = Omit<Success, 'name'> | Exclude<VideoCompressResult, Success>;

/** A probe, a pass at constant quality and, only when that comes out too big, a pass at a computed bitrate. */
export async function compressVideo(
  inputPath: string,
  outputPath: string,
  origSize: number,
  { signal, onProgress }: CompressOptions,
): Promise<Compression> {
  // Given no output, the encoder describes the input and ends with an error, so its exit code says nothing.
  const duration = parseProbe((await runFfmpeg(probeArguments(inputPath), { signal })).diagnostics);

  /** Resolves to the output's size, 0 after a failure. */
  async function runPass(stage: 'crf' | 'bitrate', args: string[]): Promise<number> {
    const onPercent = (percent: number) => onProgress(percent, stage);
    const { exitCode } = await runFfmpeg(args, { signal, duration, onPercent });
    if (exitCode !== 0) return 0;
    const output = await stat(outputPath).catch(() => undefined);
    return output?.size ?? 0;
  }

  let size = await runPass('crf', qualityPassArguments(inputPath, outputPath));
  if (size > TARGET_MAX_BYTES && duration > 0) {
    size = await runPass('bitrate', bitratePassArguments(inputPath, outputPath, duration));
  }

  if (size === 0) return { ok: false, reason: 'ffmpeg-failed' };
  const measures = { size, duration, origSize };
  if (size > TARGET_MAX_BYTES) return { ok: false, reason: 'still-too-big', ...measures };
  if (size >= origSize * NOT_WORTH_RATIO) return { ok: false, reason: 'not-worth', ...measures };
  return { ok: true, data: await readFile(outputPath), ...measures };
}
