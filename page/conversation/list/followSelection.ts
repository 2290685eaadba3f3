import { flushSync } from 'react-dom';
import type { Row } from './RowTable';
import type { Viewport } from './Viewport';
import type { VirtualGeometry } from './VirtualGeometry';

/**
 * Lets the user select and copy over rows that aren't drawn. Those in which the selection begins and ends always are:
 * the geometry keeps them.
 */
export function followSelection({ scroller, content }: Viewport, geometry: VirtualGeometry): () => void {
  const listening = new AbortController();
  const listen = <Type extends keyof DocumentEventMap>(type: Type, listener: (event: DocumentEventMap[Type]) => void) =>
    document.addEventListener(type, listener, { capture: true, signal: listening.signal });

  // A browser copies only what is in the document.
  listen('copy', () => {
    const selected = selectedRows(content, geometry);
    if (selected.length === 0) return;
    flushSync(() => geometry.drawAlso(selected));
    setTimeout(() => geometry.drawAlso([]));
  });

  /** Where the selection ended when the pointer was pressed in the list. */
  let pressed: { node?: Node | null; offset?: number } | undefined;
  const hasSelected = () => {
    const selection = getSelection();
    return pressed && (selection?.focusNode !== pressed.node || selection?.focusOffset !== pressed.offset);
  };
  listen('mousedown', ({ target, button }) => {
    if (button === 0 && content.contains(target as Node)) geometry.hold();
    const selection = getSelection();
    const isInside = scroller.contains(target as Node);
    pressed = isInside ? { node: selection?.focusNode, offset: selection?.focusOffset } : undefined;
  });
  listen('mouseup', ({ target, clientY }) => {
    const { top, bottom } = scroller.getBoundingClientRect();
    // Behind a menu that has opened, what was selected before stays as it is.
    if (hasSelected() && !scroller.contains(target as Node))
      endInView(content, geometry, Math.min(clientY - top, 0) || Math.max(clientY - bottom, 0));
    pressed = undefined;
  });
  // On macOS a right click selects the word below it, and "Copy" would take that for the user's choice.
  listen('contextmenu', () => hasSelected() && getSelection()?.removeAllRanges());
  // Selected text that is dragged away is never released.
  listen('dragstart', () => {
    pressed = undefined;
    geometry.letGo();
  });
  // A release over a menu of the system or another tab is never told, but the next move is.
  for (const type of ['mouseup', 'mousemove'] as const) {
    listen(type, ({ buttons }) => {
      if (!(buttons & 1)) geometry.letGo();
    });
  }

  return () => listening.abort();
}

/** From the first to the last, whether or not they are drawn. */
function selectedRows(content: Element, geometry: VirtualGeometry): readonly Row[] {
  const selection = getSelection();
  if (!selection || selection.isCollapsed) return [];
  const range = selection.getRangeAt(0);
  if (!range.intersectsNode(content)) return [];
  const { rows } = geometry;
  const holds = (place: number) => range.comparePoint(content, place) === 0;
  const isSelected = (row: Row) => {
    const element = geometry.elementOf(row);
    return element !== undefined && range.intersectsNode(element);
  };
  const first = holds(0) ? 0 : rows.findIndex(isSelected);
  const last = holds(content.children.length) ? rows.length : rows.findLastIndex(isSelected) + 1;
  return rows.slice(first, last);
}

/**
 * A selection that was dragged beyond the list would take what is loaded there, not only what has passed by. Beyond
 * the window, a browser may even turn it round. `beyond` is below 0 above the list, above 0 below it, else 0.
 */
function endInView(content: Element, geometry: VirtualGeometry, beyond: number): void {
  const selection = getSelection();
  if (!selection?.focusNode || selection.isCollapsed || !content.contains(selection.anchorNode)) return;
  const rows = geometry.visibleRows();
  const [first, last] = [rows[0], rows.at(-1)].map((row) => row && geometry.elementOf(row));
  if (!first || !last) return;
  const view = new Range();
  view.setStart(first, 0);
  view.setEnd(last, last.childNodes.length);
  const side = beyond || view.comparePoint(selection.focusNode, selection.focusOffset);
  if (side < 0) selection.extend(first, 0);
  else if (side > 0) selection.extend(last, last.childNodes.length);
}
