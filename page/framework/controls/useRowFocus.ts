import { type FocusEvent, type KeyboardEvent, useState } from 'react';

const STEPS: Record<string, number> = { ArrowDown: 1, ArrowUp: -1 };

/**
 * Makes a `LongList` one stop for the Tab key, or what follows it would lie behind thousands of rows; the arrow keys
 * go from row to row. The handlers are for the list, and each row's control takes `tabIndexOf` its index.
 */
export function useRowFocus(count: number) {
  const [focusedIndex, setFocusedIndex] = useState(0);
  const tabStop = Math.min(focusedIndex, count - 1);

  function onKeyDown(event: KeyboardEvent<HTMLElement>) {
    const step = STEPS[event.key];
    // With its stop scrolled out of the document the list itself gets the focus, and a key steps into the drawn rows.
    const next = event.target === event.currentTarget ? '[data-index]' : `[data-index="${tabStop + (step ?? 0)}"]`;
    const row = step && event.currentTarget.querySelector<HTMLElement>(`${next} [tabindex]`);
    if (!row) return;
    event.preventDefault();
    row.focus();
  }

  function onFocus({ target }: FocusEvent<HTMLElement>) {
    setFocusedIndex(Number(target.closest('li')?.dataset.index ?? 0));
  }

  return { handlers: { onKeyDown, onFocus }, tabIndexOf: (index: number) => (index === tabStop ? 0 : -1) };
}
