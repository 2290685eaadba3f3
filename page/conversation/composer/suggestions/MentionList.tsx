/*
 * Draws the people and broadcasts offered for a mention, in a LongList inside the popover at the
 * caret. The passed list holds the offer and the active index: options report pointer moves and
 * clicks to it, and a move by keys comes back here as a scroll. An offer without items still opens
 * the popover, with a skeleton in place of rows.
 */
import { Bot, Users } from 'lucide-react';
import { useLayoutEffect, useRef } from 'react';
import { AiBadge } from '@/framework/controls/AiBadge';
import { CutText } from '@/framework/controls/CutText';
import { LongList, type LongListHandle } from '@/framework/controls/LongList';
import { Skeleton } from '@/framework/controls/Skeleton';
import { VZAvatar } from '@/framework/controls/VZAvatar';
import { useI18n } from '@/framework/text/I18nProvider';
import type { MentionDropdownItem } from '@/im/message/mentionPicker';
import { isBroadcastSentinelUid } from '@/im/message/mentions';
import { CHANNEL_TYPE_PERSON } from '@/imClient/channelIds';
import { SuggestionOption, SuggestionPopover } from './SuggestionPopover';
import type { SuggestionList } from './suggestionList';

const ROW_HEIGHT = 32;

export function MentionList({ list }: { list: SuggestionList<MentionDropdownItem> }) {
  const { t } = useI18n();
  const rows = useRef<LongListHandle>(null);
  const { offer, activeIndex, isLedByKeys } = list;

  // Scrolls by index, since a row out of view may have no element to find by its id. Changes led
  // by the pointer are skipped, or rows would slide away under it. A new offer scrolls again even
  // when its active index is the same as before.
  useLayoutEffect(() => {
    if (offer && isLedByKeys) rows.current?.scrollToIndex(activeIndex);
  }, [offer, activeIndex, isLedByKeys]);

  if (!offer) return null;
  return (
    <SuggestionPopover anchor={offer.anchor} className="vz-suggestions--members">
      <LongList
        ref={rows}
        items={offer.items}
        rowHeight={ROW_HEIGHT}
        keyOf={({ uid }) => uid}
        listProps={{ id: list.id, role: 'listbox', 'aria-label': t('base.messageInput.mentionList') }}
        onPointerLeave={() => list.leave()}
        footer={offer.items.length === 0 && <Skeleton label={t('base.common.loading')} rows={3} face={24} />}
      >
        {(item, index) => (
          <SuggestionOption list={list} index={index} aria-setsize={offer.items.length} aria-posinset={index + 1}>
            <Picture {...item} />
            <CutText>{item.name}</CutText>
            {item.sourceSpaceName && <CutText className="vz-suggestions__note">{`@${item.sourceSpaceName}`}</CutText>}
            {item.isBot && <AiBadge size="small" />}
          </SuggestionOption>
        )}
      </LongList>
    </SuggestionPopover>
  );
}

function Picture({ uid, isBot }: MentionDropdownItem) {
  // A broadcast uid stands for a group, not a person, so it has no avatar to load and gets an
  // icon.
  if (!isBroadcastSentinelUid(uid))
    return <VZAvatar channel={{ channelID: uid, channelType: CHANNEL_TYPE_PERSON }} size={24} />;
  const Icon = isBot ? Bot : Users;
  return (
    <span className="vz-suggestions__everybody">
      <Icon size={16} aria-hidden />
    </span>
  );
}
