import { leavesPage } from '@/framework/format/security';
import { ALIGNED_CLASS } from '../markdown/reading/alignedBlanks';

/** Words from within one of these are copied without it. A row needs its table, and an item its list. */
const PLACES = 'blockquote, div, h1, h2, h3, h4, h5, h6, li, p, section, td, th';
const KEPT = /^(?:style|colspan|rowspan|start|value|reversed|type|checked|data-zuno-autolink)$/;

/** A part of a text for programs that keep links, tables and emphasis: what a reader sees of it, but no pictures. */
export function htmlOfPart(selected: Range): string {
  const part = document.createElement('div');
  part.append(selected.cloneContents());
  const common = selected.commonAncestorContainer;
  let outer = common instanceof Element ? common : common.parentElement;
  for (; outer && !outer.matches(PLACES); outer = outer.parentElement) {
    const around = outer.cloneNode() as Element;
    around.append(...part.childNodes);
    part.append(around);
  }
  for (const unseen of part.querySelectorAll('img, .sr-only, .vz-code__head')) unseen.remove();
  for (const button of part.querySelectorAll('button')) button.replaceWith(button.textContent);
  // Blanks that only the style sheet keeps.
  for (const aligned of part.querySelectorAll(`.${ALIGNED_CLASS}`))
    aligned.setAttribute('style', 'white-space: pre-wrap');
  for (const element of part.querySelectorAll('*')) {
    for (const { name, value } of [...element.attributes]) {
      if (!KEPT.test(name) && !(name === 'href' && leavesPage(value))) element.removeAttribute(name);
    }
  }
  return part.innerHTML;
}
