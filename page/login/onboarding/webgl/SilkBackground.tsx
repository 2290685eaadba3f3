/*
 * Tracks the pointer over the silk's box and passes it with the look to `SceneCanvas`, whose
 * worker draws. Window events set the pointer state, and each render then sends fresh settings to
 * the worker.
 */
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { useReducedMotion } from '../mediaQueries';
import { SceneCanvas } from './SceneCanvas';
import type { SilkLook, SilkPointer, SilkSettings } from './silkMotion';

const DEFAULT_LOOK: SilkLook = {
  hue: 264,
  saturation: 0.74,
  brightness: 0.9,
  speed: 0.42,
  damping: 0.08,
  textureScale: 1,
};

export interface SilkBackgroundProps extends Partial<SilkLook> {
  /** The pointer bends the silk only above 0.5. */
  mouseSensitivity?: number;
  className?: string;
}

/**
 * Kept outside the component so that its identity never changes: `SceneCanvas` would end the
 * worker and start another for a new function.
 */
const startWorker = () => new Worker(new URL('./silk.worker.ts', import.meta.url), { type: 'module' });

/** Flowing silk that glides to new settings, bends under the pointer and stands still for reduced motion. */
export function SilkBackground({ mouseSensitivity = 0.62, className, ...look }: SilkBackgroundProps) {
  const box = useRef<HTMLDivElement>(null);
  const still = useReducedMotion();
  const [pointer, setPointer] = useState<SilkPointer>({ x: 0, y: 0, activity: 0 });

  // An effect event sees the latest `mouseSensitivity` without the listeners being attached anew.
  const follow = useEffectEvent(({ clientX, clientY }: PointerEvent) => {
    if (!box.current) return;
    const { left, bottom, width, height } = box.current.getBoundingClientRect();
    const x = (clientX - left) / Math.max(width, 1);
    // Counted upwards from the bottom edge, so the top is 1. `Math.max` avoids dividing by zero
    // while the box has no size.
    const y = (bottom - clientY) / Math.max(height, 1);
    const inside = Math.min(x, y) >= 0 && Math.max(x, y) <= 1;
    setPointer(inside ? { x, y, activity: 2 * mouseSensitivity } : released);
  });

  useEffect(() => {
    if (still) return;
    const listening = new AbortController();
    const { signal } = listening;
    const release = () => setPointer(released);
    window.addEventListener('pointermove', follow, { signal });
    window.addEventListener('blur', release, { signal });
    document.documentElement.addEventListener('pointerleave', release, { signal });
    // Also runs when reduced motion is switched on, and then lets go of the silk so that no bend
    // remains.
    return () => {
      listening.abort();
      release();
    };
  }, [still]);

  const settings: SilkSettings = { look: { ...DEFAULT_LOOK, ...look }, pointer };
  return <SceneCanvas ref={box} className={className} startWorker={startWorker} settings={settings} still={still} />;
}

/**
 * Keeps the last position and clears only the activity, so the pointer doesn't jump to a corner on
 * leaving.
 */
function released(pointer: SilkPointer): SilkPointer {
  return { ...pointer, activity: 0 };
}
