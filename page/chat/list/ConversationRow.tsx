import { BellOff, MessageSquareText, Pin } from 'lucide-react';
import { memo } from 'react';
import { ZERuv } from '@/framework/app/ZERuv';
import { AiBadge } from '@/framework/controls/AiBadge';
import { Badge } from '@/framework/controls/Badge';
import { classNames } from '@/framework/controls/classNames';
import { VZAvatar } from '@/framework/controls/VZAvatar';
import { getTimeStringAutoShort2 } from '@/framework/format/time';
import { useI18n } from '@/framework/text/I18nProvider';
import { channelNameText, getImChannelDisplayName } from '@/im/channels/channelName';
import { useChannelInfo } from '@/im/channels/useChannelInfo';
import type { ConversationWrap } from '@/im/model/conversationWrap';
import { isChannelMuted, parentGroupOf } from '@/im/model/quietChannels';
import { CHANNEL_TYPE_PERSON } from '@/imClient/channelIds';
import type { Channel, Message } from '@/imClient/records';
import { isSaidBySender, messageDigest, personNamedIn } from '@/messages/digest/messageDigest';
import { isConversationPinned } from '../sidebar/pins';
import { rowTime } from './rowTime';

interface Props {
  /** The store hands out a new wrapper whenever the conversation has changed. */
  conversation: ConversationWrap;
  selected: boolean;
  tabbable: boolean;
  /** Only there to draw the time again. */
  minute: number;
  onOpen(channel: Channel): void;
}

export const ConversationRow = memo(function ConversationRow({ conversation, selected, tabbable, onOpen }: Props) {
  const { t } = useI18n();
  const { channel, unread, lastMessage, timestamp, remoteExtra } = conversation;
  const named = useChannelInfo(channel);
  const parent = parentGroupOf(channel);
  // A thread is muted with its group.
  useChannelInfo(parent);
  const muted = isChannelMuted(channel);
  const name = channelNameText(named);
  const draft = selected ? '' : remoteExtra.draft;

  return (
    <li>
      <button
        type="button"
        className={classNames('vz-conversation', unread > 0 && !muted && 'vz-conversation--unread')}
        aria-current={selected || undefined}
        tabIndex={tabbable ? 0 : -1}
        data-object-id={channel.channelID}
        onClick={() => onOpen(channel)}
      >
        <VZAvatar channel={parent ?? channel} className="vz-conversation__avatar" lazy />
        <span className="vz-conversation__line">
          {parent && <MessageSquareText aria-hidden />}
          <span className="vz-conversation__name" title={name}>
            {name}
          </span>
          {named.info?.orgData.robot === 1 && <AiBadge size="small" />}
          {timestamp > 0 && (
            <span className="vz-conversation__time" title={getTimeStringAutoShort2(timestamp * 1000, true)}>
              {rowTime(timestamp * 1000)}
            </span>
          )}
        </span>
        <span className="vz-conversation__line">
          <span className="vz-conversation__last">
            {conversation.isMentionMe && (
              <span className="vz-conversation__mention">{t('base.conversationList.mentionMarker')} </span>
            )}
            {draft && <span className="vz-conversation__draft">{t('base.conversationList.draft')} </span>}
            {draft || (lastMessage && <LastMessage message={lastMessage} />)}
          </span>
          {muted && <BellOff role="img" aria-label={t('base.conversationList.doNotDisturb')} />}
          {isConversationPinned(conversation) && <Pin role="img" aria-label={t('base.conversationList.pinned')} />}
          <Badge
            count={unread}
            muted={muted}
            role="img"
            aria-label={t('base.conversationList.unreadCount', { values: { count: unread } })}
          />
        </span>
      </button>
    </li>
  );
});

function LastMessage({ message }: { message: Message }) {
  const { t } = useI18n();
  const showsSender = message.channel.channelType !== CHANNEL_TYPE_PERSON && isSaidBySender(message);
  const { info } = useChannelInfo(showsSender || message.remoteExtra.revoke ? personNamedIn(message) : undefined);
  const sender = message.fromUID === ZERuv.loginInfo.uid ? t('base.revoke.you') : getImChannelDisplayName(info);
  return showsSender && sender ? `${sender}: ${messageDigest(message)}` : messageDigest(message);
}
