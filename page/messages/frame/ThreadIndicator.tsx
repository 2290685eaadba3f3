/*
 * Draws a thread's summary as one button: an unread dot, the name, the reply count, some avatars
 * and the time of the last reply. It fetches and keeps nothing, so what it shows is as fresh as
 * the summary passed in.
 */
import { Badge } from '@/framework/controls/Badge';
import { RelativeTime } from '@/framework/controls/RelativeTime';
import { VZAvatar } from '@/framework/controls/VZAvatar';
import { useI18n } from '@/framework/text/I18nProvider';

/**
 * The avatars are cut from the front of `lastRepliers`, so the order of that list decides who is
 * seen.
 */
const MAX_REPLIERS = 3;

export interface ThreadSummary {
  threadName: string;
  replyCount: number;
  hasUnread: boolean;
  /**
   * When this is missing or 0, the time is left out together with the dot before it.
   */
  lastReplyTime?: number | string;
  lastRepliers: { uid: string; avatar: string }[];
}

/** The line under a message that leads to its thread. */
export function ThreadIndicator({ onClick, ...thread }: ThreadSummary & { onClick?: () => void }) {
  const { t } = useI18n();
  return (
    <button type="button" className="vz-thread-indicator" onClick={onClick}>
      {thread.hasUnread && <Badge dot />}
      <span className="vz-thread-indicator__name">{thread.threadName}</span>
      <span aria-hidden>·</span>
      <span className="vz-thread-indicator__count">
        {t('base.thread.replyCount', { values: { count: thread.replyCount } })}
      </span>
      {thread.lastRepliers.slice(0, MAX_REPLIERS).map(({ uid, avatar }) => (
        <VZAvatar key={uid} src={avatar} className="vz-thread-indicator__avatar" />
      ))}
      {thread.lastReplyTime ? (
        <>
          <span aria-hidden>·</span>
          <RelativeTime value={thread.lastReplyTime} />
        </>
      ) : null}
    </button>
  );
}
