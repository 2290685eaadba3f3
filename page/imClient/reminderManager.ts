/*
 * Keeps the reminders of the signed-in user by channel key, and conversations read theirs from
 * here. A sync pulls what is newer than the highest version held, page after page, and `done`
 * marks the held records in place. Both then have the conversations concerned work out their
 * mention flag again and tell their listeners.
 */
import { type ChannelRef, channelKeyOf } from './channelIds';
import type { ImConfig } from './config';
import type { ConversationManager } from './conversationManager';
import { ConversationAction, type Reminder, ReminderType } from './records';
import { SerialRuns } from './serialRuns';

/** An answer of this size may have been cut off. */
export const REMINDERS_PER_PAGE = 100;
const NONE: readonly Reminder[] = [];

/** Holds all reminders: a sync brings only newer ones, while the conversation records are replaced again and again. */
export class ReminderManager {
  readonly #config: ImConfig;
  readonly #conversations: ConversationManager;
  readonly #syncs = new SerialRuns();
  readonly #byChannel = new Map<string, readonly Reminder[]>();
  /**
   * Highest version taken in so far, from which the next pull asks on. It goes back to 0 together
   * with emptying the map.
   */
  #version = 0;
  #heldFor = '';

  constructor(config: ImConfig, conversations: ConversationManager) {
    this.#config = config;
    this.#conversations = conversations;
  }

  remindersOf(channel: ChannelRef): readonly Reminder[] {
    return this.#byChannel.get(channelKeyOf(channel)) ?? NONE;
  }

  sync(): Promise<void> {
    return this.#syncs.run('reminders', () => this.#pull());
  }

  /** Marks at once; when the service refuses, marks back and rejects. */
  async done(ids: number[]): Promise<void> {
    if (ids.length === 0) return;
    // Those done already are left out, so that a refusal doesn't open them again.
    const open = [...this.#byChannel.values()]
      .flat()
      .filter(({ reminderID, done }) => !done && ids.includes(reminderID));
    this.#mark(open, true);
    try {
      await this.#config.provider.reminderDoneCallback?.(ids);
    } catch (error) {
      this.#mark(open, false);
      throw error;
    }
  }

  /** For mentions that the user can't read any more, up to that message. */
  doneUpTo(channel: ChannelRef, seq = Number.POSITIVE_INFINITY): Promise<void> {
    const mentions = this.remindersOf(channel).filter(({ reminderType }) => reminderType === ReminderType.mentionMe);
    const gone = mentions.filter(({ done, messageSeq }) => !done && messageSeq <= seq);
    return this.done(gone.map(({ reminderID }) => reminderID));
  }

  async #pull(): Promise<void> {
    const { uid, provider } = this.#config;
    if (uid !== this.#heldFor) {
      this.#heldFor = uid;
      this.#byChannel.clear();
      this.#version = 0;
    }
    const from = this.#version;
    const page = await provider.syncRemindersCallback?.(from);
    // The user may have changed during the wait, and this page would then land among the reminders
    // of another.
    if (!page || this.#config.uid !== uid) return;
    for (const reminder of page) {
      // A newer state replaces the one with the same id. The list is built anew, so one handed out
      // before keeps its entries.
      const others = this.remindersOf(reminder.channel).filter(({ reminderID }) => reminderID !== reminder.reminderID);
      this.#byChannel.set(channelKeyOf(reminder.channel), [...others, reminder]);
      this.#version = Math.max(this.#version, reminder.version);
    }
    this.#announce(page);
    // From version 40, a page of 100 that reaches 140 leads to a pull from 140. A full page that
    // raises nothing ends it, or the same question would repeat forever.
    if (page.length >= REMINDERS_PER_PAGE && this.#version > from) await this.#pull();
  }

  #mark(reminders: Reminder[], done: boolean): void {
    for (const reminder of reminders) reminder.done = done;
    this.#announce(reminders);
  }

  #announce(changed: Reminder[]): void {
    // The set has a conversation with several changed reminders announced once.
    for (const conversation of new Set(changed.map(({ channel }) => this.#conversations.findConversation(channel)))) {
      if (!conversation) continue;
      conversation.reloadIsMentionMe();
      this.#conversations.notifyConversationListeners(conversation, ConversationAction.update);
    }
  }
}
