import { useState } from 'react';

export interface Size {
  width: number;
  height: number;
}

/** Scales down, never up, keeping the proportions. */
export function fitSize({ width, height }: Size, limit: Size): Size {
  const scale = Math.min(limit.width / width, limit.height / height, 1);
  return { width: Math.max(Math.round(width * scale), 1), height: Math.max(Math.round(height * scale), 1) };
}

const UNTIL_LOADED: Size = { width: 160, height: 120 };

/**
 * The box of a picture or video, which shrinks with a narrow pane. For one whose message tells no size, call
 * `onMeasured` with its own once it has loaded.
 */
export function useMediaBox(declared: Size, limit: Size) {
  const [measured, onMeasured] = useState<Size>();
  const known = [declared, measured].find((size) => size && size.width > 0 && size.height > 0);
  const { width, height } = fitSize(known ?? UNTIL_LOADED, limit);
  return { style: { width, aspectRatio: `${width} / ${height}` }, isKnown: known !== undefined, onMeasured };
}
