import { Extension } from '@tiptap/core';
import { PluginKey } from '@tiptap/pm/state';
import { Suggestion } from '@tiptap/suggestion';
import { DefaultEmojiService } from '@/im/emoji/emojiService';
import type { SuggestionList } from './suggestionList';
import { renderInto } from './suggestionRenderer';

export interface EmojiSuggestItem {
  key: string;
  label: string;
  image: string;
}

const MIN_QUERY_LENGTH = 2;

/** The Chinese word at the end of a text, unless it is part of a mention, a command or an emoji's key. */
export function trailingEmojiQuery(text: string): string {
  let start = text.length;
  while (/[\u4E00-\u9FFF]/.test(text.charAt(start - 1))) start--;
  const isReserved = /[@/[]/.test(text.charAt(start - 1));
  return isReserved || text.length - start < MIN_QUERY_LENGTH ? '' : text.slice(start);
}

/** Read anew each time, because the service's own emoji may arrive after the first word was typed. */
export function buildEmojiSuggestItems(query: string): EmojiSuggestItem[] {
  return DefaultEmojiService.shared
    .getAllEmoji()
    .filter(({ key }) => key.startsWith(`[${query}`) && key.endsWith(']'))
    .map(({ key, image }) => ({ key, label: key.slice(1, -1), image }));
}

/** Offers the custom emoji whose name begins with the word before the caret. */
export function createEmojiSuggestionExtension(list: SuggestionList<EmojiSuggestItem>) {
  return Extension.create({
    name: 'emojiSuggestion',
    // Above the editor's own keys, or Enter would break the line.
    priority: 101,
    addProseMirrorPlugins() {
      const plugin = Suggestion<unknown, string>({
        editor: this.editor,
        pluginKey: new PluginKey('emojiSuggestion'),
        findSuggestionMatch({ $position: { nodeBefore, pos } }) {
          const query = trailingEmojiQuery(nodeBefore?.text ?? '');
          if (!query || buildEmojiSuggestItems(query).length === 0) return null;
          return { range: { from: pos - query.length, to: pos }, query, text: query };
        },
        command: ({ editor: { view }, range, props: key }) =>
          view.dispatch(view.state.tr.insertText(key, range.from, range.to)),
        render: renderInto(list, {
          itemsFor: buildEmojiSuggestItems,
          choose: ({ key }) => key,
          steps: { ArrowLeft: -1, ArrowUp: -1, ArrowRight: 1, ArrowDown: 1 },
        }),
      });
      return [plugin];
    },
  });
}
