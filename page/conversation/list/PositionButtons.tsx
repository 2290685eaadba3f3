import { ArrowDown, AtSign, Bell, UserPlus } from 'lucide-react';
import { type ReactNode, useId, useState } from 'react';
import { Badge } from '@/framework/controls/Badge';
import { IconButton } from '@/framework/controls/IconButton';
import { focusNeither, isWritingElsewhere } from '@/framework/focus/writing';
import { currentImRuntime } from '@/framework/im/currentImRuntime';
import { useI18n } from '@/framework/text/I18nProvider';
import type { TextKey } from '@/framework/text/i18n';
import { isFoldedAway } from '@/im/conversation/list/foldSession';
import { ReminderType } from '@/imClient/records';
import type { ConversationView } from '../ConversationView';

const OTHER_REMINDER = { icon: <Bell />, label: 'base.chatPage.toReminder' } as const;
const REMINDERS: Record<number, { icon: ReactNode; label: TextKey }> = {
  [ReminderType.mentionMe]: { icon: <AtSign />, label: 'base.chatPage.toMention' },
  [ReminderType.joinRequest]: { icon: <UserPlus />, label: 'base.chatPage.toJoinRequest' },
};

/** One button for each kind of open reminder, and the way back to the latest message. */
export function PositionButtons({ view }: { view: ConversationView }) {
  const { vm } = view;
  const open = vm.currentConversation?.reminders.filter(({ done }) => !done) ?? [];
  const firstOfEachType = open.filter(
    (reminder) => reminder === open.find(({ reminderType }) => reminderType === reminder.reminderType),
  );

  /** The buttons disappear by being used, so the focus has to go elsewhere. */
  function jump(move: Promise<void>): Promise<void> {
    const list = document.getElementById(vm.messageContainerId);
    if (list && isWritingElsewhere(list)) focusNeither(list);
    else view.composer.focus();
    return move;
  }

  /** Whoever asks for it has done with the mentions that were there, but for those that are folded away. */
  async function goToLatest(): Promise<void> {
    await vm.onDownArrow();
    // Another jump may have overtaken this one.
    if (vm.pullupHasMore) return;
    const skipped = open.filter(
      ({ reminderType, messageSeq, done }) =>
        reminderType === ReminderType.mentionMe &&
        !done &&
        !isFoldedAway(vm.findFoldSessionByMessageSeq(messageSeq), messageSeq),
    );
    finish(skipped.map(({ reminderID }) => reminderID));
  }

  return (
    <div className="vz-flow__jumps">
      {firstOfEachType.map(({ reminderID, reminderType, messageSeq }) => (
        <JumpButton
          key={reminderType}
          {...(REMINDERS[reminderType] ?? OTHER_REMINDER)}
          count={open.filter((reminder) => reminder.reminderType === reminderType).length}
          onJump={() => jump(view.locateMessage(messageSeq, () => finish([reminderID])))}
        />
      ))}
      {vm.showScrollToBottomBtn && (
        <JumpButton
          icon={<ArrowDown />}
          label="base.chatPage.toLatest"
          count={vm.unreadCount}
          onJump={() => jump(view.load(goToLatest()))}
        />
      )}
    </div>
  );
}

/** A reminder ends when its message is seen, so one that is skipped, or whose message is gone, would stand there for good. */
function finish(reminderIDs: number[]): void {
  currentImRuntime()
    .reminderManager.done(reminderIDs)
    .catch((error) => console.warn('[Conversation] finishing reminders failed', error));
}

interface JumpButtonProps {
  icon: ReactNode;
  label: TextKey;
  count: number;
  onJump(): Promise<void>;
}

function JumpButton({ icon, label, count, onJump }: JumpButtonProps) {
  const { t } = useI18n();
  const [loading, setLoading] = useState(false);
  const badgeId = useId();
  const badge = <Badge id={badgeId} count={count} />;

  async function jump(): Promise<void> {
    setLoading(true);
    await onJump();
    setLoading(false);
  }

  return (
    <div className="vz-flow__jump">
      <IconButton
        // The number hangs over the edge, and only within the button a click on it counts.
        icon={
          <>
            {icon}
            {badge}
          </>
        }
        label={t(label)}
        aria-describedby={count > 0 ? badgeId : undefined}
        loading={loading}
        onClick={jump}
      />
      {loading && badge}
    </div>
  );
}
