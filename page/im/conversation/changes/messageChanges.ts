import { textOf } from '@/imClient/contents';
import { lastMessagesOf } from '@/imClient/lastMessages';
import {
  type CommandMessage,
  ConversationAction,
  type MessageExtra,
  type MessageReactionRecord,
} from '@/imClient/records';
import { SerialRuns } from '@/imClient/serialRuns';
import { isFlameContent } from '../../message/flame';
import type { MessageWrap } from '../../message/messageWrap';
import { MessageReactionService, type ReactionSyncRequest } from '../../reactions/messageReactionService';
import { maxMessageReactionSeq, mergeMessageReaction } from '../../reactions/reactionRecords';
import {
  createMessageReactionSyncController,
  type MessageReactionSyncController,
  messageReactionCommandSeq,
} from '../../reactions/reactionSync';
import { insist } from '../../services/insist';
import type { ConversationHost } from '../conversationHost';
import type { Page, Timeline } from '../list/timeline';
import { isCardEdit } from './progressCard';
import type { ProgressFallback } from './progressFallback';

/** What has been heard of one message. */
interface Heard {
  revoker?: string;
  extra?: MessageExtra;
  reactions?: MessageReactionRecord[];
  isDeleted?: boolean;
}

/**
 * Applies what happens to stored messages: revokes, edits, receipts, reactions. Each change is also remembered,
 * because a page that is under way may hold the message as it was before, and nobody would tell of the change again.
 */
export class MessageChanges {
  readonly #host: ConversationHost;
  readonly #timeline: Timeline;
  readonly #progress: ProgressFallback;
  readonly #reactions: MessageReactionSyncController;
  readonly #extraSyncs = new SerialRuns();
  readonly #heard = new Map<string, Heard>();
  /** Up to these the held messages are complete. A further page doesn't move them: it knows only of its own. */
  #extraVersion = 0;
  #reactionSeq = 0;
  #view = new AbortController();

  constructor(host: ConversationHost, timeline: Timeline, progress: ProgressFallback) {
    this.#host = host;
    this.#timeline = timeline;
    this.#progress = progress;
    this.#reactions = createMessageReactionSyncController({
      channel: host.channel,
      heldSeq: () => this.#reactionSeq,
      findMessage: (messageId) => this.#find(messageId)?.message,
      sync: (request) => this.#fetchReactions(request),
      notify: () => host.notify(),
    });
  }

  stop(): void {
    this.#view.abort();
    this.#view = new AbortController();
  }

  onCommand({ content: { cmd, param }, channel, fromUID }: CommandMessage): void {
    const isHere = this.#host.channel.isEqual(channel);
    if (cmd === 'messageRevoke') this.#onRevoke(textOf(param.message_id), fromUID, isHere);
    else if (cmd === 'syncMessageExtra' && isHere) this.#syncExtras();
    else this.#syncReactions(messageReactionCommandSeq(cmd, param, this.#host.channel));
  }

  noteDeleted(messageId: string): void {
    if (messageId) this.#heardOf(messageId).isDeleted = true;
  }

  isDeleted(messageId: string): boolean {
    return this.#heard.get(messageId)?.isDeleted ?? false;
  }

  /** Brings a page that is about to enter the list up to date. */
  catchUp(page: Page, isWhole: boolean): void {
    page.messages = page.messages.filter(({ messageID }) => !this.isDeleted(messageID));
    for (const message of page.messages) {
      const record = message.message;
      if (isWhole) {
        this.#extraVersion = Math.max(this.#extraVersion, record.remoteExtra.extraVersion);
        this.#reactionSeq = Math.max(this.#reactionSeq, maxMessageReactionSeq(record.zunoReactions));
      }
      this.catchUpOn(message);
    }
    this.#updateListed(page.messages.map(({ remoteExtra }) => remoteExtra));
  }

  /** What has changed in a message can be heard before the message itself. */
  catchUpOn(message: MessageWrap): void {
    const { extra, revoker, reactions = [] } = this.#heard.get(message.messageID) ?? {};
    if (extra) this.#setExtra(message, extra);
    if (revoker !== undefined) this.#markRevoked(message, revoker);
    const record = message.message;
    for (const reaction of reactions) record.zunoReactions = mergeMessageReaction(record.zunoReactions, reaction);
  }

  applyExtras(extras: readonly MessageExtra[]): void {
    for (const extra of extras) {
      const heard = this.#heardOf(extra.messageID);
      const message = this.#find(extra.messageID);
      const heldVersion = Math.max(heard.extra?.extraVersion ?? 0, message?.remoteExtra.extraVersion ?? 0);
      if (extra.extraVersion < heldVersion) continue;
      heard.extra = extra;
      this.#updateQuotes(extra);
      if (message) this.#setExtra(message, extra);
      if (message && isCardEdit(extra)) this.#progress.noteEdit(message);
    }
    this.#updateListed(extras);
    if (extras.length > 0) this.#host.notify();
  }

  #find(messageId: string): MessageWrap | undefined {
    return this.#timeline.find((store) => store.byId.get(messageId));
  }

  #heardOf(messageId: string): Heard {
    const heard = this.#heard.get(messageId) ?? {};
    this.#heard.set(messageId, heard);
    return heard;
  }

  #onRevoke(messageId: string, revoker: string, isHere: boolean): void {
    const message = this.#find(messageId);
    if (message || isHere) this.#heardOf(messageId).revoker = revoker;
    if (!message) return;
    this.#markRevoked(message, revoker);
    this.#host.notify();
  }

  #markRevoked(message: MessageWrap, revoker: string | undefined): void {
    this.#timeline.layout.noteRevoke(message);
    message.revoke = true;
    message.revoker = revoker;
  }

  #setExtra(message: MessageWrap, extra: MessageExtra): void {
    const held = message.remoteExtra;
    if (extra.extraVersion < held.extraVersion) return;
    this.#host.env.prohibitwords.maskContent(extra.contentEdit);
    message.message.remoteExtra = extra;
    // A revoke comes as a command without a version, so an extra that was read before it must not undo it.
    if (held.revoke || extra.revoke) this.#markRevoked(message, extra.revoker ?? held.revoker);
    message.resetParts();
  }

  /** The list of chats holds a record of its own of the last message, and hears of no edit. */
  #updateListed(extras: readonly MessageExtra[]): void {
    const { channel, env } = this.#host;
    const { conversationManager } = env.im;
    const conversation = conversationManager.findConversation(channel);
    if (!conversation) return;
    for (const last of lastMessagesOf(conversation)) {
      const extra = extras.find(({ messageID, isEdit }) => isEdit && messageID === last.messageID);
      if (!extra || last.remoteExtra.revoke) continue;
      if (extra !== last.remoteExtra && extra.extraVersion <= last.remoteExtra.extraVersion) continue;
      last.remoteExtra = extra;
      last.revision++;
      conversationManager.notifyConversationListeners(conversation, ConversationAction.update);
    }
  }

  #updateQuotes({ messageID, isEdit, contentEdit }: MessageExtra): void {
    if (!isEdit || !contentEdit) return;
    const { loaded, pending } = this.#timeline;
    for (const quoting of [loaded, pending].flatMap((store) => store.byQuotedId.get(messageID) ?? [])) {
      const { reply } = quoting.content;
      if (reply && !isFlameContent(reply.content)) reply.content = contentEdit;
      quoting.touch();
    }
  }

  #syncExtras(): void {
    const { channel, env } = this.#host;
    this.#pull('syncMessageExtras', () =>
      this.#extraSyncs.run('', async () => {
        const extras = await env.im.chatManager.syncMessageExtras(channel, this.#extraVersion);
        for (const { extraVersion } of extras) this.#extraVersion = Math.max(this.#extraVersion, extraVersion);
        this.applyExtras(extras);
      }),
    );
  }

  #syncReactions(seq: number | undefined): void {
    if (seq === undefined || !this.#host.env.canReadReactions()) return;
    this.#pull('syncMessageReaction', () => this.#reactions.request(seq));
  }

  /** The service tells of a change only once, so a pull that fails is made again while the view is there. */
  #pull(name: string, pull: () => Promise<void>): void {
    const { signal } = this.#view;
    insist(this.#host.env.clock, pull, signal).catch((failure) => {
      if (!signal.aborted) console.error(`[ConversationVM] ${name} failed:`, failure);
    });
  }

  async #fetchReactions(request: ReactionSyncRequest) {
    const answer = await new MessageReactionService(this.#host.env.api).sync(request);
    for (const { messageId, channelId: _id, channelType: _type, ...reaction } of answer) {
      const heard = this.#heardOf(messageId);
      heard.reactions = mergeMessageReaction(heard.reactions, reaction);
    }
    return answer;
  }
}
