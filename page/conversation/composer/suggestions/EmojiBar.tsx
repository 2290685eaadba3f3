/*
 * Draws the offered emoji as a horizontal listbox floating at the caret, and nothing while there
 * is no offer. The passed list holds the offer and active index; options only report pointer moves
 * and clicks to it.
 */
import { useI18n } from '@/framework/text/I18nProvider';
import type { EmojiSuggestItem } from './emojiSuggestion';
import { SuggestionOption, SuggestionPopover, useActiveOptionInView } from './SuggestionPopover';
import type { SuggestionList } from './suggestionList';

export function EmojiBar({ list }: { list: SuggestionList<EmojiSuggestItem> }) {
  const { t } = useI18n();
  // Must stay above the early return, because hooks have to run on every render.
  useActiveOptionInView(list);
  if (!list.offer) return null;
  return (
    <SuggestionPopover anchor={list.offer.anchor} className="vz-suggestions--emoji">
      <div id={list.id} role="listbox" aria-orientation="horizontal" aria-label={t('base.messageInput.emojiList')}>
        {list.offer.items.map(({ key, label, image }, index) => (
          <SuggestionOption key={key} list={list} index={index}>
            <img src={image} alt="" width={24} height={24} draggable={false} />
            {label}
          </SuggestionOption>
        ))}
      </div>
    </SuggestionPopover>
  );
}
