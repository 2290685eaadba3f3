/** What the upload path accepts. */
export const TARGET_MAX_BYTES = 7.6 * 1024 * 1024;

const AUDIO_KBPS = 96;
const MIN_VIDEO_KBPS = 200;

/** The long side becomes at most 1280 pixels, never more than it was. Both sides are even: x264 refuses odd ones. */
const SCALE_FILTER = "scale='if(gt(iw,ih),trunc(min(1280,iw)/2)*2,-2)':'if(gt(iw,ih),-2,trunc(min(1280,ih)/2)*2)'";

/**
 * The encoder goes by content, not by name. Without this list a received "video" could be a playlist that names
 * another file on the user's disk, whose pictures would then be sent in its place.
 */
const CONTAINER_FORMATS = 'mov,matroska,avi,asf,flv,mpegts,mpeg,mpegvideo';

export function probeArguments(inputPath: string): string[] {
  return ['-format_whitelist', CONTAINER_FORMATS, '-i', inputPath];
}

/** Constant quality, which brings most videos below the target in one go. */
export function qualityPassArguments(inputPath: string, outputPath: string): string[] {
  const rateControl = ['-crf', '28', '-preset', 'veryfast', '-maxrate', '3400k', '-bufsize', '6800k'];
  return passArguments(inputPath, rateControl, outputPath);
}

/** Spreads 97 % of the target over the duration; the rest is left for the container. */
export function bitratePassArguments(inputPath: string, outputPath: string, duration: number): string[] {
  const totalKbps = Math.floor((TARGET_MAX_BYTES * 0.97 * 8) / duration / 1000);
  const kbps = Math.max(MIN_VIDEO_KBPS, totalKbps - AUDIO_KBPS);
  const rates = ['-b:v', `${kbps}k`, '-maxrate', `${Math.round(kbps * 1.2)}k`, '-bufsize', `${kbps * 2}k`];
  return passArguments(inputPath, ['-preset', 'veryfast', ...rates], outputPath);
}

function passArguments(inputPath: string, rateControl: string[], outputPath: string): string[] {
  const video = ['-vf', SCALE_FILTER, '-c:v', 'libx264', ...rateControl, '-pix_fmt', 'yuv420p'];
  const audio = ['-c:a', 'aac', '-b:a', `${AUDIO_KBPS}k`];
  return ['-y', ...probeArguments(inputPath), ...video, ...audio, '-movflags', '+faststart', outputPath];
}

/** The input's duration in seconds; 0 when the encoder shows none. */
export function parseProbe(diagnostics: string): number {
  return secondsOf(/Duration: *(\d+):(\d+):(\d+(?:\.\d+)?)/.exec(diagnostics)) ?? 0;
}

/** How many seconds the encoder has done; -1 when the text doesn't say. */
export function parseProgressTime(diagnostics: string): number {
  return secondsOf(/time= *(\d+):(\d+):(\d+(?:\.\d+)?)/.exec(diagnostics)) ?? -1;
}

function secondsOf(clock: RegExpExecArray | null): number | undefined {
  return clock ? Number(clock[1]) * 3600 + Number(clock[2]) * 60 + Number(clock[3]) : undefined;
}
