import { asWritten } from '@/imClient/foreignJson';
import { isAcceptableInlineMath } from '../markdown/math/shapes';
import { marksOf } from './listMarks';
import { htmlOfPart } from './partHtml';

const FORMULA = '.katex';

/** A file's name is drawn in two parts, which would be copied as two lines. Answers how to part them again. */
function joinNames(): () => void {
  const { classList } = document.documentElement;
  classList.add('vz-copying');
  return () => classList.remove('vz-copying');
}

/**
 * The text that is selected inside an element, with what is only drawn there: emoji, formulas, and the marks of lists.
 * Undefined when the selection lies elsewhere or is empty. Whoever looks at it sees the formulas as typed.
 */
export function selectedTextWithin(element: Element, look?: (selected: Range) => void): string | undefined {
  const selection = getSelection();
  const range = selection?.rangeCount ? selection.getRangeAt(0).cloneRange() : undefined;
  if (!selection || !range || range.collapsed) return undefined;
  if (reachesOnlyTheNext(range, element)) range.setEnd(element, element.childNodes.length);
  if (!element.contains(range.commonAncestorContainer)) return undefined;

  // The range moves with what is put in before its ends; the browser's selection doesn't.
  const isUpwards = selection.focusNode === range.startContainer && selection.focusOffset === range.startOffset;
  const select = () => {
    const { startContainer, startOffset, endContainer, endOffset } = range;
    if (isUpwards) selection.setBaseAndExtent(endContainer, endOffset, startContainer, startOffset);
    else selection.setBaseAndExtent(startContainer, startOffset, endContainer, endOffset);
  };

  // The browser knows best where lines end. So whatever it leaves out gets its text for a moment.
  const undo = [joinNames()];
  for (const drawn of element.querySelectorAll(`img.vz-emoji, ${FORMULA}`)) {
    if (!range.intersectsNode(drawn)) continue;
    // One that is selected in part is copied whole.
    if (drawn.contains(range.startContainer)) range.setStartBefore(drawn);
    if (drawn.contains(range.endContainer)) range.setEndAfter(drawn);
    const standIn = document.createTextNode(drawn instanceof HTMLImageElement ? drawn.alt : sourceOf(drawn));
    swap(drawn, standIn);
    undo.push(() => swap(standIn, drawn));
  }
  look?.(range);
  includeFirstMark(range);
  for (const [item, mark] of marksWithin(element)) {
    if (range.comparePoint(item, 0) !== 0 || item.contains(range.commonAncestorContainer)) continue;
    const standIn = document.createTextNode(mark);
    const line = item.firstElementChild?.localName === 'p' ? item.firstElementChild : item;
    line.prepend(standIn);
    undo.push(() => standIn.remove());
  }
  select();
  // Blanks that don't break become common ones, as when the browser copies by itself.
  const text = selection.toString().replaceAll('\u00a0', ' ');
  for (const step of undo) step();
  select();
  return text || undefined;
}

/** Three clicks on the last line of a text select up to the start of the next one, but nothing of that. */
function reachesOnlyTheNext({ startContainer, endContainer }: Range, element: Element): boolean {
  if (!element.contains(startContainer) || element.contains(endContainer)) return false;
  return element.textContent.includes(String(getSelection()).trim());
}

/** The selection has a part of the element and goes beyond it. */
export function isSelectedWithOthers(element: Element): boolean {
  const selection = getSelection();
  const range = selection?.rangeCount ? selection.getRangeAt(0).cloneRange() : undefined;
  if (!range?.intersectsNode(element) || element.contains(range.commonAncestorContainer)) return false;
  // Three clicks on the message before it reach up to its text.
  if (element.contains(range.endContainer)) range.setStart(element.querySelector('.vz-markdown') ?? element, 0);
  return String(range).trim() !== '';
}

const isParted = (text: string) => asWritten(text) !== text;

/**
 * For a copy by the browser itself, which would take all that a formula is drawn of, and what parts an endless run. Of a
 * text that is shown as typed, only the style sheet parts the lines: as HTML they would be one paragraph elsewhere.
 */
function copyAsTyped(event: ClipboardEvent): void {
  const selection = getSelection();
  // A field has a selection of its own, beside which some browsers keep that of the page.
  const isField = event.target instanceof Element && event.target.matches('input, textarea');
  if (event.defaultPrevented || isField || !selection?.rangeCount) return;
  const range = selection.getRangeAt(0);
  const message = elementOf(range.startContainer)?.closest('.vz-markdown');
  const isOfOne = message && (message.contains(range.endContainer) || reachesOnlyTheNext(range, message));
  const area = isOfOne ? message : elementOf(range.commonAncestorContainer);
  const holdsFormula = [...(area?.querySelectorAll(FORMULA) ?? [])].some((formula) => range.intersectsNode(formula));
  const seen = String(selection);
  const hasTypedLines = isOfOne && message.matches('.vz-markdown--plain') && seen.includes('\n');
  if (!area || !(holdsFormula || hasTypedLines || isParted(seen))) return;
  let html = '';
  const text = selectedTextWithin(area, (selected) => {
    if (isOfOne && !hasTypedLines) html = htmlOfPart(selected);
  });
  if (!text) return;
  event.clipboardData?.setData('text/plain', asWritten(text));
  if (html) event.clipboardData?.setData('text/html', asWritten(html));
  event.preventDefault();
}

/** For the composer, which fills the clipboard by itself. */
function passAsWritten({ defaultPrevented, clipboardData }: ClipboardEvent): void {
  if (!defaultPrevented || !clipboardData) return;
  for (const type of ['text/plain', 'text/html']) {
    const filled = clipboardData.getData(type);
    if (isParted(filled)) clipboardData.setData(type, asWritten(filled));
  }
}

// Before the next frame is drawn they are parted again, so nobody sees it.
document.addEventListener('copy', () => requestAnimationFrame(joinNames()), { capture: true });
document.addEventListener('copy', copyAsTyped);
for (const type of ['copy', 'cut'] as const) document.addEventListener(type, passAsWritten);

const elementOf = (node: Node) => (node instanceof Element ? node : node.parentElement);

/** In this order, so that a range which ends behind the one ends behind the other. */
function swap(node: ChildNode, successor: ChildNode): void {
  node.before(successor);
  node.remove();
}

/** As it is typed in a chat, where not everything between dollars is a formula. */
function sourceOf(formula: Element): string {
  const tex = formula.querySelector('annotation')?.textContent ?? '';
  if (formula.closest('.katex-display')) return `$$${tex}$$`;
  return isAcceptableInlineMath(tex, false) ? `$${tex}$` : `\\(${tex}\\)`;
}

/** A selection of several items begins in the text of the first, behind its mark. */
function includeFirstMark(range: Range): void {
  const { startContainer, startOffset, endContainer } = range;
  const item = elementOf(startContainer)?.closest('li');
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
