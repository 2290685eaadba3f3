/*
 * Draws a fold session as a single card with a title line and, below it, either the whole run of
 * messages or one summary message. Whether it is expanded is the model's state: the button asks
 * `vm` to toggle, and the card follows the session that it is then given. Two short-lived effects,
 * for a newly formed card and for a highlighted summary, are ended through the view's
 * `highlights`, which clear them in the model. The title names the participants, or only the first
 * of them with a count when there are many.
 */
import { Bot, ChevronDown } from 'lucide-react';
import { useEffect, useRef } from 'react';
import { Zoz } from '@/framework/analytics/zoz';
import { classNames } from '@/framework/controls/classNames';
import { Tag } from '@/framework/controls/Tag';
import { Tooltip } from '@/framework/controls/Tooltip';
import { VZAvatar } from '@/framework/controls/VZAvatar';
import { VZButton } from '@/framework/controls/VZButton';
import { formatMessageTimestamp } from '@/framework/format/time';
import { useI18n } from '@/framework/text/I18nProvider';
import { personName } from '@/im/channels/channelName';
import { useChannelInfo } from '@/im/channels/useChannelInfo';
import { type FoldSession, getFoldSessionSummaryState } from '@/im/conversation/list/foldSession';
import { type ChannelRef, stripSpacePrefix } from '@/imClient/channelIds';
import type { ConversationView } from '../ConversationView';
import { MessageItem } from '../list/MessageItem';
import { rowKeyOf } from '../list/RowTable';
import './FoldCard.css';

const MOST_NAMES = 5;
const NAMES_DELAY_MS = 300;

/** A run of bot replies. Collapsed, it shows the latest of them, or who is typing the next. */
export function FoldCard({ view, session }: { view: ConversationView; session: FoldSession }) {
  const { t } = useI18n();
  const { vm, geometry, highlights } = view;
  const { sessionId, isExpanded, shouldAppear, highlightSummary, count, participants, lastMessage } = session;
  const root = useRef<HTMLDivElement>(null);
  // A ref, since it only carries the click over to the effect after the next drawing and needs no
  // drawing itself. A session that is expanded by other means leaves it false, and the list isn't
  // scrolled.
  const wantsToShowWhole = useRef(false);
  const shown = isExpanded ? session.messages : [getFoldSessionSummaryState(session).summaryMessage];

  useEffect(() => {
    // The two names must differ. `Highlights` keeps one entry for each name, so under a shared one
    // the second callback would replace the first, and the card's formed state would not be
    // cleared.
    if (shouldAppear) highlights.endInTime(`${sessionId} formed`, () => vm.clearFoldSessionAnimation(sessionId));
    if (highlightSummary) highlights.endInTime(sessionId, () => vm.clearFoldSessionSummaryHighlight(sessionId));
  }, [shouldAppear, highlightSummary, sessionId, highlights, vm]);

  useEffect(() => {
    // By now the expanded rows are in the document, so the card has its new height. 'nearest'
    // leaves the list alone if the card is already in full view.
    if (isExpanded && wantsToShowWhole.current) root.current?.scrollIntoView({ block: 'nearest' });
    wantsToShowWhole.current = false;
  }, [isExpanded]);

  function toggle(): void {
    if (!isExpanded) {
      Zoz.shared.track('thread_expanded', { thread_count: count, channel_id: stripSpacePrefix(vm.channel.channelID) });
      // Both this and the flag come before the toggle: the hold is requested while the card is
      // still collapsed, and the effect that follows the expansion has to find the flag set.
      // Collapsing needs neither.
      geometry.holdTopOf(lastMessage);
      wantsToShowWhole.current = true;
    }
    vm.toggleFoldSession(sessionId);
  }

  return (
    <div ref={root} className={classNames('vz-fold', isExpanded && 'vz-fold--expanded')}>
      <span className="vz-fold__face">
        <Bot size={16} aria-hidden />
      </span>
      <div className="vz-fold__title">
        <Participants participants={participants} chat={vm.channel} />
        <Tag>{t(`base.conversation.foldSession.${participants.length > 1 ? 'aiCollaboration' : 'aiAssistant'}`)}</Tag>
        <time className="vz-fold__time">{formatMessageTimestamp(lastMessage.timestamp)}</time>
        <VZButton variant="ghost" size="sm" icon={<ChevronDown />} aria-expanded={isExpanded} onClick={toggle}>
          {t(`base.conversation.foldSession.${isExpanded ? 'collapse' : 'expand'}Discussions`, { values: { count } })}
        </VZButton>
      </div>
      <div
        className={classNames(
          'vz-fold__card',
          session.shouldMergeFlash && 'vz-fold__card--formed',
          highlightSummary && 'vz-message-item--located',
        )}
        // The card stands for them all, also for those that it doesn't draw.
        data-message-seqs={isExpanded ? undefined : session.messages.map(({ messageSeq }) => messageSeq).join(' ')}
      >
        {shown.map((message) => (
          <MessageItem key={rowKeyOf(message)} view={view} message={message} />
        ))}
      </div>
    </div>
  );
}

function Participants({ participants, chat }: Pick<FoldSession, 'participants'> & { chat: ChannelRef }) {
  const { t, locale } = useI18n();
  useChannelInfo(undefined, { chat });
  // In the same order as `participants`, as the tooltip below pairs names and avatars by index.
  const names = participants.map(({ uid, name }) => personName(uid, name, chat));
  // Five names still stand side by side. With six, only the first is shown, with a count of 5 in
  // en-US and 6 in other locales.
  if (names.length <= MOST_NAMES) return <span className="vz-fold__names">{names.join(' × ')}</span>;
  // The Chinese words count everybody, the English ones those who aren't named.
  const count = locale === 'en-US' ? names.length - 1 : names.length;

  const everybody = participants.map(({ uid, channel }, at) => (
    <span key={uid} className="vz-fold__participant">
      <VZAvatar channel={channel} />
      {names[at]}
    </span>
  ));
  return (
    <Tooltip content={everybody} delay={NAMES_DELAY_MS}>
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: the focus shows the other names */}
      <span className="vz-fold__names" tabIndex={0}>
        {t('base.conversation.foldSession.collapsedParticipants', { values: { name: names[0], count } })}
      </span>
    </Tooltip>
  );
}
