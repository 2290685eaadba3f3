/** The text that is selected inside an element, with its emoji; undefined when the selection lies elsewhere or is empty. */
export function selectedTextWithin(element: Element): string | undefined {
  const selection = getSelection();
  const range = selection?.rangeCount ? selection.getRangeAt(0).cloneRange() : undefined;
  if (!selection || !range || range.collapsed || !element.contains(range.commonAncestorContainer)) return undefined;

  // A range follows the changes of the page, but what the selection reads out doesn't.
  const select = () =>
    selection.setBaseAndExtent(range.startContainer, range.startOffset, range.endContainer, range.endOffset);

  const { startContainer, startOffset, endContainer, endOffset } = range;
  // A range moves with what is inserted before its ends; the browser's selection doesn't.
  const widened = range.cloneRange();

  // The browser knows best where lines end, but leaves pictures out. So each emoji gets its text for a moment.
  const standIns = [...element.querySelectorAll<HTMLImageElement>('img.vz-emoji')]
    .filter((emoji) => range.intersectsNode(emoji))
    .map((emoji) => {
      const standIn = document.createTextNode(emoji.alt);
      emoji.before(standIn);
      return standIn;
    });
  select();
  selection.setBaseAndExtent(widened.startContainer, widened.startOffset, widened.endContainer, widened.endOffset);
  const text = selection.toString();
  for (const standIn of standIns) standIn.remove();
  selection.setBaseAndExtent(startContainer, startOffset, endContainer, endOffset);
  select();
  return text || undefined;
}
