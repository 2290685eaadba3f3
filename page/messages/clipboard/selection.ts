/** The text that is selected inside an element, with its emoji; undefined when the selection lies elsewhere or is empty. */
export function selectedTextWithin(element: Element): string | undefined {
  const selection = getSelection();
  const range = selection?.rangeCount ? selection.getRangeAt(0) : undefined;
  if (!selection || !range || range.collapsed || !element.contains(range.commonAncestorContainer)) return undefined;

  // The browser knows best where lines end, but leaves pictures out. So each emoji gets its text for a moment.
  const standIns = [...element.querySelectorAll<HTMLImageElement>('img.vz-emoji')]
    .filter((emoji) => range.intersectsNode(emoji))
    .map((emoji) => {
      const standIn = document.createTextNode(emoji.alt);
      // A range that ends at the insertion stays before it; one that starts there takes it in.
      emoji.before(standIn);
      return standIn;
    });
  const text = selection.toString();
  for (const standIn of standIns) standIn.remove();
  return text.trim() ? text : undefined;
}
