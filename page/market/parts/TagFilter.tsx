import { autoUpdate, flip, offset, shift, useDismiss, useFloating } from '@floating-ui/react';
import { Check, SlidersHorizontal } from 'lucide-react';
import { type ReactNode, useEffect, useRef } from 'react';
import { createPortal } from 'react-dom';
import { Badge } from '@/framework/controls/Badge';
import { classNames } from '@/framework/controls/classNames';
import { MenuItem } from '@/framework/controls/Menu';
import { Search } from '@/framework/controls/Search';
import { VZButton } from '@/framework/controls/VZButton';
import './SearchBar.css';

interface TagFilterTexts {
  /** Names the button and the list. */
  tags: string;
  search: string;
  /** In place of the list when no tag fits. */
  none: string;
  /** How many tags are selected, or that none is. */
  status: string;
  clear: string;
}

interface TagFilterProps {
  open: boolean;
  onOpenChange(open: boolean): void;
  texts: TagFilterTexts;
  /** What the user looks for among the tags. It outlives the popover. */
  query: string;
  onQueryChange(text: string): void;
  options: readonly string[];
  selected: readonly string[];
  /** How many tags may be selected; then the others can't be pressed. */
  limit?: number;
  onChange(tags: string[]): void;
  /** Takes the place of the options: a wait, or a failure with its way out. */
  state?: ReactNode;
}

/** Picks tags out of a popover, which stays open meanwhile. A press outside the search bar around it closes it. */
export function TagFilter({ open, onOpenChange, texts, selected, ...popover }: TagFilterProps) {
  const trigger = useRef<HTMLButtonElement>(null);
  return (
    <>
      <VZButton
        ref={trigger}
        size="sm"
        variant="ghost"
        className={classNames(selected.length > 0 && 'vz-tag-filter-trigger--active')}
        icon={<SlidersHorizontal />}
        aria-haspopup="dialog"
        aria-expanded={open}
        onClick={() => onOpenChange(!open)}
      >
        {texts.tags}
        <Badge muted aria-hidden className="vz-tag-filter-trigger__count" count={selected.length} />
      </VZButton>
      {open && (
        <TagPopover
          {...popover}
          trigger={trigger.current}
          texts={texts}
          selected={selected}
          onClose={() => onOpenChange(false)}
        />
      )}
    </>
  );
}

interface TagPopoverProps extends Omit<TagFilterProps, 'open' | 'onOpenChange'> {
  trigger: HTMLElement | null;
  onClose(): void;
}

function TagPopover({ trigger, texts, query, options, selected, limit = Infinity, state, ...on }: TagPopoverProps) {
  const bar = trigger?.closest('.vz-market-search');
  const panel = useRef<HTMLDivElement>(null);
  const { refs, floatingStyles, context } = useFloating({
    open: true,
    onOpenChange: on.onClose,
    elements: { reference: trigger },
    placement: 'bottom-end',
    strategy: 'fixed',
    middleware: [offset(8), flip({ padding: 8 }), shift({ padding: 8 })],
    whileElementsMounted: autoUpdate,
  });
  useDismiss(context, {
    outsidePress: ({ target }) => !(target instanceof Node && bar?.contains(target)),
  });

  useEffect(() => {
    panel.current?.querySelector('input')?.focus({ preventScroll: true });
    return () => {
      if (document.activeElement === document.body) trigger?.focus({ preventScroll: true });
    };
  }, [trigger]);

  const isFull = selected.length >= limit;
  const list = options.map((tag) => {
    const isSelected = selected.includes(tag);
    return (
      <MenuItem
        key={tag}
        role="option"
        aria-selected={isSelected}
        title={tag}
        disabled={isFull && !isSelected}
        trailing={isSelected && <Check />}
        onClick={() => on.onChange(isSelected ? selected.filter((name) => name !== tag) : [...selected, tag])}
      >
        {tag}
      </MenuItem>
    );
  });
  if (!bar) return null;
  // Beside the field, not in it, or the field would look as if it had the focus.
  return createPortal(
    <div ref={refs.setFloating} className="vz-tag-filter" style={floatingStyles} role="dialog" aria-label={texts.tags}>
      <div ref={panel}>
        <Search value={query} placeholder={texts.search} onChange={on.onQueryChange} />
      </div>
      {state ?? (
        <div className="vz-tag-filter__options" role="listbox" aria-label={texts.tags} aria-multiselectable>
          {list.length > 0 ? list : <p className="vz-tag-filter__empty">{texts.none}</p>}
        </div>
      )}
      <div className="vz-tag-filter__foot">
        <span role="status">{texts.status}</span>
        <VZButton size="sm" variant="ghost" disabled={selected.length === 0} onClick={() => on.onChange([])}>
          {texts.clear}
        </VZButton>
      </div>
    </div>,
    bar,
  );
}

/** The selected tags first, then the others, as far as they hold the text. */
export function tagOptions(selected: readonly string[], found: readonly string[], query: string): string[] {
  const wanted = query.trim().toLowerCase();
  return [...new Set([...selected, ...found])].filter((tag) => tag.toLowerCase().includes(wanted));
}
