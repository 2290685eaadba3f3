import { ChevronDown, MessageSquareText } from 'lucide-react';
import type { MouseEvent } from 'react';
import { classNames } from '@/framework/controls/classNames';
import { openMenuByKey } from '@/framework/controls/contextMenu/menuKeys';
import { VZAvatar } from '@/framework/controls/VZAvatar';
import { useI18n } from '@/framework/text/I18nProvider';
import type { ConversationWrap } from '@/im/model/conversationWrap';
import type { Channel } from '@/imClient/records';
import { ExternalTag, MentionMark, MuteMark, Presence, UnreadBadge } from '../list/rowMarks';
import { useRowChannel } from '../list/useRowChannel';
import { unreadSum } from '../sidebar/badges';
import { type Drag, DragHandle } from './dragging';

/** What all rows of a section share. */
export interface RowHost {
  /** The open channel. */
  select?: Channel;
  menuOwner?: string;
  onOpen(channel: Channel): void;
  onMenu(event: MouseEvent, conversation: ConversationWrap): void;
}

interface Props {
  conversation: ConversationWrap;
  host: RowHost;
  drag?: Drag;
  /** Of a group that has some. While they are folded, the row speaks for them. */
  threads?: { list: readonly ConversationWrap[]; folded: boolean; toggle(): void };
}

export function CompactRow({ conversation, host, drag, threads }: Props) {
  const { t } = useI18n();
  const { channel } = conversation;
  const { info, loading, name, parent, muted, isExternal } = useRowChannel(channel);
  const hidden = threads?.folded ? threads.list : [];
  const unread = conversation.unread + unreadSum(hidden);
  const isMentioned = [conversation, ...hidden].some(({ isMentionMe }) => isMentionMe);
  const selected = channel.isEqual(host.select);

  return (
    <div
      className={classNames(
        'vz-row vz-compact-row',
        parent && 'vz-compact-row--thread',
        selected && 'vz-row--selected',
        unread > 0 && !muted && 'vz-row--unread',
        host.menuOwner === channel.getChannelKey() && 'vz-row--menu-open',
      )}
      onPointerDown={drag?.onPointerDown}
    >
      {drag && <DragHandle drag={drag} name={name} />}
      <button
        type="button"
        className="vz-compact-row__open"
        aria-current={selected || undefined}
        data-arrow-stop
        data-object-id={channel.channelID}
        onClick={() => host.onOpen(channel)}
        onDoubleClick={threads?.toggle}
        onContextMenu={(event) => host.onMenu(event, conversation)}
        onKeyDown={openMenuByKey}
      >
        <span className="vz-compact-row__face">
          {parent ? <MessageSquareText className="vz-row-mark" aria-hidden /> : <VZAvatar channel={channel} lazy />}
          {!parent && <Presence info={info} />}
          {muted && unread > 0 && <UnreadBadge dot count={unread} className="vz-compact-row__dot" />}
        </span>
        <span className={classNames('vz-row-name', loading && 'vz-row-name--awaited')} title={name}>
          {name}
        </span>
        {isExternal && <ExternalTag />}
        <span className="vz-compact-row__marks">
          {muted && <MuteMark />}
          {isMentioned && <MentionMark />}
          {!muted && <UnreadBadge count={unread} />}
        </span>
      </button>
      {threads && (
        <button
          type="button"
          className="vz-compact-row__toggle"
          aria-label={t('base.conversationList.toggleThreads')}
          title={t('base.conversationList.toggleThreads')}
          aria-expanded={!threads.folded}
          data-track-ignore
          onClick={threads.toggle}
        >
          <MessageSquareText className="vz-row-mark" aria-hidden />
          <ChevronDown className="vz-row-mark vz-fold-arrow" aria-hidden />
        </button>
      )}
    </div>
  );
}
