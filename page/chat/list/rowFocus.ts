import { afterDialogs } from '@/framework/controls/afterDialogs';
import { isDialogOpen } from '@/framework/controls/dialogStack';

/** The rows and headers of a list that the arrow keys stop at. */
export function arrowStopsIn(list: HTMLElement): HTMLElement[] {
  return [...list.querySelectorAll<HTMLElement>('[data-arrow-stop]')].filter((stop) => !stop.closest('[inert]'));
}

/**
 * When the row that has the focus leaves the list, the focus goes with it to its new place, else to the nearest row
 * that stays. Answers the removal.
 */
export function keepRowFocus(list: HTMLElement | null | undefined): (() => void) | undefined {
  if (!list) return undefined;
  let held: { row: HTMLElement; neighbours: HTMLElement[] } | undefined;

  const remember = ({ target }: FocusEvent) => {
    const stops = arrowStopsIn(list);
    const index = stops.indexOf(target as HTMLElement);
    const row = stops[index];
    held = row && { row, neighbours: [...stops.slice(index + 1), ...stops.slice(0, index).reverse()] };
  };
  // A row that is being removed loses the focus too, so it takes a moment to tell whether the user has left it. A
  // question about the row only borrows the focus.
  const forget = () =>
    queueMicrotask(() => {
      const hasLeft = held?.row !== document.activeElement && !isDialogOpen();
      if (held?.row.isConnected && hasLeft) held = undefined;
    });
  const observer = new MutationObserver(() => {
    if (!held || held.row.isConnected) return;
    const { row, neighbours } = held;
    held = undefined;
    afterDialogs(() => {
      if (document.activeElement !== document.body) return;
      const stops = arrowStopsIn(list);
      const moved = stops.find(({ dataset }) => dataset.objectId && dataset.objectId === row.dataset.objectId);
      (moved ?? neighbours.find((stop) => stops.includes(stop)))?.focus({ preventScroll: true });
    });
  });

  list.addEventListener('focusin', remember);
  list.addEventListener('focusout', forget);
  observer.observe(list, { childList: true, subtree: true });
  return () => {
    list.removeEventListener('focusin', remember);
    list.removeEventListener('focusout', forget);
    observer.disconnect();
  };
}
