import { useState } from 'react';
import { flushSync } from 'react-dom';
import { useFocusRescue } from '@/framework/controls/useFocusRescue';

let lastKey = 0;

/**
 * Changes a list whose rows have no names of their own. `keys` lets a removed row take its own fields along. `area` is
 * for the element around the rows, which are its `div`s: a new row gets the focus, and a removed one leaves it there.
 */
export function useRows<Row>(rows: readonly Row[], onChange: (rows: Row[]) => void) {
  const [known, setKnown] = useState<readonly number[]>([]);
  // A list that was replaced as a whole keeps the keys of its first rows.
  const keys = known.length === rows.length ? known : Array.from(rows, (_, place) => known[place] ?? ++lastKey);
  if (keys !== known) setKnown(keys);
  const area = useFocusRescue();

  return {
    keys,
    area,
    add(row: Row) {
      flushSync(() => onChange([...rows, row]));
      area.current?.querySelector<HTMLElement>(':scope > div:last-of-type input')?.focus();
    },
    remove(place: number) {
      setKnown(keys.toSpliced(place, 1));
      onChange(rows.toSpliced(place, 1));
    },
    change: (place: number, row: Row) => onChange(rows.with(place, row)),
  };
}
