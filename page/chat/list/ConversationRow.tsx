import { Bot, MessageSquareText, Pin, Users } from 'lucide-react';
import { type MouseEvent, memo, useEffect, useReducer } from 'react';
import { draftOf } from '@/conversation/drafts/ownDrafts';
import { AiBadge } from '@/framework/controls/AiBadge';
import { classNames } from '@/framework/controls/classNames';
import { openMenuByKey } from '@/framework/controls/contextMenu/menuKeys';
import { VZAvatar } from '@/framework/controls/VZAvatar';
import { getTimeStringAutoShort2 } from '@/framework/format/time';
import { needShowOnlineStatus } from '@/framework/people/onlineStatus';
import { Picture } from '@/framework/pictures/Picture';
import { useI18n } from '@/framework/text/I18nProvider';
import type { ConversationWrap } from '@/im/model/conversationWrap';
import { isConversationPinned } from '@/im/sidebar/pins';
import { CHANNEL_TYPE_GROUP, CHANNEL_TYPE_PERSON, type ChannelRef } from '@/imClient/channelIds';
import { textOf } from '@/imClient/contents';
import { isJsonObject } from '@/imClient/frames';
import type { Channel, ChannelInfo } from '@/imClient/records';
import { LastLine } from './LastLine';
import { ExternalTag, MentionMark, MuteMark, Presence, UnreadBadge } from './rowMarks';
import { rowTime } from './rowTime';
import { useRowChannel } from './useRowChannel';

interface Props {
  /** The store hands out a new wrapper whenever the conversation has changed. */
  conversation: ConversationWrap;
  /** It has no conversation yet, and so nothing but a name, and perhaps a draft. */
  isStandIn: boolean;
  selected: boolean;
  tabbable: boolean;
  hasMenuOpen: boolean;
  /** Another number above 0 shakes the unread count. */
  nudge: number;
  /** Only there to draw the time again. */
  minute: number;
  onOpen(channel: Channel): void;
  onMenu(event: MouseEvent, conversation: ConversationWrap): void;
}

export const ConversationRow = memo(function ConversationRow(props: Props) {
  const { conversation, isStandIn, selected, nudge } = props;
  const { t } = useI18n();
  const { channel, unread, timestamp, isMentionMe } = conversation;
  const { info, loading, name, parent, parentName, muted, isExternal } = useRowChannel(channel);
  const wantsAttention = unread > 0 && !muted;

  // The chat's view stores its draft as it closes, and can tell nobody of it without a conversation.
  const [, redraw] = useReducer((count: number) => count + 1, 0);
  useEffect(() => {
    if (isStandIn && !selected) redraw();
  }, [isStandIn, selected]);
  const hasLastLine = !isStandIn || (!selected && draftOf(conversation) !== '');

  return (
    <button
      type="button"
      className={classNames(
        'vz-row vz-conversation',
        selected && 'vz-row--selected',
        wantsAttention && 'vz-row--unread',
        props.hasMenuOpen && 'vz-row--menu-open',
      )}
      aria-current={selected || undefined}
      tabIndex={props.tabbable ? 0 : -1}
      data-arrow-stop
      data-object-id={channel.channelID}
      onClick={() => props.onOpen(channel)}
      onContextMenu={(event) => props.onMenu(event, conversation)}
      onKeyDown={openMenuByKey}
    >
      <span className="vz-conversation__face">
        <VZAvatar channel={parent ?? channel} lazy />
        {!parent && <FaceMark channel={channel} info={info} />}
      </span>
      <span className="vz-conversation__lines">
        <span className="vz-conversation__line vz-conversation__head">
          <span className="vz-conversation__line">
            {parent && <MessageSquareText className="vz-row-mark" aria-hidden />}
            <span className={classNames('vz-row-name', loading && 'vz-row-name--awaited')} title={name}>
              {name}
            </span>
            {isExternal && <ExternalTag />}
            {info?.orgData.robot === 1 && <AiBadge size="small" />}
            <IdentityIcon info={info} />
          </span>
          {timestamp > 0 && (
            <span className="vz-conversation__time" title={getTimeStringAutoShort2(timestamp * 1000, true)}>
              {rowTime(timestamp * 1000)}
            </span>
          )}
        </span>
        {parent && <span className="vz-conversation__parent">{parentName}</span>}
        {hasLastLine && (
          <span className="vz-conversation__line">
            <span className="vz-conversation__last">
              {isMentionMe && <MentionMark />} <LastLine conversation={conversation} isOpen={selected} />
            </span>
            {muted && <MuteMark />}
            {isConversationPinned(conversation) && (
              <Pin className="vz-row-mark" role="img" aria-label={t('base.conversationList.pinned')} />
            )}
            {wantsAttention && !isMentionMe && channel.channelType === CHANNEL_TYPE_PERSON && (
              <span className="vz-conversation__direct" aria-hidden>
                {t('base.conversationList.unreadPriorityMarker')}
              </span>
            )}
            <UnreadBadge
              key={nudge}
              count={unread}
              muted={muted}
              className={classNames(nudge > 0 && 'vz-conversation__nudged')}
            />
          </span>
        )}
      </span>
    </button>
  );
});

/** The corner of the avatar has room for one sign. */
function FaceMark({ channel, info }: { channel: ChannelRef; info?: ChannelInfo }) {
  if (channel.channelType === CHANNEL_TYPE_GROUP) return <Users className="vz-conversation__kind" aria-hidden />;
  if (needShowOnlineStatus(info)) return <Presence info={info} />;
  return info?.orgData.robot === 1 && <Bot className="vz-conversation__kind" aria-hidden />;
}

function IdentityIcon({ info }: { info?: ChannelInfo }) {
  const { identityIcon, identitySize } = info?.orgData ?? {};
  if (!textOf(identityIcon)) return null;
  const { width, height } = isJsonObject(identitySize) ? identitySize : ({} as Record<string, unknown>);
  const style = { width: textOf(width), height: textOf(height) };
  return <Picture className="vz-conversation__identity" src={textOf(identityIcon)} style={style} alt="" vectors />;
}
