/*
 * Draws the one-line row of a followed conversation, but puts off the costly part. A row starts as
 * an empty box that is measured before the first paint: in view it is drawn at once, otherwise it
 * is watched until it comes near. Focus draws it as well. The change goes one way, so a drawn row
 * stays drawn when it is scrolled away. Clicks, menus and folding go to the host that the rows
 * share.
 */
import { ChevronDown, MessageSquareText } from 'lucide-react';
import { type FocusEvent, type MouseEvent, memo, useLayoutEffect, useReducer, useRef } from 'react';
import { flushSync } from 'react-dom';
import { classNames } from '@/framework/controls/classNames';
import { openMenuByKey } from '@/framework/controls/contextMenu/menuKeys';
import { observeNearView } from '@/framework/controls/observeNearView';
import { VZAvatar } from '@/framework/controls/VZAvatar';
import { useI18n } from '@/framework/text/I18nProvider';
import type { ConversationWrap } from '@/im/model/conversationWrap';
import { CHANNEL_TYPE_THREAD } from '@/imClient/channelIds';
import type { Channel } from '@/imClient/records';
import { ExternalTag, MentionMark, MuteMark, Presence, UnreadBadge } from '../list/rowMarks';
import { useRowChannel } from '../list/useRowChannel';
import { DragHandle, type Grip } from './dragging';

/** Fast scrolling and the Tab key find drawn rows. */
const AHEAD_PX = 800;

/** What all rows of a section share. It stays the same, or they would all be drawn again. */
export interface RowHost {
  onOpen(channel: Channel): void;
  /**
   * Is told the conversation, so that one function can serve all rows.
   */
  onMenu(event: MouseEvent, conversation: ConversationWrap): void;
  /**
   * Gets the channel id of the group's own row.
   */
  toggleThreads(groupNo: string): void;
}

interface Props {
  conversation: ConversationWrap;
  host: RowHost;
  selected: boolean;
  hasMenuOpen: boolean;
  /**
   * Without it the row has no handle and can't be dragged.
   */
  grip?: Grip;
  /** Of a group that has some. While they are folded, the row speaks for them. */
  threads?: 'shown' | 'folded';
  /**
   * Added to the row's own count: 2 of its own and 3 hidden show as 5.
   */
  hiddenUnread?: number;
  /**
   * Shows the mention mark even if the conversation itself has no mention.
   */
  hidesMention?: boolean;
}

/** Keeps its place in the list, and is drawn once that comes near the view or gets the focus. */
export const CompactRow = memo(function CompactRow(props: Props) {
  const place = useRef<HTMLDivElement>(null);
  // The reducer answers true whatever it is called with, so `draw` can be passed on as a callback,
  // and further calls change nothing.
  const [isDrawn, draw] = useReducer(() => true, false);

  useLayoutEffect(() => {
    // Once drawn, the empty box is gone and there is nothing left to measure or watch.
    if (isDrawn || !place.current) return;
    // In a window 900 pixels high, a box from 880 to 910 is in view and one that starts at 900 is
    // not. Rows of a folded section are inert and never count as in view, wherever they are
    // measured.
    const { top, bottom } = place.current.getBoundingClientRect();
    const isInView = bottom > 0 && top < window.innerHeight && !place.current.closest('[inert]');
    // What this returns is the effect's cleanup, which React runs when the row gets drawn or is
    // removed.
    if (!isInView) return observeNearView(place.current, AHEAD_PX, draw);
    // Before the list is painted for the first time.
    draw();
  }, [isDrawn]);

  // The focused box is about to be replaced, and the focus would be lost with it. The parent is
  // therefore taken beforehand, the row is drawn at once, and the first arrow stop in the parent
  // gets the focus. This relies on the row standing ahead of its threads in the list item.
  function drawWithFocus({ currentTarget: { parentElement: item } }: FocusEvent) {
    flushSync(draw);
    item?.querySelector<HTMLElement>('[data-arrow-stop]')?.focus();
  }

  if (isDrawn) return <DrawnRow {...props} />;
  // The channel's parent is looked up only in the drawn row, so the empty box tells a thread by
  // its channel type.
  const isThread = props.conversation.channel.channelType === CHANNEL_TYPE_THREAD;
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only hands the focus on to the row's button
    <div
      ref={place}
      className={classNames('vz-compact-row', isThread && 'vz-compact-row--thread')}
      tabIndex={-1}
      data-arrow-stop
      onFocus={drawWithFocus}
    />
  );
});

function DrawnRow(props: Props) {
  const { conversation, host, selected, grip, threads, hiddenUnread = 0, hidesMention } = props;
  const { t } = useI18n();
  const { channel } = conversation;
  // Called here and not in CompactRow, so that rows not yet drawn look up nothing.
  const { info, loading, name, parent, muted, isExternal } = useRowChannel(channel);
  const unread = conversation.unread + hiddenUnread;
  // Undefined without threads, and a double click then does nothing more. The browser sends two
  // clicks before a double click, so `onOpen` runs for those as well.
  const toggleThreads = threads && (() => host.toggleThreads(channel.channelID));

  return (
    <div
      className={classNames(
        'vz-row vz-compact-row',
        parent && 'vz-compact-row--thread',
        selected && 'vz-row--selected',
        unread > 0 && !muted && 'vz-row--unread',
        props.hasMenuOpen && 'vz-row--menu-open',
      )}
      onPointerDown={grip?.onPointerDown}
    >
      {grip && <DragHandle grip={grip} name={name} />}
      <button
        type="button"
        className="vz-compact-row__open"
        aria-current={selected || undefined}
        data-arrow-stop
        data-object-id={channel.channelID}
        onClick={() => host.onOpen(channel)}
        onDoubleClick={toggleThreads}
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
          {(conversation.isMentionMe || hidesMention) && <MentionMark />}
          {!muted && <UnreadBadge count={unread} />}
        </span>
      </button>
      {threads && (
        <button
          type="button"
          className="vz-compact-row__toggle"
          aria-label={t('base.conversationList.toggleThreads')}
          title={t('base.conversationList.toggleThreads')}
          aria-expanded={threads === 'shown'}
          data-track-ignore
          onClick={toggleThreads}
        >
          <MessageSquareText className="vz-row-mark" aria-hidden />
          <ChevronDown className="vz-row-mark vz-fold-arrow" aria-hidden />
        </button>
      )}
    </div>
  );
}
