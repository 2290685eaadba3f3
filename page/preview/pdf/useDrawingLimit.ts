import type { PDFPageProxy } from 'pdfjs-dist';
import { useEffect, useState } from 'react';

/** Each takes up to two kilobytes. The plan of a town has a hundred thousand. */
const MAX_STEPS = 250_000;
const PAUSE_MS = 200;

/**
 * Watches a page from when it has loaded until it is drawn. Parts that show each other say billions of drawing steps in a
 * few lines, and the viewer keeps them all.
 */
export function useDrawingLimit(onExceeded: () => void) {
  const [drawing, setDrawing] = useState<PDFPageProxy>();
  useEffect(() => {
    if (!drawing) return;
    const timer = setInterval(() => stepsOf(drawing) > MAX_STEPS && onExceeded(), PAUSE_MS);
    return () => clearInterval(timer);
  }, [drawing, onExceeded]);
  return setDrawing;
}

/** The viewer offers no other way to count them before the last has come. */
function stepsOf(page: PDFPageProxy): number {
  const { _intentStates: states } = page as unknown as {
    _intentStates: Map<string, { operatorList?: { fnArray: unknown[] } }>;
  };
  return Math.max(0, ...Array.from(states.values(), ({ operatorList }) => operatorList?.fnArray.length ?? 0));
}
