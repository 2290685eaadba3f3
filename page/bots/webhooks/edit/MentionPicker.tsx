/*
 * Lets the user search the members and choose those whom the webhook mentions. The choice belongs
 * to the parent: `chosen` comes in, and a click on a row, a chip or Enter goes out through
 * `onToggle`. Its own state is the query and the index of the active row. That index counts within
 * the filtered rows, so typing has to set it anew, and the arrow keys move it from there.
 */
import { Check, SearchX, X } from 'lucide-react';
import { type KeyboardEvent, useId, useMemo, useRef, useState } from 'react';
import { AiBadge } from '@/framework/controls/AiBadge';
import { Chip } from '@/framework/controls/Chip';
import { classNames } from '@/framework/controls/classNames';
import { EmptyState } from '@/framework/controls/EmptyState';
import { Field } from '@/framework/controls/Field';
import { belongsToInputMethod } from '@/framework/controls/inputMethod';
import { LongList, type LongListHandle } from '@/framework/controls/LongList';
import { Search } from '@/framework/controls/Search';
import { useI18n } from '@/framework/text/I18nProvider';
import { MENTION_UIDS_MAX } from '../webhookRules';
import { filterMemberOptions, type WebhookMemberOption } from './memberOptions';

const ROW_HEIGHT = 32;

interface MentionPickerProps {
  options: ReadonlyMap<string, WebhookMemberOption>;
  /**
   * May hold a uid that `options` lacks; its chip then shows the uid as the name, so that it can
   * still be removed.
   */
  chosen: readonly string[];
  /**
   * Adds and removes alike, so the parent has to look whether the uid is already chosen. The
   * picker shows the maximum in its hint but doesn't hold anyone to it.
   */
  onToggle(uid: string): void;
}

/** The focus stays in the search box: the arrow keys go through the list, and Enter chooses. */
export function MentionPicker({ options, chosen, onToggle }: MentionPickerProps) {
  const { t, locale } = useI18n();
  const listId = useId();
  const search = useRef<HTMLInputElement>(null);
  const list = useRef<LongListHandle>(null);
  const [query, setQuery] = useState('');
  // The index of a row in `shown`, or -1 for none.
  const [active, setActive] = useState(-1);
  const all = useMemo(() => [...options.values()], [options]);
  // Kept between renders, so that moving through the rows doesn't filter all the members again.
  const shown = useMemo(() => filterMemberOptions(all, query, locale), [all, query, locale]);
  const label = t('base.channelWebhook.form.mentionUids');
  // Counts everyone, whatever the query; bots are part of `total` too.
  const count = { total: all.length, ai: all.filter(({ isBot }) => isBot).length };
  // Undefined at -1 and past the end, which can happen when the options shrink under a standing
  // query. Enter then does nothing, and `aria-activedescendant` is left out.
  const activeOption = shown[active];

  // With a query the first match becomes active, so Enter can take it at once. When only spaces
  // are left no row is active, and a stray Enter chooses nobody.
  function type(text: string) {
    setQuery(text);
    setActive(text.trim() ? 0 : -1);
    list.current?.scrollToIndex(0);
  }

  function move(event: KeyboardEvent) {
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    // Other keys pass through to the search box, and so do arrows that the input method uses for
    // its own suggestions.
    if (!step || belongsToInputMethod(event.nativeEvent)) return;
    // Otherwise the arrows would also move the caret in the text.
    event.preventDefault();
    // Kept within the rows: with five of them, ArrowDown at index 4 stays at 4, and from -1 either
    // arrow leads to 0. An empty list gives 0 as well, where there is no option to choose.
    const next = Math.max(0, Math.min(active + step, shown.length - 1));
    setActive(next);
    list.current?.scrollToIndex(next);
  }

  /** The chip goes, and would take the focus with it. */
  function remove(uid: string) {
    onToggle(uid);
    search.current?.focus();
  }

  return (
    <Field
      label={label + t('base.channelWebhook.form.optional')}
      aside={
        <span className="vz-mention-picker__count">
          {t('base.channelWebhook.form.mentionUidsCount', { values: count })}
        </span>
      }
      hint={t('base.channelWebhook.form.mentionUidsHint', { values: { max: MENTION_UIDS_MAX } })}
    >
      <Search
        ref={search}
        role="combobox"
        aria-expanded
        aria-controls={listId}
        aria-activedescendant={activeOption && `${listId}-${active}`}
        placeholder={t('base.channelWebhook.form.mentionUidsPlaceholder')}
        value={query}
        onChange={type}
        onKeyDown={move}
        onEnterPress={() => activeOption && onToggle(activeOption.uid)}
      />
      <div className="vz-mention-picker__box">
        {chosen.length > 0 && (
          <div className="vz-mention-picker__chosen">
            {chosen.map((uid) => (
              <Chip key={uid} pressed onClick={() => remove(uid)}>
                <Name option={options.get(uid) ?? { uid, name: uid, isBot: false }} />
                <X size={12} />
              </Chip>
            ))}
          </div>
        )}
        {query && shown.length === 0 && (
          <EmptyState icon={<SearchX />} title={t('base.groupManagement.noMemberMatches')} />
        )}
        <LongList
          ref={list}
          className="vz-mention-picker__list"
          tabIndex={-1}
          items={shown}
          rowHeight={ROW_HEIGHT}
          keyOf={({ uid }) => uid}
          listProps={{ id: listId, role: 'listbox', 'aria-label': label, 'aria-multiselectable': true }}
        >
          {(option, index) => (
            <button
              id={`${listId}-${index}`}
              type="button"
              role="option"
              tabIndex={-1}
              aria-selected={chosen.includes(option.uid)}
              className={classNames(
                'vz-mention-picker__option',
                index === active && 'vz-mention-picker__option--active',
              )}
              onClick={() => onToggle(option.uid)}
            >
              <Check size={16} />
              <Name option={option} />
            </button>
          )}
        </LongList>
      </div>
    </Field>
  );
}

function Name({ option }: { option: WebhookMemberOption }) {
  return (
    <>
      <span className="vz-mention-picker__name">{option.name}</span>
      {option.isBot && <AiBadge size="small" />}
    </>
  );
}
