import { floatingHost } from './dialogStack';
import './afterimage.css';

/**
 * The `ref` of a portal's outermost element. When React has removed the element, it is put back, lifeless, for as
 * long as it takes to fade. So an owner simply stops drawing its dialog or menu, and nothing waits for the exit.
 */
export function leaveAfterimage(element: HTMLElement | null): () => void {
  return () => {
    if (!element?.getAnimations) return;
    const restoreScrolling = noteScrolling(element);
    queueMicrotask(() => {
      // React also lets go of an element that stays: in its development build, and while a view is suspended.
      if (element.parentNode) return;
      // A frame would load its document again.
      for (const frame of element.querySelectorAll('iframe, embed, object')) frame.remove();
      element.inert = true;
      element.ariaHidden = 'true';
      element.classList.add('vz-afterimage');
      floatingHost().append(element);
      restoreScrolling();
      void Promise.allSettled(element.getAnimations().map(({ finished }) => finished)).then(() => element.remove());
    });
  };
}

/** An element forgets how far it was scrolled when it leaves the document. */
function noteScrolling(root: Element): () => void {
  const positions = [...root.querySelectorAll('*')]
    .map((area) => ({ area, top: area.scrollTop, left: area.scrollLeft }))
    .filter(({ top, left }) => top || left);
  return () => {
    for (const { area, top, left } of positions) area.scrollTo({ top, left, behavior: 'instant' });
  };
}
