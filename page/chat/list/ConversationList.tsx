import { type KeyboardEvent, useEffect, useState } from 'react';
import { focusAfterKey } from '@/framework/controls/focusAfterKey';
import { useI18n } from '@/framework/text/I18nProvider';
import type { ConversationWrap } from '@/im/model/conversationWrap';
import type { Channel } from '@/imClient/records';
import { ConversationRow } from './ConversationRow';
import './ConversationList.css';

const CLOCK_STEP_MS = 60_000;
const SKELETON_ROWS = ['a', 'b', 'c', 'd', 'e'];

interface Props {
  conversations: readonly ConversationWrap[];
  /** The open channel. */
  select?: Channel;
  onOpen(channel: Channel): void;
}

/** The recent conversations. The Tab key stops at one row, and the arrows go on from there. */
export function ConversationList({ conversations, select, onOpen }: Props) {
  const { t } = useI18n();
  const minute = useMinute();
  const tabStop = conversations.find(({ channel }) => channel.isEqual(select)) ?? conversations[0];

  return (
    <ul
      id="vz-conversationlist"
      className="vz-conversationlist"
      aria-label={t('base.chatPage.conversationListModuleName')}
      onKeyDown={moveFocus}
    >
      {conversations.map((conversation) => (
        <ConversationRow
          key={conversation.channel.getChannelKey()}
          conversation={conversation}
          selected={conversation.channel.isEqual(select)}
          tabbable={conversation === tabStop}
          minute={minute}
          onOpen={onOpen}
        />
      ))}
    </ul>
  );
}

export function ConversationListSkeleton() {
  const { t } = useI18n();
  return (
    <div className="vz-conversationlist vz-conversationlist--loading" role="status">
      <span className="vz-visually-hidden">{t('base.chatPage.conversationLoadingHint')}</span>
      {SKELETON_ROWS.map((key) => (
        <div key={key} className="vz-conversation" />
      ))}
    </div>
  );
}

function moveFocus(event: KeyboardEvent<HTMLElement>): void {
  const next = event.key === 'Tab' ? undefined : focusAfterKey(event.currentTarget, event);
  if (!next) return;
  event.preventDefault();
  next.focus();
}

/** Counts the minutes, so that "Just now" and "Yesterday" move on in rows that nothing else redraws. */
function useMinute(): number {
  const [minute, setMinute] = useState(0);
  useEffect(() => {
    const timer = setInterval(() => setMinute((passed) => passed + 1), CLOCK_STEP_MS);
    return () => clearInterval(timer);
  }, []);
  return minute;
}
