import type { DocumentMenu, MenuEntry } from './wire';

type MenuBar = Pick<DocumentMenu, 'groups' | 'shortcuts'>;

/**
 * The browser gives a window no menu bar, so the menu is drawn over the page while it is wanted: Alt or F10 opens it,
 * the arrow keys move, Esc closes. Its shortcuts work at any time. Returns the way to set the menu.
 */
export function installMenu(run: (command: number) => void): (menu: MenuBar) => void {
  const STYLE = `
    dialog { position: fixed; inset: 0 0 auto; box-sizing: border-box; width: 100%; max-width: none; margin: 0;
      padding: 12px 16px; border: 0; outline: 0; color-scheme: light dark; background: Canvas; color: CanvasText;
      font: 13px/20px system-ui, sans-serif; box-shadow: 0 4px 24px #0003; }
    dialog::backdrop { background: #0002; }
    [role='menu'] { display: flex; flex-wrap: wrap; gap: 16px; }
    [role='group'] { min-width: 128px; }
    b { display: block; padding: 4px 8px; }
    button { all: unset; display: flex; justify-content: space-between; gap: 24px; box-sizing: border-box;
      width: 100%; padding: 4px 8px; border-radius: 4px; }
    button:focus { background: Highlight; color: HighlightText; }
    button:disabled, kbd { opacity: 0.6; font: inherit; }
    hr { margin: 4px 8px; border: 0; border-top: 1px solid #8884; }`;

  let menu: MenuBar = { groups: [], shortcuts: [] };
  let shown: { host: HTMLElement; dialog: HTMLDialogElement; columns: HTMLElement[][] } | undefined;
  /** The press of Alt, while no other key has followed. The page may have taken it for a shortcut of its own. */
  let altAlone: KeyboardEvent | undefined;
  /** Where the window was then. On some desktops Alt and the mouse move or resize it, and the page sees no click. */
  let altArea = '';

  const windowArea = () => [screenX, screenY, outerWidth, outerHeight].join();

  function element(tag: string, role: string | null, ...children: (Node | string)[]): HTMLElement {
    const made = document.createElement(tag);
    made.role = role;
    made.append(...children);
    return made;
  }

  function drawEntry(entry: MenuEntry): HTMLElement {
    if (entry === 'separator') return element('hr', null);
    const button = element('button', 'menuitem', entry.label, element('kbd', null, entry.hint));
    button.toggleAttribute('disabled', !entry.enabled);
    button.addEventListener('pointermove', () => button.focus());
    button.addEventListener('click', (event) => {
      close();
      if (event.isTrusted) run(entry.command);
    });
    return button;
  }

  function open(): void {
    if (menu.groups.length === 0) return;
    const groups = menu.groups.map(({ label, entries }) => {
      const group = element('div', 'group', element('b', 'none', label), ...entries.map(drawEntry));
      group.ariaLabel = label;
      return group;
    });
    const dialog = document.createElement('dialog');
    dialog.append(element('div', 'menu', ...groups));
    dialog.addEventListener('click', (event) => event.target === dialog && close());

    const host = element('div', null);
    const shadow = host.attachShadow({ mode: 'closed' });
    const sheet = new CSSStyleSheet();
    sheet.replaceSync(STYLE);
    shadow.adoptedStyleSheets = [sheet];
    shadow.append(dialog);
    document.documentElement.append(host);
    dialog.showModal();
    // No item is chosen yet: a stray Alt and the Enter that was meant to send a message must not quit the program.
    dialog.tabIndex = -1;
    dialog.focus();
    const columns = groups.map((group) => [...group.querySelectorAll<HTMLElement>('button:enabled')]);
    shown = { host, dialog, columns: columns.filter((column) => column.length > 0) };
  }

  /** Closing the dialog gives the focus back, so that an editing command finds its field. */
  function close(): void {
    shown?.dialog.close();
    shown?.host.remove();
    shown = undefined;
  }

  function move(columns: HTMLElement[][], key: string): void {
    const isCurrent = (button: HTMLElement) => button.matches(':focus');
    const around = <Item>(items: Item[], index: number) => items.at(index % items.length);
    const index = columns.findIndex((buttons) => buttons.some(isCurrent));
    const column = columns[index] ?? [];
    const step = key === 'ArrowRight' || key === 'ArrowDown' ? 1 : -1;
    if (index < 0) columns[0]?.[0]?.focus();
    else if (key === 'ArrowLeft' || key === 'ArrowRight') around(columns, index + step)?.[0]?.focus();
    else around(column, column.findIndex(isCurrent) + step)?.focus();
  }

  function onKeyDown(event: KeyboardEvent): void {
    if (!event.isTrusted) return;
    if (!event.repeat) {
      altAlone = event.key === 'Alt' && !event.ctrlKey && !event.shiftKey ? event : undefined;
      altArea = windowArea();
    }
    const shortcut = menu.shortcuts.find(
      ({ keys }) =>
        keys.key === event.key.toLowerCase() &&
        keys.ctrl === event.ctrlKey &&
        keys.shift === event.shiftKey &&
        keys.alt === event.altKey,
    );
    // Whoever types on didn't want the menu, and loses no letter to it.
    if (/^\S$/u.test(event.key)) close();
    if (shown) event.stopImmediatePropagation();

    if (shortcut) run(shortcut.command);
    else if (shown && (event.key === 'Escape' || event.key === 'F10')) close();
    else if (shown && event.key.startsWith('Arrow')) move(shown.columns, event.key);
    else if (event.key === 'F10' && !event.shiftKey) open();
    else return;
    event.preventDefault();
    event.stopImmediatePropagation();
  }

  function onKeyUp(event: KeyboardEvent): void {
    const isAlone = altAlone && !altAlone.defaultPrevented && altArea === windowArea();
    if (event.isTrusted && event.key === 'Alt' && isAlone) (shown ? close : open)();
    forgetAlt();
  }

  function forgetAlt(): void {
    altAlone = undefined;
  }

  window.addEventListener('keydown', onKeyDown, true);
  window.addEventListener('keyup', onKeyUp, true);
  window.addEventListener('pointerdown', forgetAlt, true);
  window.addEventListener('blur', forgetAlt);
  return (next) => {
    menu = next;
  };
}
