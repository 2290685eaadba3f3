/*
 * Draws one thread of the list: its name, the archive and follow buttons, the time of its last
 * activity, its counts and its last message. It keeps no state of its own; clicks go out through
 * the callbacks, and the changed thread comes back as a prop.
 */
import { Archive, ArchiveRestore, Star } from 'lucide-react';
import type { MouseEvent } from 'react';
import { Badge } from '@/framework/controls/Badge';
import { CutText } from '@/framework/controls/CutText';
import { classNames } from '@/framework/controls/classNames';
import { IconButton } from '@/framework/controls/IconButton';
import { RelativeTime } from '@/framework/controls/RelativeTime';
import { useI18n } from '@/framework/text/I18nProvider';
import { personName } from '@/im/channels/channelName';
import type { ArchiveAction } from '@/im/threads/archiveAction';
import { readText } from '@/messages/markdown/reading/readText';
import { type ListedThread, lastActivityOf } from './ThreadListVM';

interface ThreadRowProps {
  thread: ListedThread;
  /** Absent for a user who may not manage the thread. */
  archiveAction?: ArchiveAction;
  onOpen(): void;
  onToggleArchive(): void;
  onToggleFollow(): void;
}

export function ThreadRow({ thread, archiveAction, onOpen, onToggleArchive, onToggleFollow }: ThreadRowProps) {
  const { t } = useI18n();
  // Text and sender can be absent separately. Sender A with the text "hi" gives "A: hi", a sender
  // alone gives a general word for the message, and neither gives the note that there are no
  // messages.
  const { is_followed: followed, last_message_content: lastText, last_message_sender_name: lastSender } = thread;
  const unread = (thread.unread_count ?? 0) > 0;
  // A picture or a card has no text.
  const last = lastText ? readText(lastText) : lastSender && t('base.message.digest.other');
  const meta = t('base.threadPanel.itemMeta', {
    values: {
      replies: thread.message_count ?? 0,
      members: thread.member_count ?? 0,
      creator: getCreatorName(thread) || t('base.common.unknown'),
    },
  });

  // The row leaves its group at once, and would take the focus along.
  function toggleArchive(event: MouseEvent<HTMLElement>) {
    // The group's first button is its heading, which stays when the row goes. The focus has to
    // move before the callback, which changes the list at once, and without scrolling, so that the
    // list doesn't jump.
    event.currentTarget.closest('.vz-thread-list__group')?.querySelector('button')?.focus({ preventScroll: true });
    onToggleArchive();
  }

  // The action buttons are siblings of the one that opens the thread, since buttons can't be
  // nested and a click on them mustn't open it.
  return (
    <li className={classNames('vz-thread-row', unread && 'vz-thread-row--unread')}>
      <button type="button" className="vz-thread-row__open" onClick={onOpen}>
        {unread && <Badge dot />}
        <CutText>{thread.name}</CutText>
      </button>
      <div className="vz-thread-row__actions">
        {archiveAction && (
          <IconButton
            className="vz-thread-row__archive"
            size="sm"
            icon={archiveAction === 'archive' ? <Archive /> : <ArchiveRestore />}
            label={t(`base.module.thread.${archiveAction}`)}
            data-action={archiveAction}
            onClick={toggleArchive}
          />
        )}
        <IconButton
          className="vz-thread-row__star"
          size="sm"
          icon={<Star />}
          label={t(followed ? 'base.threadList.unfollow' : 'base.threadList.follow')}
          data-followed={followed}
          onClick={onToggleFollow}
        />
      </div>
      <RelativeTime className="vz-thread-row__time" value={lastActivityOf(thread)} />
      <p className="vz-thread-row__meta">{meta}</p>
      <p className={classNames('vz-thread-row__last', !last && 'vz-thread-row__last--none')}>
        {last ? [lastSender, last].filter(Boolean).join(': ') : t('base.threadPanel.noMessages')}
      </p>
    </li>
  );
}

/**
 * With an id, an empty looked-up name falls back to the id itself. Without one the stored name is
 * used, and if that is empty the caller shows "unknown".
 */
function getCreatorName({ creator_name = '', creator_uid, channel_id, channel_type }: ListedThread): string {
  const chat = { channelID: channel_id, channelType: channel_type };
  return creator_uid ? personName(creator_uid, creator_name, chat) || creator_uid : creator_name;
}
