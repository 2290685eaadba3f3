import { menuCommands } from '../common/menus';
import type { MenuCommand, MenuItem } from '../types';
import type { DocumentMenu, KeyCombination, MenuEntry } from './injected/wire';
import type { Words } from './tools/words';

export interface Shortcut {
  accelerator: string;
  action(): void;
}

const TEXT_COMMANDS = [
  { role: 'cut', needsSelection: true, needsField: true },
  { role: 'copy', needsSelection: true, needsField: false },
  { role: 'paste', needsSelection: false, needsField: true },
  { role: 'selectAll', needsSelection: false, needsField: true },
] as const;

const CONTROL_NAMES = ['ctrl', 'control', 'cmdorctrl', 'commandorcontrol'];

/** Undefined for an accelerator with a key that Linux doesn't have, such as Command. */
export function parseAccelerator(accelerator: string): KeyCombination | undefined {
  const modifiers = accelerator.toLowerCase().split('+');
  const key = modifiers.pop();
  if (!key || modifiers.some((name) => ![...CONTROL_NAMES, 'shift', 'alt'].includes(name))) return undefined;
  return {
    key: key === 'esc' ? 'escape' : key,
    ctrl: modifiers.some((name) => CONTROL_NAMES.includes(name)),
    shift: modifiers.includes('shift'),
    alt: modifiers.includes('alt'),
  };
}

/**
 * What a document needs to draw the menu and to catch its keys. It names a command by its index in `commands`. The
 * system-wide shortcuts are among the keys, so that they work in the window where the system doesn't grant them.
 */
export function buildDocumentMenu(
  bar: MenuItem[],
  shortcuts: Shortcut[],
  words: Words,
): { menu: DocumentMenu; commands: MenuCommand[] } {
  const textCommands = TEXT_COMMANDS.map((command) => ({ ...command, label: words[command.role] }));
  const commands: MenuCommand[] = [
    ...textCommands,
    ...menuCommands(bar),
    ...shortcuts.map((shortcut) => ({ label: '', ...shortcut })),
  ];
  const keysOf = ({ accelerator }: MenuCommand) => (accelerator ? parseAccelerator(accelerator) : undefined);

  function entriesOf(item: MenuItem): MenuEntry[] {
    if (item === 'separator') return [item];
    if (item.submenu) return item.submenu.flatMap(entriesOf);
    const enabled = Boolean(item.action ?? item.role);
    return [{ command: commands.indexOf(item), label: item.label, hint: describe(keysOf(item)), enabled }];
  }

  const menu = {
    groups: bar.flatMap((item) => (item === 'separator' ? [] : { label: item.label, entries: tidy(entriesOf(item)) })),
    shortcuts: commands.flatMap((item, command) => {
      const keys = keysOf(item);
      return keys ? { command, keys } : [];
    }),
    textEntries: textCommands.map((entry) => ({ ...entry, command: commands.indexOf(entry) })),
  };
  return { menu, commands };
}

/** A separator stands only between two items. */
function tidy(entries: MenuEntry[]): MenuEntry[] {
  const isItem = (entry: MenuEntry | undefined) => entry !== undefined && entry !== 'separator';
  return entries.filter((entry, at) => isItem(entry) || (isItem(entries[at - 1]) && entries.slice(at).some(isItem)));
}

function describe(keys: KeyCombination | undefined): string {
  if (!keys) return '';
  return [keys.ctrl && 'Ctrl', keys.alt && 'Alt', keys.shift && 'Shift', keys.key.toUpperCase()]
    .filter(Boolean)
    .join('+');
}
