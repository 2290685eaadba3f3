import { type Reminder, ReminderType } from '@/imClient/records';

interface Reading {
  scrolledToBottom: boolean;
  isVisible(reminder: Reminder): boolean;
}

/** A reminder is done once its message was on screen; a mention also when the user has read to the end. */
export function selectDoneReminderIDs(
  reminders: readonly Reminder[] | undefined,
  { scrolledToBottom, isVisible }: Reading,
): number[] {
  return (reminders ?? [])
    .filter((reminder) => !reminder.done)
    .filter((reminder) => (scrolledToBottom && reminder.reminderType === ReminderType.mentionMe) || isVisible(reminder))
    .map(({ reminderID }) => reminderID);
}
