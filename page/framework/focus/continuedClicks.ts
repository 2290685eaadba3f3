/** As long and as far apart as the presses of a double click are at most. A finger comes down less exactly. */
const WITHIN_MS = 500;
const WITHIN_PX = { mouse: 8, other: 24 };

const FIELD = 'input:not([type=checkbox], [type=radio]), select, textarea, [contenteditable]';
const CONTROL = `${FIELD}, input, button, a, label, summary, [role=button], [role=checkbox], [role=option]`;
/** Several quick clicks are several steps, of a zoom for instance. A control or its icon says so. */
const STEP = '[data-each-click], :has([data-each-click])';
/** A transparent input may lie over what stands for it. */
export const BUTTON = 'button, a, summary, [role=button]';

interface Press {
  target: Element;
  control: Element | null;
  time: number;
  x: number;
  y: number;
}

/**
 * Many people double-click everything. A click that continues another belongs to what the first one hit: a control has
 * done its deed by then, and what has come into its place was never meant. The rule holds for the whole page, so no
 * list, dialog, menu or form has to think of it. The keyboard and scripts are never held back.
 */
export function holdContinuedClicks(): void {
  /** The last press whose click counts. */
  let last: Press | undefined;
  /** The one that the present press continues. */
  let first: Press | undefined;
  let isAstray = false;
  let isSpent = false;
  let isUnseen = false;

  function listen<Type extends 'pointerdown' | 'mousedown' | 'click' | 'dblclick'>(
    type: Type,
    react: (event: WindowEventMap[Type]) => void,
  ) {
    const onEvent = (event: WindowEventMap[Type]) => event.isTrusted && event.button === 0 && react(event);
    window.addEventListener(type, onEvent, { capture: true });
  }

  function drop(event: MouseEvent) {
    event.preventDefault();
    event.stopImmediatePropagation();
  }

  listen('pointerdown', (event) => {
    const press = pressOf(event);
    first = last && isNear(last, press, event.pointerType) ? last : undefined;
    isAstray = !!first && !isSame(first, press);
    isSpent = !!first?.control && !first.control.matches(`${FIELD}, ${STEP}`);
    // A mouse shows a button before it can press it. A finger meant what lies beneath, unless it comes back.
    isUnseen = event.pointerType === 'touch' && last?.control !== press.control && isUnseenButton(press.control);
    // Not cancelled, or the browser would leave out the "mousedown" whose default sets the caret.
    if (isAstray) event.stopImmediatePropagation();
    else if (!isSpent) last = press;
  });
  // Whatever else the user does comes between the halves.
  for (const type of ['keydown', 'beforeinput', 'wheel', 'pointercancel'] as const) {
    window.addEventListener(type, () => (last = undefined), { capture: true, passive: true });
  }
  listen('mousedown', (event) => {
    if (isAstray) drop(event);
    // The second press may begin to drag the control, but leaves the focus where the deed has put it.
    else if (isSpent) event.preventDefault();
  });
  listen('click', (event) => (isAstray || isSpent || isUnseen) && event.detail > 0 && drop(event));
  // Whoever listens for a double click wants it, also where the first half has changed the control.
  listen('dblclick', (event) => isAstray && drop(event));
}

function pressOf({ target, timeStamp: time, clientX: x, clientY: y }: MouseEvent): Press {
  return { target: target as Element, control: controlOf(target), time, x, y };
}

function isNear(one: Press, other: Press, pointer: string): boolean {
  const reach = pointer === 'mouse' ? WITHIN_PX.mouse : WITHIN_PX.other;
  return other.time - one.time < WITHIN_MS && Math.hypot(other.x - one.x, other.y - one.y) < reach;
}

function isSame(first: Press, second: Press): boolean {
  if (first.control || second.control) return first.control === second.control;
  // In a text the hand may slip to the next word.
  return document.elementFromPoint(first.x, first.y) === first.target;
}

function isUnseenButton(control: Element | null): boolean {
  return !!control?.matches(BUTTON) && !control.checkVisibility({ opacityProperty: true });
}

function controlOf(target: EventTarget | null): Element | null {
  const control = target instanceof Element ? target.closest(CONTROL) : null;
  return (control instanceof HTMLLabelElement && control.control) || control;
}
