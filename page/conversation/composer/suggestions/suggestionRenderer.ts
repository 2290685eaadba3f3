import type { Editor } from '@tiptap/core';
import { Fragment } from '@tiptap/pm/model';
import type { SuggestionOptions, SuggestionProps } from '@tiptap/suggestion';
import type { SuggestionList } from './suggestionList';

interface Source<Item, Choice> {
  itemsFor(query: string): readonly Item[];
  /** Some are on their way, so an empty list stands there and keeps Enter. */
  awaitsItems?(query: string): boolean;
  choose(item: Item): Choice;
  /** The keys that move through the list, with their direction. */
  steps: Record<string, 1 | -1>;
  onOpened?(): void;
}

function behindCaret({ state }: Editor): Fragment {
  const { parent, parentOffset } = state.selection.$to;
  return parent.content.cut(parentOffset);
}

/**
 * Joins a list to one of the editor's suggestion plug-ins. The plug-in would deliver the items a moment late, when a
 * quick Enter has already sent the half-typed name, so they are looked up here, at once.
 */
export function renderInto<Item, Choice>(
  list: SuggestionList<Item>,
  { itemsFor, awaitsItems, choose, steps, onOpened }: Source<Item, Choice>,
): SuggestionOptions<unknown, Choice>['render'] {
  /** What stood behind the caret before anything was composed. */
  let behind = Fragment.empty;
  /** A mention that is being typed begins with its sign alone. One with more has come back, as with a draft. */
  let isTyped = false;

  /** Some input methods keep the caret before their letters, and a press on an item leaves these where they are. */
  function removeComposed(editor: Editor): void {
    const { from } = editor.state.selection;
    const now = behindCaret(editor);
    const length = now.size - behind.size;
    if (length > 0 && now.cut(length).eq(behind)) editor.commands.deleteRange({ from, to: from + length });
  }

  function show(suggestion: SuggestionProps<unknown, Choice>, activeIndex?: number): void {
    const { editor, query, clientRect, command } = suggestion;
    const items = itemsFor(query);
    const anchor = () => clientRect?.() ?? null;
    if (items.length === 0 && !(isTyped && awaitsItems?.(query))) list.close();
    else {
      const take = (item: Item) => {
        removeComposed(editor);
        command(choose(item));
      };
      list.open({ items, anchor, choose: take }, activeIndex);
    }
    // What comes late stands behind what is there, so the active item keeps its place. A pointer would lose its item.
    list.lookAgain = () => {
      if (!list.offer || list.isLedByKeys) show(suggestion, list.offer && list.activeIndex);
    };
  }

  return () => ({
    onBeforeStart(suggestion) {
      behind = behindCaret(suggestion.editor);
      isTyped = !suggestion.query;
      show(suggestion);
      if (!isTyped) list.lookAgain = undefined;
      if (list.offer) onOpened?.();
    },
    onBeforeUpdate(suggestion) {
      if (!suggestion.editor.view.composing) behind = behindCaret(suggestion.editor);
      show(suggestion);
    },
    onExit() {
      list.lookAgain = undefined;
      list.close();
    },
    onKeyDown({ event }) {
      const step = steps[event.key];
      if (!list.offer) return false;
      if (event.key === 'Escape') event.stopPropagation();
      else if (event.key === 'Enter' && !event.shiftKey) {
        // One that is held was pressed before the items came.
        if (!event.repeat) list.choose();
      } else if (step) list.move(step);
      else return false;
      return true;
    },
  });
}
