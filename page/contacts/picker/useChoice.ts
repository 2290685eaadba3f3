import { useState } from 'react';

interface ChoiceOptions<Item> {
  /** Gets the whole choice after each change. */
  onSelect?(chosen: Item[]): void;
  singleSelect?: boolean;
}

/** What is ticked in a list, the newest first. It stays ticked while a search hides it. */
export function useChoice<Item>(idOf: (item: Item) => string, { onSelect, singleSelect }: ChoiceOptions<Item>) {
  const [chosen, setChosen] = useState<Item[]>([]);
  const isChosen = (item: Item) => chosen.some((each) => idOf(each) === idOf(item));

  function toggle(item: Item) {
    const others = singleSelect ? [] : chosen.filter((each) => idOf(each) !== idOf(item));
    const next = isChosen(item) ? others : [item, ...others];
    setChosen(next);
    onSelect?.(next);
  }

  return { chosen, isChosen, toggle };
}
