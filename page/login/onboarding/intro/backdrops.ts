/*
 * Holds the fixed settings for the intro's two drawn backdrops. The silk has one set per stage,
 * and as the record is keyed by `Stage`, a new stage doesn't compile without its own set.
 */
import type { SilkBackgroundProps } from '../webgl/SilkBackground';
import type { StrandsProps } from '../webgl/Strands';
import type { Stage } from './IntroVM';

/** Only the last stage's sensitivity is high enough for the pointer to bend the silk. */
export const silkBackdropSettings: Record<Stage, SilkBackgroundProps> = {
  opening: {
    hue: 252,
    saturation: 0.62,
    brightness: 0.98,
    speed: 0.28,
    mouseSensitivity: 0.42,
    damping: 0.08,
    textureScale: 0.78,
  },
  meaning: {
    hue: 266,
    saturation: 0.68,
    brightness: 0.95,
    speed: 0.34,
    mouseSensitivity: 0.48,
    damping: 0.09,
    textureScale: 0.96,
  },
  silk: {
    hue: 238,
    saturation: 0.58,
    brightness: 0.91,
    speed: 0.48,
    mouseSensitivity: 0.54,
    damping: 0.1,
    textureScale: 1.18,
  },
};

/**
 * Used in the opening stage only, where the strands are drawn in addition to the silk.
 */
export const openingStrands: StrandsProps = {
  colors: ['#F8FAFC', '#7C3AED', '#06B6D4'],
  count: 4,
  speed: 0.7,
  amplitude: 0.6,
  waviness: 1.5,
  thickness: 1,
  glow: 2.25,
  taper: 1.5,
  spread: 1.3,
  intensity: 0.35,
  saturation: 1.5,
  opacity: 1,
  scale: 1.5,
};
