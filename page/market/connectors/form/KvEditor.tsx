/*
 * Edits rows of names and values, the kind that the draft keeps for environment variables and
 * headers. The rows belong to the caller: every change, addition or removal goes through
 * `useRows`, which is given `onChange` to report the new list.
 */
import { Minus, Plus } from 'lucide-react';
import { IconButton } from '@/framework/controls/IconButton';
import { Switch } from '@/framework/controls/Switch';
import { VZButton } from '@/framework/controls/VZButton';
import { VZInput } from '@/framework/controls/VZInput';
import { MAXLEN } from './connectorDraft';
import { BLANK_ENTRY, type KvEntry, renameEntry } from './kvEntries';
import { useRows } from './useRows';

interface KvEditorProps {
  rows: readonly KvEntry[];
  texts: Record<'key' | 'value' | 'add' | 'userSupplied' | 'remove', string>;
  onChange(rows: KvEntry[]): void;
}

/** Names and values, each of which the users can be left to fill in. */
export function KvEditor({ rows, texts, onChange }: KvEditorProps) {
  // `keys` runs parallel to `rows` by place. A row can't use its name as its React key, because
  // the name changes while one types and two rows may share it.
  const { keys, area, ...list } = useRows(rows, onChange);
  return (
    <div ref={area} tabIndex={-1} className="vz-kv-editor">
      {rows.map((row, place) => {
        // Replaces the whole entry at its place. The value and the switch spread the row to keep
        // its other fields, while a new name goes through `renameEntry`.
        const change = (next: KvEntry) => list.change(place, next);
        return (
          <div key={keys[place]} className="vz-kv-editor__row">
            <VZInput
              value={row.key}
              placeholder={texts.key}
              maxLength={MAXLEN.headerKey}
              onChange={(key) => change(renameEntry(row, key))}
            />
            <VZInput
              value={row.value}
              placeholder={texts.value}
              maxLength={MAXLEN.headerValue}
              onChange={(value) => change({ ...row, value })}
            />
            <Switch checked={row.userSupplied} onChange={(userSupplied) => change({ ...row, userSupplied })}>
              {texts.userSupplied}
            </Switch>
            <IconButton size="sm" icon={<Minus />} label={texts.remove} onClick={() => list.remove(place)} />
          </div>
        );
      })}
      <VZButton size="sm" icon={<Plus />} onClick={() => list.add(BLANK_ENTRY)}>
        {texts.add}
      </VZButton>
    </div>
  );
}
