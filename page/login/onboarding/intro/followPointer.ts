const nativeCursorSelector = 'input, textarea, select, [contenteditable="true"], [data-cursor-native="true"]';
const interactiveSelector = `a[href], button:enabled, [role="button"], [role="link"], summary, label,
  [tabindex]:not([tabindex="-1"]), [data-cursor-interactive="true"]`;

/** The share of the way to the pointer that the ring covers in one frame. */
const RING_PACE = 0.2;

/**
 * Tells the cursor's style sheet where the dot and the ring are and, in `data-mode`, what lies under them. It goes past
 * React because it writes on every frame. The function returned stops it.
 */
export function followPointer(area: HTMLElement, cursor: HTMLElement): () => void {
  let pointer = { x: 0, y: 0 };
  let ring: typeof pointer | undefined;
  let hovered: Element | undefined;
  let frame: number | undefined;

  function place(part: 'dot' | 'ring', { x, y }: typeof pointer): void {
    cursor.style.setProperty(`--vz-cursor-${part}`, `${x}px ${y}px`);
  }

  function trail(): void {
    const { x, y } = ring ?? pointer;
    ring = { x: x + (pointer.x - x) * RING_PACE, y: y + (pointer.y - y) * RING_PACE };
    place('ring', ring);
    const arrived = Math.hypot(pointer.x - ring.x, pointer.y - ring.y) < 0.1;
    frame = arrived ? undefined : requestAnimationFrame(trail);
  }

  function updateMode(): void {
    if (!hovered) return;
    if (hovered.closest(nativeCursorSelector) || hasSelectionInside(area)) cursor.dataset.mode = 'native';
    else cursor.dataset.mode = hovered.closest(interactiveSelector) ? 'interactive' : 'plain';
  }

  function onMove({ pointerType, clientX, clientY, target }: PointerEvent): void {
    if (pointerType && pointerType !== 'mouse') return;
    pointer = { x: clientX, y: clientY };
    place('dot', pointer);
    if (target !== hovered && target instanceof Element) {
      hovered = target;
      updateMode();
    }
    if (frame === undefined) trail();
  }

  function reset(): void {
    if (frame !== undefined) cancelAnimationFrame(frame);
    frame = ring = hovered = undefined;
    delete cursor.dataset.mode;
  }

  const listening = new AbortController();
  const { signal } = listening;
  area.addEventListener('pointermove', onMove, { signal });
  area.addEventListener('pointerleave', reset, { signal });
  window.addEventListener('blur', reset, { signal });
  document.addEventListener('selectionchange', updateMode, { signal });
  return () => {
    listening.abort();
    reset();
  };
}

function hasSelectionInside(element: Element): boolean {
  const selection = document.getSelection();
  if (!selection || selection.isCollapsed) return false;
  return element.contains(selection.anchorNode) || element.contains(selection.focusNode);
}
