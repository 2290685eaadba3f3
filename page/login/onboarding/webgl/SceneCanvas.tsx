import { type CSSProperties, type RefObject, useEffect, useRef, useState } from 'react';
import { classNames } from '@/framework/controls/classNames';
import type { SceneReport, SceneRequest } from './scene';
import './SceneCanvas.css';

const MAX_PIXEL_RATIO = 2;

interface SceneCanvasProps<Settings> {
  /** Starts the scene's worker. It has to be the same function at every render. */
  startWorker(): Worker;
  settings: Settings;
  still?: boolean;
  className?: string;
  style?: CSSProperties;
  ref?: RefObject<HTMLDivElement | null>;
}

/**
 * A canvas that a worker draws on. Creating a context, compiling shaders and drawing in software each block their
 * thread, and this way it is never the page's. Whatever fails, the box just stays empty.
 */
export function SceneCanvas<Settings>({
  startWorker,
  settings,
  still = false,
  className,
  style,
  ref,
}: SceneCanvasProps<Settings>) {
  const ownRef = useRef<HTMLDivElement>(null);
  const box = ref ?? ownRef;
  const size = useBufferSize(box);
  const [worker, setWorker] = useState<Worker>();

  useEffect(() => {
    if (!box.current) return;
    const scene = startScene(box.current, startWorker);
    setWorker(scene?.worker);
    return scene?.stop;
  }, [box, startWorker]);

  useEffect(() => {
    if (size) worker?.postMessage({ ...size, still, settings } satisfies SceneRequest<Settings>);
  }, [worker, size, still, settings]);

  return <div ref={box} className={classNames('vz-scene', className)} style={style} aria-hidden />;
}

/** A canvas can be handed to a worker only once, so each start makes its own. Ending the worker frees the context. */
function startScene(box: HTMLElement, startWorker: () => Worker): { worker: Worker; stop(): void } | undefined {
  const element = document.createElement('canvas');
  try {
    const canvas = element.transferControlToOffscreen();
    const worker = startWorker();
    const stop = () => {
      worker.terminate();
      element.remove();
    };
    worker.onmessage = ({ data }: MessageEvent<SceneReport>) =>
      data === 'drawing' ? element.classList.add('is-drawing') : stop();
    worker.onerror = stop;
    worker.postMessage({ canvas } satisfies SceneRequest<never>, [canvas]);
    box.append(element);
    return { worker, stop };
  } catch {
    return undefined;
  }
}

function useBufferSize(box: RefObject<HTMLElement | null>): { width: number; height: number } | undefined {
  const [size, setSize] = useState<{ width: number; height: number }>();
  useEffect(() => {
    const element = box.current;
    if (!element) return;
    const observer = new ResizeObserver(() => {
      const toPixels = (length: number) =>
        Math.max(1, Math.floor(length * Math.min(devicePixelRatio, MAX_PIXEL_RATIO)));
      setSize({ width: toPixels(element.clientWidth), height: toPixels(element.clientHeight) });
    });
    observer.observe(element);
    return () => observer.disconnect();
  }, [box]);
  return size;
}
