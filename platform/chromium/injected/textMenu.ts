import type { DocumentMenu } from './wire';

/**
 * The menu of a right click on text. It stands in for the browser's own, which offers to search the web, to print and
 * to inspect the page. Returns the way to open it; where there is no text to act on, nothing opens.
 */
export function installTextMenu(run: (command: number) => void) {
  const STYLE = `
    [popover] { inset: auto; min-width: 128px; margin: 0; padding: 4px; border: 1px solid #8884; border-radius: 8px;
      font: 13px/20px system-ui, sans-serif; box-shadow: 0 4px 24px #0003; }
    button { all: unset; display: block; box-sizing: border-box; width: 100%; padding: 4px 12px; border-radius: 4px; }
    button[aria-current] { background: #8883; }`;

  let shown: { host: HTMLElement; buttons: HTMLElement[]; current: number } | undefined;

  function close(): void {
    shown?.host.remove();
    shown = undefined;
  }

  /** The focus stays in the field, where the command is to act. */
  function highlight(index: number): void {
    if (!shown) return;
    shown.current = index;
    for (const [at, button] of shown.buttons.entries()) button.ariaCurrent = at === index ? 'true' : null;
  }

  function open(event: MouseEvent, entries: DocumentMenu['textEntries']): void {
    const [target] = event.composedPath();
    if (!event.isTrusted || !(target instanceof Element)) return;
    const hasSelection = String(getSelection()) !== '';
    const isEditable = target.matches(':read-write');
    const offered = entries.filter(
      (entry) => (hasSelection || !entry.needsSelection) && (isEditable || !entry.needsField),
    );
    close();
    if (offered.length === 0) return;

    const buttons = offered.map(({ label, command }, index) => {
      const button = Object.assign(document.createElement('button'), { textContent: label, role: 'menuitem' });
      button.dataset.command = String(command);
      button.addEventListener('pointermove', () => highlight(index));
      button.addEventListener('click', choose);
      return button;
    });
    const list = Object.assign(document.createElement('div'), { popover: 'manual', role: 'menu' });
    list.append(...buttons);
    list.addEventListener('mousedown', (press) => press.preventDefault());
    const host = document.createElement('div');
    host.style.cssText = 'position: fixed';
    const shadow = host.attachShadow({ mode: 'closed' });
    const sheet = new CSSStyleSheet();
    sheet.replaceSync(STYLE);
    shadow.adoptedStyleSheets = [sheet];
    shadow.append(list);
    // Outside a modal dialog nothing can be clicked.
    (target.closest(':modal') ?? document.documentElement).append(host);
    list.showPopover();
    list.style.left = `${Math.min(event.x, innerWidth - list.offsetWidth)}px`;
    list.style.top = `${Math.min(event.y, innerHeight - list.offsetHeight)}px`;
    shown = { host, buttons, current: -1 };
  }

  function choose(event: Event): void {
    const command = shown?.buttons[shown.current]?.dataset.command;
    event.stopPropagation();
    close();
    if (command && event.isTrusted) run(Number(command));
  }

  function onKeyDown(event: KeyboardEvent): void {
    if (!shown || !event.isTrusted) return;
    const { current, buttons } = shown;
    if (event.key === 'ArrowDown') highlight((current + 1) % buttons.length);
    else if (event.key === 'ArrowUp') highlight((current > 0 ? current : buttons.length) - 1);
    else if (event.key === 'Enter') choose(event);
    else close();
    if (!/^(ArrowDown|ArrowUp|Enter|Escape)$/.test(event.key)) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  }

  function onPointerDown(event: Event): void {
    // The page would take a press on the menu for one outside its own pop-up.
    if (shown && event.composedPath().includes(shown.host)) event.stopImmediatePropagation();
    else close();
  }

  window.addEventListener('keydown', onKeyDown, true);
  window.addEventListener('pointerdown', onPointerDown, true);
  for (const type of ['blur', 'resize', 'wheel']) window.addEventListener(type, close, { passive: true });
  return open;
}
