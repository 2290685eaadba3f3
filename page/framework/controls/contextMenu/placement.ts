export interface Size {
  width: number;
  height: number;
}

/** What a menu keeps free towards the window's edges. */
const MARGIN = 8;
const POINTER_GAP = 5;
const SUBMENU_ROOM = 168;

/** To the right of the pointer and below it, or on the other side where the window ends too soon. */
export function placeMenu({ x, y }: { x: number; y: number }, { width, height }: Size, viewport: Size) {
  const lastLeft = viewport.width - width - MARGIN;
  const lastTop = viewport.height - height - MARGIN;
  const left = Math.max(MARGIN, Math.min(x > lastLeft ? x - width : x + POINTER_GAP, lastLeft));
  const top = Math.max(MARGIN, Math.min(y > lastTop ? y - height : y, lastTop));
  return { left, top, flipSubmenu: viewport.width - left - width < SUBMENU_ROOM };
}

/** How far a submenu stands below the top of its owner: level with it, or as much higher as the window asks. */
export function submenuOffset(ownerTop: number, submenuHeight: number, viewportHeight: number): number {
  return Math.max(MARGIN - ownerTop, Math.min(0, viewportHeight - MARGIN - ownerTop - submenuHeight));
}
