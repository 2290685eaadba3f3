/** The share of the way to new settings that one frame covers. */
const GLIDE = 0.055;
/** A window that was hidden for a while goes on where it stood. */
const MAX_STEP_SECONDS = 0.05;

export interface SilkLook {
  /** In degrees. */
  hue: number;
  saturation: number;
  brightness: number;
  /** Seconds of pattern time in one real second. */
  speed: number;
  /** The share of the way to the pointer that one frame covers. */
  damping: number;
  /** Larger gives finer folds. */
  textureScale: number;
}

/** The place in fractions of the canvas, from its bottom left. The silk bends only above an activity of 1. */
export interface SilkPointer {
  x: number;
  y: number;
  activity: number;
}

export interface SilkSettings {
  look: SilkLook;
  pointer: SilkPointer;
}

export interface SilkFrame extends SilkSettings {
  /** The pattern's own time, in seconds. */
  time: number;
  /** Missing before the first frame and after a still one. */
  timestamp?: number;
}

export function firstSilkFrame({ look }: SilkSettings): SilkFrame {
  return { look, pointer: { x: 0, y: 0, activity: 0 }, time: 0 };
}

export function nextSilkFrame(frame: SilkFrame, target: SilkSettings, timestamp: number): SilkFrame {
  const look = approach(frame.look, target.look, GLIDE);
  const seconds = (timestamp - (frame.timestamp ?? timestamp)) / 1000;
  return {
    look,
    pointer: approach(frame.pointer, target.pointer, look.damping),
    time: frame.time + Math.min(Math.max(seconds, 0), MAX_STEP_SECONDS) * look.speed,
    timestamp,
  };
}

/** For reduced motion: the pattern stays where it is, and the pointer lets go of it. */
export function stillSilkFrame(frame: SilkFrame): SilkFrame {
  return { look: frame.look, pointer: { ...frame.pointer, activity: 0 }, time: frame.time };
}

function approach<Key extends string>(from: Record<Key, number>, to: Record<Key, number>, share: number) {
  const next = { ...from };
  for (const key in from) next[key] = from[key] + (to[key] - from[key]) * share;
  return next;
}
