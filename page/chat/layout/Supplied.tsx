import type { ReactNode } from 'react';

/** Asks a slot while it is drawn itself, so that the boundary around it catches what the supplier throws. */
export function Supplied({ draw }: { draw: () => ReactNode }) {
  return draw();
}
