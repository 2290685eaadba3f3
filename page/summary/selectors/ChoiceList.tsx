/*
 * Draws a long list whose rows are checkboxes, leaving to the caller what an item is and whether
 * it is chosen. It keeps no choice of its own: a tick calls `onToggle`, and the new state comes
 * back through `isChosen` and `isFull`.
 */
import type { ReactNode, Ref } from 'react';
import { Checkbox } from '@/framework/controls/Checkbox';
import { LongList, type LongListHandle } from '@/framework/controls/LongList';
import { useRowFocus } from '@/framework/controls/useRowFocus';
import './choiceList.css';

interface ChoiceListProps<Item> {
  ref?: Ref<LongListHandle>;
  items: readonly Item[];
  keyOf(item: Item): string;
  nameOf(item: Item): string;
  rowHeight: number;
  isChosen(item: Item): boolean;
  /** Only what is chosen can still be changed. */
  isFull: boolean;
  /** Stands under the item before it. */
  isNested?(item: Item): boolean;
  onToggle(item: Item): void;
  footer?: ReactNode;
  children(item: Item): ReactNode;
}

/** A long list to tick, for a dialog. */
export function ChoiceList<Item>(props: ChoiceListProps<Item>) {
  // What stays in `list`, such as `ref`, `keyOf`, `rowHeight` and `footer`, goes to `LongList`
  // untouched.
  const { items, nameOf, isChosen, isFull, isNested, onToggle, children, ...list } = props;
  // The two parts belong together: the handlers sit on the list, while `tabIndexOf` gives each row
  // its place in the tab order.
  const { handlers, tabIndexOf } = useRowFocus(items.length);
  return (
    <LongList className="vz-choice-list" items={items} {...list} {...handlers}>
      {(item, index) => {
        const checked = isChosen(item);
        return (
          <Checkbox
            className={isNested?.(item) ? 'vz-choice-list__nested' : undefined}
            checked={checked}
            disabled={isFull && !checked}
            ariaLabel={nameOf(item)}
            tabIndex={tabIndexOf(index)}
            onCheck={() => onToggle(item)}
          >
            {children(item)}
          </Checkbox>
        );
      }}
    </LongList>
  );
}
