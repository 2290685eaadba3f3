/*
 * Draws the conversations as a long list of which only a range of rows need exist, and looks after
 * scrolling, focus and the row menu around it. Row positions are computed from the fixed heights,
 * so a scroll can aim at a row that isn't drawn. Refs carry what must not cause a drawing: the
 * last resting scroll position, the last mouse movement and the row that awaits focus. After each
 * draw the list may shift its scroll position to hold the hovered row in place.
 */
import {
  type KeyboardEvent,
  type MouseEvent,
  useCallback,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import type { ContextMenuItem } from '@/framework/controls/contextMenu/ContextMenus';
import { LongList, type LongListHandle } from '@/framework/controls/LongList';
import { useI18n } from '@/framework/text/I18nProvider';
import { useMinute } from '@/framework/timing/useMinute';
import { useLatest } from '@/framework/viewModel/useLatest';
import type { ConversationWrap } from '@/im/model/conversationWrap';
import { isChannelMuted } from '@/im/model/quietChannels';
import { CHANNEL_TYPE_THREAD } from '@/imClient/channelIds';
import { isRecent } from '@/imClient/clock';
import type { Channel } from '@/imClient/records';
import { indexAfterKey, type ScrollRequest } from './arrange';
import { ConversationRow } from './ConversationRow';
import { keepRowFocus } from './rowFocus';
import { useListMenu } from './useListMenu';
import './ConversationList.css';

const NUDGE_MS = 700;
/** After that long without a movement, the mouse was just left there, and the list may show what is new. */
const AIM_MS = 5000;

const keyOf = ({ channel }: ConversationWrap) => channel.getChannelKey();
/** A thread has its group's name above it. */
const heightOf = ({ channel }: ConversationWrap) => (channel.channelType === CHANNEL_TYPE_THREAD ? 72 : 56);
/**
 * The row must be in `rows`: for a missing one indexOf gives -1, and the slice would add up all
 * rows but the last. With a thread and a group above it, a row's top is 72 + 56 = 128.
 */
const topOf = (row: ConversationWrap, rows: readonly ConversationWrap[]) =>
  rows.slice(0, rows.indexOf(row)).reduce((sum, above) => sum + heightOf(above), 0);

interface Props {
  conversations: readonly ConversationWrap[];
  /** The row that has no conversation yet. */
  standIn?: ConversationWrap;
  /** The open channel. */
  select?: Channel;
  scrollRequest?: ScrollRequest;
  onScrolled(): void;
  onOpen(channel: Channel): void;
  menuOf(conversation: ConversationWrap): ContextMenuItem[];
}

/** The recent conversations. The Tab key stops at one row, and the arrows go on from there. */
export function ConversationList({ conversations, standIn, select, scrollRequest, onScrolled, onOpen, menuOf }: Props) {
  const { t } = useI18n();
  const list = useRef<LongListHandle>(null);
  const minute = useMinute();
  const menu = useListMenu();
  const [drawn, setDrawn] = useState({ first: 0, last: 0 });
  const [nudge, setNudge] = useState<{ key: string; pulse: number }>();
  const awaitedFocus = useRef<number>(undefined);

  const latestMenuOf = useLatest(menuOf);
  // Reads menuOf only when a menu is asked for, so a new menuOf from the parent doesn't give the
  // rows a new callback.
  const showMenu = useCallback(
    (event: MouseEvent, conversation: ConversationWrap) =>
      menu.show(event, keyOf(conversation), latestMenuOf()(conversation)),
    [menu.show, latestMenuOf],
  );

  const scrollTo = useEffectEvent(({ to }: ScrollRequest) => {
    const target = conversations.find(({ channel, unread }) =>
      to === 'unread' ? unread > 0 && !isChannelMuted(channel) : channel.isEqual(to),
    );
    if (target) {
      const top = topOf(target, conversations);
      const glides = to === 'unread' && !matchMedia('(prefers-reduced-motion: reduce)').matches;
      list.current?.scroller?.scrollTo({ top, behavior: glides ? 'smooth' : 'instant' });
      // The growing pulse tells a repeated nudge of the same row from the one still showing. Each
      // new record also restarts the timer that clears it.
      if (to === 'unread') setNudge({ key: keyOf(target), pulse: (nudge?.pulse ?? 0) + 1 });
    }
    // Reported even when no row matched, so that a request without a target is settled too.
    onScrolled();
  });
  useEffect(() => scrollRequest && scrollTo(scrollRequest), [scrollRequest]);

  useEffect(() => {
    if (!nudge) return;
    const timer = setTimeout(() => setNudge(undefined), NUDGE_MS);
    return () => clearTimeout(timer);
  }, [nudge]);

  useEffect(() => keepRowFocus(list.current?.scroller), []);

  // Whoever writes further down would push another chat under a mouse that is about to click. One that rises itself has a
  // new record.
  const before = useLatest(conversations)();
  // Read while drawing, when the page still has the old rows, so the index belongs to `before`.
  // With no row under the mouse it is NaN and finds nothing.
  const hovered = before[Number(list.current?.scroller?.querySelector<HTMLElement>('li:hover')?.dataset.index)];
  const restsAt = useRef(0);
  const aimedAt = useRef(0);
  const noteAim = () => {
    aimedAt.current = Date.now();
  };
  // Needs the new rows in place but must run before the paint, or the hovered row would be seen to
  // jump. If one group enters above it, the shift is 56 and the scroll position grows by as much.
  useLayoutEffect(() => {
    const scroller = list.current?.scroller;
    if (!hovered || !scroller || !conversations.includes(hovered) || nudge || !isRecent(aimedAt.current, AIM_MS))
      return;
    const shift = topOf(hovered, conversations) - topOf(hovered, before);
    // At the top the new ones are to show, and a write would end a scroll that is under way.
    if (shift <= 0 || scroller.scrollTop < heightOf(hovered) || scroller.scrollTop !== restsAt.current) return;
    scroller.scrollTop += shift;
    // Records the list's own write as a resting place. Otherwise the scroll event it causes would
    // hide an open menu, and the next shift would be taken for a scroll under way.
    restsAt.current = scroller.scrollTop;
  });

  /** A row that isn't drawn gets the focus once it is. */
  function focusRow(index: number | undefined) {
    const row = list.current?.scroller?.querySelector<HTMLElement>(`[data-index="${index}"] > button`);
    // Kept until onRange tries again with it. An undefined index matches no row and leaves nothing
    // awaited, so that call is harmless when no focus is due.
    awaitedFocus.current = row ? undefined : index;
    row?.focus({ preventScroll: true });
  }

  function moveFocus(event: KeyboardEvent) {
    const from = event.target instanceof Element && event.target.closest<HTMLElement>('[data-index]');
    const next = from ? indexAfterKey(event.key, Number(from.dataset.index), conversations.length) : undefined;
    if (next === undefined) return;
    event.preventDefault();
    // Scrolls first, because the next row may lie outside the drawn range. focusRow then leaves
    // the scroll position alone.
    list.current?.scrollToIndex(next);
    focusRow(next);
  }

  const selected = conversations.findIndex(({ channel }) => channel.isEqual(select));
  // The Tab key can only reach a row that exists. With the open channel at 40 and rows 0 to 12
  // drawn, row 0 takes the stop, as it does when no channel is open and `selected` is -1.
  const tabStop = selected >= drawn.first && selected <= drawn.last ? selected : drawn.first;

  return (
    <>
      <LongList
        ref={list}
        id="vz-conversationlist"
        className="vz-conversationlist"
        listProps={{ 'aria-label': t('base.chatPage.conversationListModuleName') }}
        items={conversations}
        keyOf={keyOf}
        rowHeight={heightOf}
        onKeyDown={moveFocus}
        onScroll={({ currentTarget }) => currentTarget.scrollTop !== restsAt.current && menu.hide()}
        onScrollEnd={({ currentTarget }) => {
          restsAt.current = currentTarget.scrollTop;
        }}
        onPointerMove={noteAim}
        onWheel={noteAim}
        onRange={(first, last) => {
          setDrawn({ first, last });
          focusRow(awaitedFocus.current);
        }}
      >
        {(conversation, index) => (
          <ConversationRow
            conversation={conversation}
            isStandIn={conversation === standIn}
            selected={index === selected}
            tabbable={index === tabStop}
            hasMenuOpen={menu.ownerKey === keyOf(conversation)}
            nudge={nudge?.key === keyOf(conversation) ? nudge.pulse : 0}
            minute={minute}
            onOpen={onOpen}
            onMenu={showMenu}
          />
        )}
      </LongList>
      {menu.element}
    </>
  );
}
