const FOCUSABLE =
  'a[href], button:not(:disabled), input:not(:disabled, [aria-hidden]), select:not(:disabled), textarea:not(:disabled), [tabindex="0"]';

/**
 * Where a key takes the focus within a floating panel: Tab and the arrows go round, Home and End jump.
 * Nothing where the key is the browser's or a field's to handle.
 */
export function focusAfterKey(
  panel: HTMLElement,
  { key, shiftKey }: { key: string; shiftKey: boolean },
): HTMLElement | undefined {
  const focused = document.activeElement;
  if (!panel.contains(focused)) return undefined;

  const stops = [...panel.querySelectorAll<HTMLElement>(FOCUSABLE)];
  const index = focused instanceof HTMLElement ? stops.indexOf(focused) : -1;
  const next = stops[(index + 1) % stops.length];
  const previous = stops.at(Math.max(index, 0) - 1);

  // Between the ends Tab is left to the browser, which also steps through the parts of a date field.
  if (key === 'Tab' && shiftKey) return index <= 0 ? previous : undefined;
  if (key === 'Tab') return index === stops.length - 1 ? next : undefined;
  if (focused?.matches('input, select, textarea')) return undefined;
  return { ArrowDown: next, ArrowUp: previous, Home: stops[0], End: stops.at(-1) }[key];
}
