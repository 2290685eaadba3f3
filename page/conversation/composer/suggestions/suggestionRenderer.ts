import type { SuggestionOptions, SuggestionProps } from '@tiptap/suggestion';
import type { SuggestionList } from './suggestionList';

interface Source<Item, Choice> {
  itemsFor(query: string): readonly Item[];
  choose(item: Item): Choice;
  /** The keys that move through the list, with their direction. */
  steps: Record<string, 1 | -1>;
  onOpened?(): void;
}

/**
 * Joins a list to one of the editor's suggestion plug-ins. The plug-in would deliver the items a moment late, when a
 * quick Enter has already sent the half-typed name, so they are looked up here, at once.
 */
export function renderInto<Item, Choice>(
  list: SuggestionList<Item>,
  { itemsFor, choose, steps, onOpened }: Source<Item, Choice>,
): SuggestionOptions<unknown, Choice>['render'] {
  function show(suggestion: SuggestionProps<unknown, Choice>, activeIndex?: number): void {
    const { query, clientRect, command } = suggestion;
    const items = itemsFor(query);
    const anchor = () => clientRect?.() ?? null;
    if (items.length === 0) list.close();
    else list.open({ items, anchor, choose: (item) => command(choose(item)) }, activeIndex);
    // What comes late stands behind what is there, so the active item keeps its place. A pointer would lose its item.
    list.lookAgain = () => {
      if (!list.offer || list.isLedByKeys) show(suggestion, list.offer && list.activeIndex);
    };
  }

  return () => ({
    onBeforeStart(suggestion) {
      show(suggestion);
      // A mention that is being typed begins with its sign alone. One with more has come back, as with a draft.
      if (suggestion.query) list.lookAgain = undefined;
      if (list.offer) onOpened?.();
    },
    onBeforeUpdate: show,
    onExit() {
      list.lookAgain = undefined;
      list.close();
    },
    onKeyDown({ event }) {
      const step = steps[event.key];
      if (!list.offer) return false;
      if (event.key === 'Escape') event.stopPropagation();
      else if (event.key === 'Enter' && !event.shiftKey) list.choose();
      else if (step) list.move(step);
      else return false;
      return true;
    },
  });
}
