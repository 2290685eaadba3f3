import { textOf } from '@/imClient/contents';
import type { JsonObject } from '@/imClient/frames';

export const BOT_CARD_MASTER_KEY = 'bot.card_enabled';

/** In the order of their rows. */
const CARD_KINDS = ['reasoning', 'display', 'interaction'] as const;

type CardKind = (typeof CARD_KINDS)[number];

/** The service's setting items by their key. */
export type SettingItems = ReadonlyMap<string, JsonObject>;

export interface CardSettingRow {
  key: string;
  kind: CardKind;
  checked: boolean;
  /** The bot has a value of its own, which may be removed. */
  resettable: boolean;
  source: string;
  pending: boolean;
  disabled: boolean;
  needsDisplay: boolean;
}

const keyOf = (kind: CardKind) => `bot.${kind}_enabled`;

export function indexSettingItems(list: JsonObject[]): Map<string, JsonObject> {
  return new Map(list.flatMap((item) => (typeof item.key === 'string' && item.key ? [[item.key, item]] : [])));
}

/** The items as they read once the bot has these values as its own. */
export function applyOverrides(items: SettingItems, values: Iterable<[key: string, value: boolean]>): SettingItems {
  const changed = new Map(items);
  for (const [key, value] of values) {
    changed.set(key, { ...items.get(key), key, value, effective_value: value, source: 'bot' });
  }
  return changed;
}

export function hasUsableMasterKey(items: SettingItems): boolean {
  return typeof items.get(BOT_CARD_MASTER_KEY)?.effective_value === 'boolean';
}

/** `pending` keys have a change on its way and stay usable; `busy` ones are being reset. */
export function buildRows(items: SettingItems, pending: ReadonlySet<string>, busy: ReadonlySet<string>) {
  const masterEnabled = items.get(BOT_CARD_MASTER_KEY)?.effective_value !== false;
  const switchOf = (kind: CardKind) => {
    const item = items.get(keyOf(kind));
    return (item?.type ?? 'bool') === 'bool' && typeof item?.effective_value === 'boolean' ? item : undefined;
  };

  const rows = CARD_KINDS.flatMap((kind): CardSettingRow[] => {
    const [key, item] = [keyOf(kind), switchOf(kind)];
    if (!item) return [];
    const editable = item.editable !== false;
    const row = {
      key,
      kind,
      checked: masterEnabled && item.effective_value === true,
      resettable: editable && item.value != null,
      source: textOf(item.source),
      pending: pending.has(key) || busy.has(key),
      disabled: !editable || !masterEnabled || busy.has(key),
      needsDisplay: kind === 'interaction' && switchOf('display')?.effective_value === false,
    };
    return [row];
  });
  return { masterEnabled, rows };
}
