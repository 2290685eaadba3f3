import { Plus, Trash2 } from 'lucide-react';
import type { ReactNode } from 'react';
import { IconButton } from '@/framework/controls/IconButton';
import { VZButton } from '@/framework/controls/VZButton';
import { FormSection } from './FormSection';
import { useRows } from './useRows';

interface ListEditorProps<Item> {
  title: string;
  description: string;
  items: readonly Item[];
  /** What the add button appends. */
  blank: Item;
  addText: string;
  removeText: string;
  emptyText: string;
  /** Another way to fill the list. */
  action?: ReactNode;
  /** Closes the section. */
  hint?: string;
  onChange(items: Item[]): void;
  /** Draws the fields of one entry. */
  children(item: Item, change: (item: Item) => void): ReactNode;
}

/** A section of the form that holds a numbered list. */
export function ListEditor<Item>({
  title,
  description,
  items,
  blank,
  addText,
  removeText,
  emptyText,
  action,
  hint,
  onChange,
  children,
}: ListEditorProps<Item>) {
  const { keys, area, ...list } = useRows(items, onChange);
  const add = (
    <>
      <VZButton size="sm" icon={<Plus />} onClick={() => list.add(blank)}>
        {addText}
      </VZButton>
      {action}
    </>
  );
  return (
    <FormSection title={title} description={description} action={add}>
      <div ref={area} tabIndex={-1} className="vz-list-editor">
        {items.length === 0 && <p className="vz-form-section__empty">{emptyText}</p>}
        {items.map((item, place) => (
          // biome-ignore lint/a11y/useSemanticElements: a field set can't be laid out as a grid everywhere
          <div key={keys[place]} role="group" aria-label={`#${place + 1}`} className="vz-list-editor__entry">
            <span aria-hidden>#{place + 1}</span>
            <div>{children(item, (next) => list.change(place, next))}</div>
            <IconButton icon={<Trash2 />} label={removeText} onClick={() => list.remove(place)} />
          </div>
        ))}
      </div>
      {hint && <p className="vz-form-section__hint">{hint}</p>}
    </FormSection>
  );
}
