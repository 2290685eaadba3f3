import { type ComponentProps, useEffect, useRef } from 'react';
import { classNames } from '@/framework/controls/classNames';

const FOCUSABLE_SELECTOR = 'a[href], button, textarea, input, select, [tabindex]:not([tabindex="-1"])';

interface OnboardingOverlayProps extends ComponentProps<'div'> {
  initialFocus: 'overlay' | 'firstControl';
}

/** A modal layer over the whole window that keeps Tab inside itself. Escape does nothing here. */
export function OnboardingOverlay({ initialFocus, className, ...attributes }: OnboardingOverlayProps) {
  const ref = useRef<HTMLDivElement>(null);

  useEffect(() => {
    const overlay = ref.current;
    if (!overlay) return;
    // Focusing at once would lay the whole layer out inside the task that has just drawn it.
    const timer = setTimeout(() => {
      const [first = overlay] = initialFocus === 'firstControl' ? getFocusableElements(overlay) : [];
      if (!overlay.contains(document.activeElement)) first.focus({ preventScroll: true });
    });

    // On the document, because the focus falls to the body when the button that has it is disabled.
    const onKeyDown = (event: KeyboardEvent) => trapTab(event, overlay);
    document.addEventListener('keydown', onKeyDown);
    return () => {
      clearTimeout(timer);
      document.removeEventListener('keydown', onKeyDown);
    };
  }, [initialFocus]);

  return (
    <div
      ref={ref}
      role="dialog"
      aria-modal
      tabIndex={-1}
      className={classNames('vz-onboarding', className)}
      {...attributes}
    />
  );
}

function getFocusableElements(container: HTMLElement): HTMLElement[] {
  return [...container.querySelectorAll<HTMLElement>(FOCUSABLE_SELECTOR)].filter(
    (element) => !element.closest('[aria-hidden="true"], [hidden], [disabled]'),
  );
}

function trapTab(event: KeyboardEvent, overlay: HTMLElement): void {
  const focused = document.activeElement;
  // A dialog that has opened on top keeps its own focus.
  if (event.key !== 'Tab' || focused?.closest('dialog')) return;

  const order = getFocusableElements(overlay);
  if (event.shiftKey) order.reverse();
  const hasNext = order.slice(0, -1).some((element) => element === focused);
  if (hasNext) return;
  event.preventDefault();
  (order[0] ?? overlay).focus();
}
