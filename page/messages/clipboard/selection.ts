import { marksOf } from './listMarks';

/**
 * The text that is selected inside an element, with what is only drawn there: emoji, and the marks of lists. Undefined
 * when the selection lies elsewhere or is empty.
 */
export function selectedTextWithin(element: Element): string | undefined {
  const selection = getSelection();
  const range = selection?.rangeCount ? selection.getRangeAt(0).cloneRange() : undefined;
  if (!selection || !range || range.collapsed || !element.contains(range.commonAncestorContainer)) return undefined;

  // The range moves with what is put in before its ends; the browser's selection doesn't.
  const select = () =>
    selection.setBaseAndExtent(range.startContainer, range.startOffset, range.endContainer, range.endOffset);

  // The browser knows best where lines end. So whatever it leaves out gets its text for a moment.
  const standIns: ChildNode[] = [];
  for (const emoji of element.querySelectorAll<HTMLImageElement>('img.vz-emoji')) {
    if (!range.intersectsNode(emoji)) continue;
    const standIn = document.createTextNode(emoji.alt);
    emoji.before(standIn);
    standIns.push(standIn);
  }
  includeFirstMark(range);
  for (const [item, mark] of marksWithin(element)) {
    if (range.comparePoint(item, 0) !== 0 || item.contains(range.commonAncestorContainer)) continue;
    const standIn = document.createTextNode(mark);
    const line = item.firstElementChild?.localName === 'p' ? item.firstElementChild : item;
    line.prepend(standIn);
    standIns.push(standIn);
  }
  select();
  const text = selection.toString().replace(/^\u00a0+/gm, (indent) => ' '.repeat(indent.length));
  for (const standIn of standIns) standIn.remove();
  select();
  return text || undefined;
}

/** A selection of several items begins in the text of the first, behind its mark. */
function includeFirstMark(range: Range): void {
  const { startContainer, startOffset, endContainer } = range;
  const start = startContainer instanceof Element ? startContainer : startContainer.parentElement;
  const item = start?.closest('li');
  if (!item || item.contains(endContainer)) return;
  const before = document.createRange();
  before.setStart(item, 0);
  before.setEnd(startContainer, startOffset);
  if (!before.toString().trim()) range.setStart(item, 0);
}

/** Of all items, moved in below the text of the item that their list belongs to. */
function marksWithin(element: Element): Map<Element, string> {
  const marks = new Map<Element, string>();
  for (const list of element.querySelectorAll('ol, ul')) {
    const outer = list.parentElement?.closest('li');
    const indent = '\u00a0'.repeat((outer && marks.get(outer)?.length) ?? 0);
    for (const [item, mark] of marksOf(list)) marks.set(item, indent + mark);
  }
  return marks;
}
