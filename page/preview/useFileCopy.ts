import { useEffect, useEffectEvent } from 'react';
import { asWritten } from '@/imClient/foreignJson';

/** Where a selection begins or ends: behind so many letters of a drawn piece. */
export interface Edge {
  piece: HTMLElement;
  letters: number;
}

/**
 * A browser copies only what is drawn, and after Ctrl+A the whole window. So what is selected of a file is read from its
 * data. There is no edge where the selection reaches over the file's start or end. What `read` leaves undefined, the
 * browser copies.
 */
export function useFileCopy(
  findArea: () => Element | null | undefined,
  pieces: string,
  read: (start?: Edge, end?: Edge) => string | undefined,
): void {
  const copy = useEffectEvent((event: ClipboardEvent) => {
    const area = findArea();
    const selection = getSelection();
    const preview = area?.closest('.vz-preview') ?? area;
    // Ctrl+A in the chat beside it means the chat.
    if (!area || !preview?.contains(document.activeElement) || !selection?.rangeCount || selection.isCollapsed) return;
    const range = selection.getRangeAt(0);
    const edges = [...area.querySelectorAll<HTMLElement>(pieces)].filter((piece) => range.intersectsNode(piece));
    const start = edges[0] && edgeIn(edges[0], range.startContainer, range.startOffset);
    // Three clicks select up to the start of the next piece.
    const end = edges
      .slice(-2)
      .map((piece) => edgeIn(piece, range.endContainer, range.endOffset))
      .findLast(({ letters }) => letters > 0);
    if (!start || !end) return;
    const holds = (place: number) => range.comparePoint(area, place) === 0;
    const text = read(holds(0) ? undefined : start, holds(area.childNodes.length) ? undefined : end);
    if (text === undefined) return;
    event.clipboardData?.setData('text/plain', asWritten(text));
    event.preventDefault();
    event.stopPropagation();
  });

  useEffect(() => {
    const listener = (event: ClipboardEvent) => copy(event);
    window.addEventListener('copy', listener, true);
    return () => window.removeEventListener('copy', listener, true);
  }, []);
}

function edgeIn(piece: HTMLElement, container: Node, offset: number): Edge {
  const before = new Range();
  before.setStart(piece, 0);
  before.setEnd(container, offset);
  return { piece, letters: String(before).length };
}
