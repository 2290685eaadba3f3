import { LogIn } from 'lucide-react';
import type { MouseEvent, ReactNode } from 'react';
import { classNames } from '@/framework/controls/classNames';
import { IconButton } from '@/framework/controls/IconButton';
import { VZAvatar } from '@/framework/controls/VZAvatar';
import { BUTTON } from '@/framework/focus/continuedClicks';
import { useI18n } from '@/framework/text/I18nProvider';
import { personName } from '@/im/channels/channelName';
import { useChannelInfo } from '@/im/channels/useChannelInfo';
import { CHANNEL_TYPE_PERSON } from '@/imClient/channelIds';
import { personSending } from '@/messages/webhook/webhookSender';
import type { GetSender } from '../service/dataSources';
import { canLocateChannelSearchItem, type SearchItem, type SearchSender } from '../service/searchRecords';
import './rows.css';

/** Rows are memoised, so the functions should stay the same. */
export interface ResultRowProps {
  item: SearchItem;
  /** As typed. */
  keyword: string;
  getSender: GetSender;
  onLocate(item: SearchItem): void;
}

export const LocateIcon = LogIn;

/** Follows the sender's own record, since a hit says only what others call them. */
export function useHitSender(item: SearchItem, getSender: GetSender): SearchSender {
  const sender = item.sender ?? getSender(item.senderUid);
  const chat = { channelID: item.channelId, channelType: item.channelType };
  useChannelInfo(personSending(sender.uid), { chat });
  return { ...sender, name: personName(sender.uid, sender.name, chat) };
}

/** The month and the day, and for an earlier year that too. */
export function dayOptions(milliseconds: number): Intl.DateTimeFormatOptions {
  const isThisYear = new Date(milliseconds).getFullYear() === new Date().getFullYear();
  return { year: isThisYear ? undefined : 'numeric', month: '2-digit', day: '2-digit' };
}

/** Who has sent a hit and when, around what was found. A press anywhere leads to the message. */
export function HitRow({ item, getSender, onLocate, children }: ResultRowProps & { children: ReactNode }) {
  const { t, format } = useI18n();
  const sender = useHitSender(item, getSender);
  const sentAt = item.timestamp * 1000;
  const canLocate = canLocateChannelSearchItem(item);

  function press({ currentTarget, target }: MouseEvent) {
    // What a picture has opened over the page tells of its clicks here too.
    const isOnRow = target instanceof Element && currentTarget.contains(target) && !target.closest(BUTTON);
    // Whoever selects a text wants to copy it.
    if (isOnRow && getSelection()?.isCollapsed !== false) onLocate(item);
  }

  return (
    // biome-ignore lint/a11y: the button inside is the keyboard's way; a button around it all couldn't hold the links
    <div className={classNames('vz-search-hit', canLocate && 'vz-press-row')} onClick={canLocate ? press : undefined}>
      <VZAvatar
        size={24}
        src={sender.avatarUrl}
        channel={{ channelID: sender.uid, channelType: CHANNEL_TYPE_PERSON }}
      />
      <div className="vz-search-hit__head">
        <b className="vz-search-hit__sender">{sender.name}</b>
        <span className="vz-search-hit__time">
          {format.dateTime(sentAt, { ...dayOptions(sentAt), hour: '2-digit', minute: '2-digit', hourCycle: 'h23' })}
        </span>
        {canLocate && (
          <IconButton
            size="sm"
            className="vz-search-hit__locate"
            icon={<LocateIcon />}
            label={t('base.channelSearch.locateToChat')}
            onClick={() => onLocate(item)}
          />
        )}
      </div>
      <div className="vz-search-hit__body">{children}</div>
    </div>
  );
}
