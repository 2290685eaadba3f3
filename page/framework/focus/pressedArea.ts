import { FIELD } from './writing';

/**
 * Keys scroll what the focus lies in, and a press gives that to the next element that can have it: often only the page or
 * dialog around the area that scrolls. So the area under a press can have it, for as long as it does: Tab goes its old
 * way, and no ring appears around what was pressed.
 */
export function focusPressedArea(): void {
  window.addEventListener('mousedown', ({ target }) => {
    let area = target instanceof Element && !target.closest(FIELD) ? target : null;
    while (area && !scrolls(area)) area = area.parentElement;
    if (!(area instanceof HTMLElement) || area.hasAttribute('tabindex')) return;
    const { style } = area;
    area.tabIndex = -1;
    style.outline = 'none';
    const restore = () => {
      area.removeAttribute('tabindex');
      style.outline = '';
    };
    setTimeout(() => {
      if (document.activeElement === area) area.addEventListener('blur', restore, { once: true });
      else restore();
    });
  });
}

function scrolls(element: Element): boolean {
  return element.scrollHeight > element.clientHeight && /auto|scroll/.test(getComputedStyle(element).overflowY);
}
