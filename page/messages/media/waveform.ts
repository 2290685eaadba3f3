/**
 * Turns the base64 text of a voice message into bar heights. Each byte becomes a sample from 0 to
 * 255, and the samples are then fitted to the wanted count and scaled. Text that isn't base64
 * gives no samples, and so no bars.
 */
export function decodeWaveform(base64: string): number[] {
  try {
    return Array.from(atob(base64), (byte) => byte.charCodeAt(0));
  } catch (error) {
    console.error('Failed to decode waveform base64:', error);
    return [];
  }
}

const LOWEST_BAR = 2;

/** The heights of about `count` bars: samples are repeated or skipped evenly, and the loudest reaches `height`. */
export function waveformBars(samples: number[], count: number, height: number): number[] {
  const values = samples.length < count ? stretch(samples, count) : thin(samples, count);
  // The 1 avoids dividing by 0 when all samples are silent.
  const loudest = Math.max(...values) || 1;
  return values.map((value) => Math.max((value * height) / loudest, LOWEST_BAR));
}

function stretch(samples: number[], count: number): number[] {
  // Two samples for 5 bars owe 1.5 repeats each: the first is drawn twice, and the half carried
  // over has the second drawn three times.
  const step = (count - samples.length) / samples.length;
  let owed = 0;
  return samples.flatMap((sample) => {
    owed += step;
    const repeats = Math.floor(owed);
    owed -= repeats;
    return Array<number>(1 + repeats).fill(sample);
  });
}

function thin(samples: number[], count: number): number[] {
  if (samples.length === count) return samples;
  // Four samples for 2 bars earn 0.5 each, so the first and the third are kept.
  const keep = 1 - (samples.length - count) / samples.length;
  let earned = keep;
  return samples.filter(() => {
    earned += keep;
    if (earned < 1) return false;
    earned -= 1;
    return true;
  });
}
