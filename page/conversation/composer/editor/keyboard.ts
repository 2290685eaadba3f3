export type KeyboardDecision =
  'pass' | 'send' | 'alt-enter' | 'close-slash' | 'slash-up' | 'slash-down' | 'select-slash';

interface OpenLists {
  /** Absent while the command menu is closed. */
  slashItemCount?: number;
  /** The list of members or of emoji, which takes Enter for itself. */
  isSuggesting: boolean;
}

const SLASH_KEYS: Record<string, KeyboardDecision> = {
  Escape: 'close-slash',
  ArrowUp: 'slash-up',
  ArrowDown: 'slash-down',
};

export function decideComposerKeyboard(
  { key, shiftKey, altKey }: Pick<KeyboardEvent, 'key' | 'shiftKey' | 'altKey'>,
  { slashItemCount, isSuggesting }: OpenLists,
): KeyboardDecision {
  const isPlainEnter = key === 'Enter' && !shiftKey;
  if (slashItemCount !== undefined) {
    if (isPlainEnter) return slashItemCount > 0 ? 'select-slash' : 'send';
    return SLASH_KEYS[key] ?? 'pass';
  }
  if (key === 'Enter' && altKey) return 'alt-enter';
  return isPlainEnter && !isSuggesting ? 'send' : 'pass';
}
