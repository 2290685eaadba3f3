/*
 * Fills in the defaults for the look and leaves the drawing to a worker behind `SceneCanvas`.
 * Props other than `className` and `style` count as look settings and override the default of the
 * same name.
 */
import type { CSSProperties } from 'react';
import { classNames } from '@/framework/controls/classNames';
import { SceneCanvas } from './SceneCanvas';
import type { StrandsLook } from './strandsLook';

const DEFAULT_LOOK: StrandsLook = {
  colors: ['#F8FAFC', '#7F3BF5', '#06B6D4'],
  count: 4,
  speed: 0.42,
  amplitude: 0.82,
  waviness: 1,
  thickness: 0.62,
  glow: 2.15,
  taper: 3,
  spread: 1,
  hueShift: 0,
  intensity: 0.55,
  saturation: 1.08,
  opacity: 0.9,
  scale: 1.32,
};

export interface StrandsProps extends Partial<StrandsLook> {
  className?: string;
  style?: CSSProperties;
}

/**
 * One function for all renders, because `SceneCanvas` restarts its worker whenever this reference
 * changes.
 */
const startWorker = () => new Worker(new URL('./strands.worker.ts', import.meta.url), { type: 'module' });

/** A band of glowing strands that wave over whatever lies behind. */
export function Strands({ className, style, ...look }: StrandsProps) {
  return (
    <SceneCanvas
      className={classNames('vz-strands', className)}
      style={style}
      startWorker={startWorker}
      settings={{ ...DEFAULT_LOOK, ...look }}
    />
  );
}
