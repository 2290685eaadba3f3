import type { Cancel } from '@/imClient/clock';
import { type MessageContent, textOf } from '@/imClient/contents';
import type { CommandMessage, MessageExtra, MessageReactionRecord } from '@/imClient/records';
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
import { wait } from '../../services/wait';
import type { ConversationHost } from '../conversationHost';
import { quotedIdOf } from '../list/messageStore';
import type { Page, Timeline } from '../list/timeline';
import { isCardEdit } from './progressCard';
import type { ProgressFallback } from './progressFallback';

/** A bot may edit its message several times a second, so no request follows right after another. */
const PAUSE_MS = 500;
const PAUSE_WHILE_LEFT_MS = 30_000;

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
  /** What the messages that have changed say now; a recalled one nothing. Whatever quotes one says the same. */
  readonly #saidNow = new Map<string, MessageContent | undefined>();
  /** Up to these the held messages are complete. A further page doesn't move them: it knows only of its own. */
  #extraVersion = 0;
  #reactionSeq = 0;
  #life = new AbortController();
  /** Present while edits are not asked for. */
  #cancelPause?: Cancel;
  #isOutdated = false;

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

  /** Asks for the edits that were put off: somebody looks again, or the pause is over. */
  resume(): void {
    this.#cancelPause?.();
    this.#cancelPause = undefined;
    if (this.#isOutdated) this.#onEdit();
  }

  stop(): void {
    this.#cancelPause?.();
    this.#life.abort();
    this.#life = new AbortController();
  }

  onCommand({ content: { cmd, param }, channel, fromUID }: CommandMessage): void {
    const isHere = this.#host.channel.isEqual(channel);
    if (cmd === 'messageRevoke') this.#onRevoke(textOf(param.message_id), fromUID, isHere);
    else if (cmd === 'syncMessageExtra' && isHere) this.#onEdit();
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
    this.#noteListed(page.messages.map(({ remoteExtra }) => remoteExtra));
  }

  /** What has changed in a message can be heard before the message itself. */
  catchUpOn(message: MessageWrap): void {
    const { extra, revoker, reactions = [] } = this.#heard.get(message.messageID) ?? {};
    if (extra) this.#setExtra(message, extra);
    if (revoker !== undefined) this.#markRevoked(message, revoker);
    const record = message.message;
    for (const reaction of reactions) record.zunoReactions = mergeMessageReaction(record.zunoReactions, reaction);
    this.#progress.catchUpOn(message);
    this.#noteSaid(message.messageID, message.remoteExtra);
    this.#quoteAnew(message);
  }

  applyExtras(extras: readonly MessageExtra[]): void {
    for (const extra of extras) {
      const heard = this.#heardOf(extra.messageID);
      const message = this.#find(extra.messageID);
      const heldVersion = Math.max(heard.extra?.extraVersion ?? 0, message?.remoteExtra.extraVersion ?? 0);
      if (extra.extraVersion < heldVersion) continue;
      heard.extra = extra;
      this.#noteSaid(extra.messageID, extra);
      if (message) this.#setExtra(message, extra);
      if (message && isCardEdit(extra)) this.#progress.noteEdit(message);
    }
    this.#noteListed(extras);
    if (extras.length > 0) this.#host.notify();
  }

  #noteListed(extras: readonly MessageExtra[]): void {
    this.#host.env.im.conversationManager.noteEdits(this.#host.channel, extras);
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
    if (!message && !isHere) return;
    this.#heardOf(messageId).revoker = revoker;
    this.#noteSaid(messageId, { revoke: true });
    if (message) this.#markRevoked(message, revoker);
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

  /** A recall is for good, whatever was written before and is heard after it. */
  #noteSaid(messageId: string, { revoke, contentEdit }: Pick<MessageExtra, 'revoke' | 'contentEdit'>): void {
    const isRecalled = this.#saidNow.has(messageId) && !this.#saidNow.get(messageId);
    if (isRecalled || !(revoke || contentEdit)) return;
    this.#host.env.prohibitwords.maskContent(contentEdit);
    this.#saidNow.set(messageId, revoke ? undefined : contentEdit);
    const { loaded, pending } = this.#timeline;
    for (const store of [loaded, pending]) store.byQuotedId.get(messageId)?.forEach(this.#quoteAnew);
  }

  readonly #quoteAnew = (quoting: MessageWrap): void => {
    const quotedId = quotedIdOf(quoting);
    if (!quotedId || !this.#saidNow.has(quotedId)) return;
    const said = this.#saidNow.get(quotedId);
    const { reply, contentObj } = quoting.content;
    if (reply) {
      if (said === reply.content || (said && isFlameContent(reply.content))) return;
      reply.content = said;
    } else {
      const content = said?.conversationDigest ?? '';
      // A thread's card has no words for what burns after reading, and gets none.
      if (!contentObj?.content || contentObj.content === content) return;
      quoting.message.content = this.#host.env.im.contents.decode({ ...contentObj, content });
    }
    quoting.touch();
  };

  #onEdit(): void {
    this.#isOutdated = this.#cancelPause !== undefined;
    if (this.#isOutdated) return;
    this.#syncExtras();
    if (this.#host.isOpen()) return;
    this.#cancelPause = this.#host.env.clock.after(PAUSE_WHILE_LEFT_MS, () => this.resume());
  }

  #syncExtras(): void {
    const { channel, env } = this.#host;
    const { signal } = this.#life;
    this.#pull('syncMessageExtras', () =>
      this.#extraSyncs.run('', async () => {
        signal.throwIfAborted();
        const extras = await env.im.chatManager.syncMessageExtras(channel, this.#extraVersion);
        for (const { extraVersion } of extras) this.#extraVersion = Math.max(this.#extraVersion, extraVersion);
        this.applyExtras(extras);
        await wait(env.clock, PAUSE_MS, signal);
      }),
    );
  }

  #syncReactions(seq: number | undefined): void {
    if (seq === undefined || !this.#host.env.canReadReactions()) return;
    this.#pull('syncMessageReaction', () => this.#reactions.request(seq));
  }

  /** The service tells of a change only once, so a pull that fails is made again. */
  #pull(name: string, pull: () => Promise<void>): void {
    const { signal } = this.#life;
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
