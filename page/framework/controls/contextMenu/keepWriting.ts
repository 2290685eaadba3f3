const FIELD = 'input, textarea, [contenteditable=true]';

/**
 * A menu gives the focus back to whatever had it. A right click would first take it out of the field in which the user
 * is writing, and what they type or paste after "Copy" would go nowhere.
 */
export function keepWritingBesideMenus(): void {
  window.addEventListener('mousedown', (event) => {
    const isElsewhere = event.target instanceof Element && !event.target.closest(FIELD);
    if (event.button === 2 && isElsewhere && document.activeElement?.matches(FIELD)) event.preventDefault();
  });
}
