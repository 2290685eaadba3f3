const SCROLLING = /auto|scroll|overlay/;

/** The nearest ancestor that scrolls; none where only the viewport does. */
export function findScrollParent(element: Element): Element | undefined {
  for (let parent = element.parentElement; parent && parent !== document.body; parent = parent.parentElement) {
    const { overflowX, overflowY } = getComputedStyle(parent);
    if (SCROLLING.test(overflowX) || SCROLLING.test(overflowY)) return parent;
  }
  return undefined;
}
