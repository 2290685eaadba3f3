/*
 * Draws emoji as a grid of buttons and reports the key of the one that is clicked. The selection
 * belongs to the owner, who passes the selected keys in and changes them on a click. The column
 * count goes to Composite for the arrow keys and to the styles for the layout, so that both agree.
 */
import { Composite, CompositeItem } from '@floating-ui/react';
import type { CSSProperties, ReactNode } from 'react';
import './emoji.css';

export interface PickerEmoji {
  key: string;
  name: string;
  /** Without a picture the key itself is drawn. */
  image?: string;
}

interface EmojiGridProps {
  emojis: readonly PickerEmoji[];
  columns: number;
  selectedKeys?: readonly string[];
  onSelect(key: string): void;
  /** One more cell at the end. */
  more?: { label: string; icon: ReactNode; onClick(): void };
}

/** One stop for the Tab key; the arrows move between its cells. */
export function EmojiGrid({ emojis, columns, selectedKeys, onSelect, more }: EmojiGridProps) {
  return (
    <Composite className="vz-emoji-grid" cols={columns} style={{ '--columns': columns } as CSSProperties}>
      {emojis.map(({ key, name, image }) => (
        <Cell key={key} label={name} pressed={selectedKeys?.includes(key)} onClick={() => onSelect(key)}>
          {image ? <img src={image} alt="" loading="lazy" draggable={false} /> : key}
        </Cell>
      ))}
      {more && (
        <Cell label={more.label} onClick={more.onClick}>
          {more.icon}
        </Cell>
      )}
    </Composite>
  );
}

function Cell({ label, pressed, ...rest }: { label: string; pressed?: boolean; onClick(): void; children: ReactNode }) {
  // Without selectedKeys, pressed is undefined and React leaves aria-pressed out, so the cell is a
  // plain button and not a toggle.
  const button = <button type="button" aria-label={label} title={label} aria-pressed={pressed} />;
  return <CompositeItem render={button} className="vz-emoji-grid__cell" {...rest} />;
}
