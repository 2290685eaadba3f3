// A browser draws the bullets and numbers of a list, but writes them into no text that is copied from it.

const LETTERS = 26;
/**
 * Runs from large to small with the subtractive pairs in between, so the first value that fits is
 * the right one to write next.
 */
const ROMAN: [value: number, sign: string][] = [
  [1000, 'm'],
  [900, 'cm'],
  [500, 'd'],
  [400, 'cd'],
  [100, 'c'],
  [90, 'xc'],
  [50, 'l'],
  [40, 'xl'],
  [10, 'x'],
  [9, 'ix'],
  [5, 'v'],
  [4, 'iv'],
  [1, 'i'],
];
/**
 * Larger numbers stay in digits, as do zero and negative ones.
 */
const LARGEST_ROMAN = 3999;

/** As the `type` of a list and as its style name them. */
const COUNTED_IN = { letters: /^a$|alpha|latin/i, roman: /^i$|roman/i, capitals: /^[AI]$|upper/ };
const TICK_BOX = ':scope > input[type="checkbox"], :scope > p:first-child > input[type="checkbox"]';

export const isList = (node: Node): node is Element =>
  node instanceof Element && /^(?:ol|ul|menu)$/.test(node.localName);

/** What stands before each item of a list, with the blank behind it. */
export function marksOf(list: Element): Map<Element, string> {
  // Direct children only: items of a nested list have their own count.
  const items = [...list.children].filter(({ localName }) => localName === 'li');
  const isReversed = list.hasAttribute('reversed');
  // Without a start, a reversed list of three items counts 3, 2, 1.
  let number = numberIn(list, 'start') ?? (isReversed ? items.length : 1);
  const marks = new Map<Element, string>();
  for (const item of items) {
    // An item's own value also moves the count for those after it: 1, then `value="5"`, then 6.
    number = numberIn(item, 'value') ?? number;
    marks.set(item, markOf(item, list, number));
    number += isReversed ? -1 : 1;
  }
  return marks;
}

function markOf(item: Element, list: Element, number: number): string {
  const box = item.querySelector(TICK_BOX);
  const tick = box ? `[${box.hasAttribute('checked') ? 'x' : ' '}] ` : '';
  // The item's own style wins over the list's, and the `type` attribute comes last.
  const type = listStyleOf(item) ?? listStyleOf(list) ?? list.getAttribute('type') ?? '';
  if (type === 'none' && !tick) return '';
  // A tick box keeps its dash even where the style hides the bullet.
  if (type === 'none' || list.localName !== 'ol') return `- ${tick}`;
  let written = String(number);
  if (COUNTED_IN.letters.test(type) && number > 0) written = inLetters(number);
  else if (COUNTED_IN.roman.test(type) && number > 0 && number <= LARGEST_ROMAN) written = inRoman(number);
  return `${COUNTED_IN.capitals.test(type) ? written.toUpperCase() : written}. ${tick}`;
}

function listStyleOf(element: Element): string | undefined {
  return /(?:^|;)\s*list-style(?:-type)?\s*:\s*([\w-]+)/.exec(element.getAttribute('style') ?? '')?.[1];
}

function numberIn(element: Element, attribute: string): number | undefined {
  const value = element.getAttribute(attribute);
  // At most nine digits are read; a longer number counts as absent.
  return value && /^\s*-?\d{1,9}(?!\d)/.test(value) ? Number.parseInt(value, 10) : undefined;
}

/**
 * There is no letter for zero, hence the shift by one: 26 gives `z`, and 28 gives `a` for the one
 * full round before it, then `b`.
 */
function inLetters(number: number): string {
  const before = Math.floor((number - 1) / LETTERS);
  return (before > 0 ? inLetters(before) : '') + String.fromCharCode(97 + ((number - 1) % LETTERS));
}

/**
 * Takes off the largest value and goes on with the rest until 0: 14 gives `x`, then `iv`.
 */
function inRoman(number: number): string {
  const [value = 0, sign = ''] = ROMAN.find(([each]) => each <= number) ?? [];
  return number > 0 ? sign + inRoman(number - value) : '';
}
