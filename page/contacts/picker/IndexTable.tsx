/*
 * Draws a searchable list of people under letters, for picking one or several. Typing rebuilds the
 * rows through `pickerRows` and stores them together with the text, so both change in one render.
 * With `canSelect`, `useChoice` holds the choice, and a row's checkbox and a picture in the strip
 * both go through `checkItem`, which toggles the item and hands the whole choice to `onSelect`.
 * Without it there is no strip, `chosen` stays empty and a row's button calls `onSelect` directly.
 */
import { SearchIcon } from 'lucide-react';
import { useRef, useState } from 'react';
import { Checkbox } from '@/framework/controls/Checkbox';
import { EmptyState } from '@/framework/controls/EmptyState';
import { Search } from '@/framework/controls/Search';
import { Tooltip } from '@/framework/controls/Tooltip';
import { VZAvatar } from '@/framework/controls/VZAvatar';
import { useI18n } from '@/framework/text/I18nProvider';
import { Person, personRef, RowList } from '../lists/rows';
import { type IndexTableItem, pickerRows } from './pickerIndex';
import { useChoice } from './useChoice';
import './IndexTable.css';

export interface IndexTableProps {
  /** Read at the start and with each search, so that no row moves under the pointer. */
  items: readonly IndexTableItem[];
  /** Several can be ticked. Otherwise a click reports its one item. */
  canSelect?: boolean;
  /** Uids that show as ticked and can't be changed. */
  disableSelectList?: readonly string[];
  /** Gets the whole choice after each change, the newest first. */
  onSelect?(items: IndexTableItem[]): void;
}

/** People to choose from, under their letters. It takes the rest of a column. */
export function IndexTable({ items, canSelect = false, disableSelectList = [], onSelect }: IndexTableProps) {
  const { t } = useI18n();
  // New `items` alone don't reach these rows before the next search. A parent that needs them at
  // once has to remount the table with another key, as `ContactsSelect` does when its list goes
  // from empty to filled.
  const [found, setFound] = useState(() => ({ text: '', rows: pickerRows(items) }));
  // Compared by id, because each search makes new item objects; by identity, a ticked person would
  // look unticked after the next search.
  const { chosen, isChosen, toggle } = useChoice<IndexTableItem>(({ id }) => id, { onSelect });
  const strip = useRef<HTMLFieldSetElement>(null);
  const search = useRef<HTMLInputElement>(null);

  function checkItem(item: IndexTableItem) {
    toggle(item);
    // The newest choice stands first, so a strip that was scrolled along goes back to its start to
    // show it.
    if (strip.current) strip.current.scrollLeft = 0;
  }

  return (
    <>
      {canSelect && (
        <fieldset ref={strip} className="vz-index-table__strip" aria-label={t('contacts.picker.chosen')}>
          {chosen.length === 0 && t('contacts.groupCreate.selectedCount', { values: { count: 0 } })}
          {chosen.map((item) => (
            <Tooltip key={item.id} content={item.name}>
              <button
                type="button"
                aria-label={t('base.common.remove', { values: { name: item.name } })}
                onClick={() => {
                  checkItem(item);
                  // The clicked button disappears along with its item, which would leave the
                  // keyboard focus nowhere; the search field takes it.
                  search.current?.focus();
                }}
              >
                <VZAvatar src={item.avatar} channel={personRef(item.id)} />
              </button>
            </Tooltip>
          ))}
        </fieldset>
      )}
      <Search
        ref={search}
        autoFocus
        placeholder={t('base.common.search')}
        value={found.text}
        onChange={(text) => setFound({ text, rows: pickerRows(items, text) })}
      />
      {found.rows.length === 0 && <EmptyState icon={<SearchIcon />} title={t('contacts.search.noResults')} />}
      <RowList key={found.text} items={found.rows} keyOf={({ item }) => item.id}>
        {({ item, letter, showLetter }, tabIndex) => {
          // Locking draws the tick and blocks the change but adds nothing to `chosen`, so a locked
          // person comes neither into the strip nor into what `onSelect` gets.
          const fixed = disableSelectList.includes(item.id);
          const person = <Person person={{ ...item, uid: item.id }} />;
          return (
            <div className="vz-index-table__row">
              <span className="vz-index-table__letter">{showLetter && letter}</span>
              {canSelect ? (
                <Checkbox
                  fillsRow
                  checked={fixed || isChosen(item)}
                  disabled={fixed}
                  tabIndex={tabIndex}
                  onChange={() => checkItem(item)}
                >
                  {person}
                </Checkbox>
              ) : (
                // A disabled button takes no focus, and would stop the arrow keys.
                <button
                  type="button"
                  className="vz-entry"
                  aria-disabled={fixed}
                  tabIndex={tabIndex}
                  onClick={() => !fixed && onSelect?.([item])}
                >
                  {person}
                </button>
              )}
            </div>
          );
        }}
      </RowList>
    </>
  );
}
