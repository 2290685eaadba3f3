import { type RefObject, useEffect, useRef } from 'react';
import { FIELD, isWriting } from '@/framework/focus/writing';

/** What scrolls takes the keys. */
const CONTENT = 'div[tabindex="0"]';

/** Once a file has arrived, the keyboard means the file, unless the user has gone elsewhere meanwhile. */
export function useFileFocus(url: string): RefObject<HTMLDivElement | null> {
  const body = useRef<HTMLDivElement>(null);

  useEffect(() => {
    const area = body.current;
    const opener = document.activeElement;
    // Whoever goes through the preview's own list of files stays there.
    if (!area || !url || isWriting() || area.closest('.vz-preview')?.contains(opener)) return;
    const observer = new MutationObserver(() => {
      const content = area.querySelector<HTMLElement>(CONTENT);
      if (!content) return;
      observer.disconnect();
      const focused = document.activeElement;
      if (!isWriting() && (focused === opener || focused?.contains(area))) content.focus({ preventScroll: true });
    });
    observer.observe(area, { childList: true, subtree: true });
    return () => observer.disconnect();
  }, [url]);

  useEffect(() => {
    const preview = body.current?.closest<HTMLElement>('.vz-preview');
    preview?.addEventListener('keydown', selectFile);
    return () => preview?.removeEventListener('keydown', selectFile);
  }, []);

  return body;
}

/** "Select all" means the file, neither the controls around it nor the chats beside it. */
function selectFile(event: KeyboardEvent): void {
  const { target, currentTarget, ctrlKey, metaKey, key } = event;
  if (key.toLowerCase() !== 'a' || !(ctrlKey || metaKey) || !(currentTarget instanceof Element)) return;
  if (target instanceof Element && target.matches(FIELD)) return;
  event.preventDefault();
  const content = currentTarget.querySelector(CONTENT);
  if (content) getSelection()?.selectAllChildren(content);
}
