/*
 * Keeps the reactions of the open conversation up to date by pulling changes after a known
 * sequence and merging them into the loaded messages. A command gives the sequence to reach, and a
 * request raises the target and joins the running pull or starts one. The cursor also moves past
 * changes to messages that aren't loaded, so these aren't pulled again.
 */
import type { ChannelRef } from '@/imClient/channelIds';
import { finiteNumberOf } from '@/imClient/contents';
import { isJsonObject } from '@/imClient/frames';
import type { Message } from '@/imClient/records';
import type { ReactionSyncRequest } from './messageReactionService';
import {
  findReaction,
  isOlderReaction,
  maxMessageReactionSeq,
  mergeMessageReaction,
  type SyncedMessageReaction,
  sameReaction,
} from './reactionRecords';

/** The sequence that a command asks the open channel to catch up to; nothing for any other command. */
export function messageReactionCommandSeq(cmd: string, param: unknown, channel: ChannelRef): number | undefined {
  if (cmd !== 'syncMessageReaction' || !isJsonObject(param)) return undefined;
  if (param.channel_id !== channel.channelID || param.channel_type !== channel.channelType) return undefined;
  const seq = finiteNumberOf(param.seq) ?? 0;
  return seq > 0 ? seq : undefined;
}

interface ReactionSyncOptions {
  channel: ChannelRef;
  /** The reaction sequence up to which the held messages are known to be complete. */
  heldSeq(): number;
  findMessage(messageId: string): Message | undefined;
  sync(request: ReactionSyncRequest): Promise<SyncedMessageReaction[]>;
  notify(): void;
}

export interface MessageReactionSyncController {
  request(seq: number): Promise<void>;
}

/** Brings the reactions of one open conversation up to the announced sequence, with one pull at a time. */
export function createMessageReactionSyncController(options: ReactionSyncOptions): MessageReactionSyncController {
  const { channelID: channelId, channelType } = options.channel;
  let cursor = 0;
  let target = 0;
  let task: Promise<void> | undefined;

  function knownSeq(): number {
    return Math.max(cursor, options.heldSeq());
  }

  /** True when a held message changed. */
  function apply(answer: SyncedMessageReaction[]): boolean {
    let changed = false;
    for (const { messageId, channelId: itsId, channelType: itsType, ...reaction } of answer) {
      const message = itsId === channelId && itsType === channelType ? options.findMessage(messageId) : undefined;
      const held = findReaction(message?.zunoReactions, reaction);
      // Skipping older and identical states keeps the revision still, so a repeated answer causes
      // no notification.
      if (!message || isOlderReaction(reaction, held) || sameReaction(held, reaction)) continue;
      message.zunoReactions = mergeMessageReaction(message.zunoReactions, reaction);
      message.revision++;
      changed = true;
    }
    return changed;
  }

  /** True when the cursor moved. */
  async function pullUpTo(seq: number): Promise<boolean> {
    cursor = knownSeq();
    // Taken after the cursor has caught up with the held messages, so that only what this pull
    // fetched counts as progress.
    const from = cursor;
    let changed = false;
    try {
      while (cursor < seq) {
        const answer = await options.sync({ channelId, channelType, seq: cursor });
        // The call has to come first: the other way round, a change in an earlier answer would
        // keep later ones from being applied.
        changed = apply(answer) || changed;
        const reached = maxMessageReactionSeq(answer);
        // An answer that reaches no further would otherwise be asked for again without end.
        if (reached <= cursor) break;
        cursor = reached;
      }
    } finally {
      // Runs after a failure too, so that changes from the answers before it still show.
      if (changed) options.notify();
    }
    return cursor > from;
  }

  async function catchUp(): Promise<void> {
    try {
      let goal: number;
      let progressed: boolean;
      do {
        // Requests may raise the target while the pull waits. A second round follows only if this
        // one progressed and the target grew.
        goal = target;
        progressed = await pullUpTo(goal);
      } while (progressed && target > goal && knownSeq() < target);
    } finally {
      // Cleared on failure as well, or later requests would get the old rejection and start
      // nothing.
      task = undefined;
    }
  }

  return {
    request(seq) {
      if (!Number.isFinite(seq) || seq <= 0) return Promise.resolve();
      target = Math.max(target, seq);
      if (!task && knownSeq() < target) task = catchUp();
      // Callers during a pull share its promise, and with it a failure.
      return task ?? Promise.resolve();
    },
  };
}
