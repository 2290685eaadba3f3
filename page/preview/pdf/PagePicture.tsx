import { type ReactNode, useCallback, useLayoutEffect, useRef } from 'react';
import { useOutcome } from '@/framework/requests/useOutcome';
import type { PdfVM } from './PdfVM';

interface PagePictureProps {
  vm: PdfVM;
  page: number;
  /** In pixels of the screen. */
  scale: number;
  canWait?: boolean;
  /** Stands there instead of a picture that could not be drawn. */
  onFailure?(failure: unknown): ReactNode;
}

/** Fills its place. After a zoom the picture before stays, until there is a sharp one. */
export function PagePicture({ vm, page, scale, canWait, onFailure }: PagePictureProps) {
  const canvas = useRef<HTMLCanvasElement>(null);
  const draw = useCallback(
    (signal: AbortSignal) => vm.drawer.ask<ImageBitmap>({ ask: 'picture', page, scale }, signal, canWait),
    [vm, page, scale, canWait],
  );
  const { value: picture, failure } = useOutcome(draw);

  useLayoutEffect(() => {
    // React may do this twice, and a picture can be handed over once.
    if (picture?.width) canvas.current?.getContext('bitmaprenderer')?.transferFromImageBitmap(picture);
  }, [picture]);

  if (failure) return onFailure?.(failure);
  return <canvas ref={canvas} className="vz-pdf__picture" />;
}
