/*
 * A combobox for a multiple choice: chips for what is selected, a text field, and a list of
 * options while it is open. The owner holds the query, the options and the selection; only the
 * open state and the highlighted option live here. Typed text goes through `useTypedText` and
 * `useSearchedText` to `onQueryChange`, and the owner comes back with other options. Rows and
 * chips both report through `onToggle`. The focus stays in the input, whose focus, blur and keys
 * open and close the list.
 */
import { Check, ChevronDown, X } from 'lucide-react';
import { type KeyboardEvent, type MouseEvent, useId, useRef, useState } from 'react';
import { Chip } from '@/framework/controls/Chip';
import { classNames } from '@/framework/controls/classNames';
import { belongsToInputMethod } from '@/framework/controls/inputMethod';
import { useSearchedText } from '@/framework/controls/useSearchedText';
import { useTypedText } from '@/framework/controls/useTypedText';
import { VZAvatar } from '@/framework/controls/VZAvatar';
import { CHANNEL_TYPE_PERSON, type ChannelRef } from '@/imClient/channelIds';
import type { SearchSender } from '../service/searchRecords';
import { FilterSection } from './FilterSection';
import '@/framework/controls/choices.css';
import '@/framework/controls/Menu.css';
import '@/framework/controls/VZInput.css';
import './filters.css';

export interface SelectOption {
  id: string;
  name: string;
  avatarUrl?: string;
  /** Whose picture shows without an address of its own. */
  channel: ChannelRef;
}

interface FilterSearchSelectProps {
  title: string;
  placeholder: string;
  query: string;
  onQueryChange(query: string): void;
  options: readonly SelectOption[];
  selected: readonly SelectOption[];
  onToggle(id: string): void;
  /** Offers to remove all that are selected. */
  onClear?(): void;
  /**
   * Called each time `setOpen` runs, also when nothing changes: every typed change reports `true`
   * again.
   */
  onOpenChange?(open: boolean): void;
  /** Shown while there is no option. */
  emptyHint?: string;
  maxOptions?: number;
}

/**
 * The uid serves twice, as the id of the option and as the id of the person's channel.
 */
export function senderOption({ uid, name, avatarUrl }: SearchSender): SelectOption {
  return { id: uid, name, avatarUrl, channel: { channelID: uid, channelType: CHANNEL_TYPE_PERSON } };
}

/** A section of a filter in which any number of people or conversations is chosen, by typing a part of the name. */
export function FilterSearchSelect(props: FilterSearchSelectProps) {
  const { title, placeholder, query, selected, onQueryChange, onToggle, onClear, emptyHint, maxOptions = 30 } = props;
  // Cut before the rest uses it, so the arrow keys move among the shown rows alone.
  const options = props.options.slice(0, maxOptions);
  const listId = useId();
  const input = useRef<HTMLInputElement>(null);
  const [open, setOpenHere] = useState(false);
  const [activeId, setActiveId] = useState<string>();
  const { settle, ...searched } = useSearchedText(query, onQueryChange);
  const text = useTypedText<HTMLInputElement>(searched.value, (typed, isComposing) => {
    setOpen(true);
    searched.onChange(typed, isComposing);
  });
  // It is -1 while the list is closed, before the first step, and when the highlighted option is
  // no longer offered. Because an id is kept and not a place, the highlight stays on its option
  // when new options move it.
  const active = open ? options.findIndex(({ id }) => id === activeId) : -1;

  // Closing forgets the highlight, so that Enter in a list opened again chooses nothing by
  // surprise.
  function setOpen(next: boolean) {
    setOpenHere(next);
    if (!next) setActiveId(undefined);
    props.onOpenChange?.(next);
  }

  // Empties the query for the next name but leaves the list open, so several can be chosen in a
  // row.
  function choose(id: string) {
    onToggle(id);
    searched.onChange('', false);
  }

  function remove(event: MouseEvent, id: string) {
    // Else the click would reach the field around the chip, whose handler opens the list.
    event.stopPropagation();
    // The chip goes, so the field takes the focus, which would open the list.
    input.current?.focus();
    // `open` still has the value of this render, so this takes back the `setOpen(true)` of
    // `onFocus`. A list that was open stays open.
    setOpen(open);
    onToggle(id);
  }

  // Steps in a circle. With 3 options, down goes from -1 to 0 and from 2 to 0; up goes from -1 or
  // 0 to 2. Without options the place is NaN or -1, which finds neither an option nor an element,
  // so nothing is highlighted.
  function step(by: 1 | -1) {
    const next = by === 1 ? (active + 1) % options.length : (active <= 0 ? options.length : active) - 1;
    setActiveId(options[next]?.id);
    document.getElementById(`${listId}-${next}`)?.scrollIntoView({ block: 'nearest' });
  }

  function onKeyDown(event: KeyboardEvent) {
    const { key } = event;
    // While the list is closed, Escape and ArrowUp are left to the input and to whatever surrounds
    // it.
    const keys = open ? ['ArrowDown', 'ArrowUp', 'Enter', 'Escape'] : ['ArrowDown', 'Enter'];
    if (belongsToInputMethod(event.nativeEvent) || !keys.includes(key)) return;
    event.preventDefault();
    // An Escape that closes the list must not also reach a handler further out.
    event.stopPropagation();
    // The first ArrowDown or Enter just opens the list; it takes another key to highlight or
    // choose.
    if (!open || key === 'Escape') setOpen(!open);
    else if (key !== 'Enter') step(key === 'ArrowDown' ? 1 : -1);
    else if (options[active]) choose(options[active].id);
  }

  return (
    <FilterSection title={title} onClear={selected.length > 0 && onClear}>
      {/* biome-ignore lint/a11y: the keyboard works in the input, which keeps the focus whatever is pressed here */}
      <div
        className="vz-search-select"
        onMouseDown={(event) => event.target !== input.current && event.preventDefault()}
        onClick={() => {
          input.current?.focus();
          // Needed besides the focus: after Escape the input still has it, so `onFocus` would not
          // fire again.
          setOpen(true);
        }}
      >
        <div className={classNames('vz-input vz-search-select__field', selected.length > 0 && 'has-values')}>
          {selected.map(({ id, name, avatarUrl, channel }) => (
            <Chip key={id} onClick={(event) => remove(event, id)}>
              <VZAvatar src={avatarUrl} channel={channel} size={16} />
              <span className="vz-search-select__name">{name}</span>
              <X size={12} />
            </Chip>
          ))}
          <input
            ref={input}
            className="vz-input__control"
            role="combobox"
            aria-label={placeholder}
            aria-autocomplete="list"
            aria-expanded={open}
            aria-controls={open ? listId : undefined}
            aria-activedescendant={active >= 0 ? `${listId}-${active}` : undefined}
            autoComplete="off"
            placeholder={selected.length > 0 ? undefined : placeholder}
            {...text}
            onFocus={() => setOpen(true)}
            onBlur={() => {
              // Else "Clear" would leave what its press has cut short.
              settle();
              setOpen(false);
            }}
            onKeyDown={onKeyDown}
          />
          <ChevronDown aria-hidden />
        </div>
        {open && (
          <div
            id={listId}
            className="vz-search-select__list"
            role="listbox"
            aria-label={title}
            aria-multiselectable
            tabIndex={-1}
          >
            {options.map((option, place) => (
              <OptionRow
                key={option.id}
                elementId={`${listId}-${place}`}
                option={option}
                checked={selected.some(({ id }) => id === option.id)}
                active={place === active}
                onClick={() => choose(option.id)}
              />
            ))}
            {options.length === 0 && emptyHint && <p className="vz-menu__title">{emptyHint}</p>}
          </div>
        )}
      </div>
    </FilterSection>
  );
}

interface OptionRowProps {
  elementId: string;
  option: SelectOption;
  checked: boolean;
  /** The arrow keys stand on it. */
  active: boolean;
  onClick(): void;
}

/**
 * `checked` is the selection and `active` the keyboard's place; a row can be both. `elementId`
 * must match what the input names in `aria-activedescendant` and what `step` scrolls to.
 */
function OptionRow({ elementId, option, checked, active, onClick }: OptionRowProps) {
  return (
    // biome-ignore lint/a11y: the input has the focus and the keys, and points at its active option
    <div
      id={elementId}
      role="option"
      aria-selected={checked}
      className={classNames('vz-menu__item', checked && 'vz-checkbox--checked', active && 'is-active')}
      onClick={onClick}
    >
      <span className="vz-checkbox__box">{checked && <Check size={12} />}</span>
      <VZAvatar src={option.avatarUrl} channel={option.channel} size={20} />
      <span className="vz-search-select__name">{option.name}</span>
    </div>
  );
}
