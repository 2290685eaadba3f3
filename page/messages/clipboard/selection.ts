/** The text that is selected inside an element, with its emoji; undefined when the selection lies elsewhere or is empty. */
export function selectedTextWithin(element: Element): string | undefined {
  const selection = getSelection();
  const range = selection?.rangeCount ? selection.getRangeAt(0).cloneRange() : undefined;
  if (!selection || !range || range.collapsed || !element.contains(range.commonAncestorContainer)) return undefined;

  // The range moves with what is put in before its ends; the browser's selection doesn't.
  const select = () =>
    selection.setBaseAndExtent(range.startContainer, range.startOffset, range.endContainer, range.endOffset);

  // The browser knows best where lines end, but leaves pictures out. So each emoji gets its text for a moment.
  const standIns = [...element.querySelectorAll<HTMLImageElement>('img.vz-emoji')]
    .filter((emoji) => range.intersectsNode(emoji))
    .map((emoji) => {
      const standIn = document.createTextNode(emoji.alt);
      emoji.before(standIn);
      return standIn;
    });
  select();
  const text = selection.toString();
  for (const standIn of standIns) standIn.remove();
  select();
  return text || undefined;
}
