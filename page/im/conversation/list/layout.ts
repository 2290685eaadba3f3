import { getImChannelInfo } from '@/imClient/cache/channelInfo';
import { CHANNEL_TYPE_GROUP, CHANNEL_TYPE_PERSON, CHANNEL_TYPE_THREAD } from '@/imClient/channelIds';
import type { Cancel } from '@/imClient/clock';
import { type Channel, ConversationAction } from '@/imClient/records';
import type { MessageWrap } from '../../message/messageWrap';
import { isFromOtherSpace } from '../../model/spaceRules';
import type { ConversationHost } from '../conversationHost';
import { foldSessionPreviewOf } from '../foldSessionPreview';
import { DisplayList } from './displayList';
import { FOLD_GAP_SEC, type FoldSession, isFoldSessionSummaryMessage } from './foldSession';
import type { TailChange } from './messageStore';
import { type RenderItem, RenderItems } from './renderItems';

interface LayoutSource {
  loadedMessages(): readonly MessageWrap[];
  /** The newest message of the channel is among the loaded ones. */
  reachesEnd(): boolean;
}

export function supportsFolding({ channelType }: Channel): boolean {
  return channelType === CHANNEL_TYPE_GROUP || channelType === CHANNEL_TYPE_THREAD;
}

/**
 * What the view draws of the loaded messages: rows, folded sessions and, at the end, who is typing. It follows each
 * change at the edge where it happened, and starts anew only when the rules themselves have changed.
 */
export class Layout {
  /** The message after which the unread ones begin, from the next `rebuild` on; 0 for none. */
  splitAfterSeq = 0;
  readonly #host: ConversationHost;
  readonly #source: LayoutSource;
  readonly #folded = new RenderItems((row) => this.#isBotMessage(row));
  /** Who counted as a bot when the rows were folded. */
  readonly #robots = new Map<string, boolean>();
  /** Revoked while the user was looking at their session, which is not to break apart under their eyes. */
  readonly #revokedInSession = new WeakSet<MessageWrap>();
  #display: DisplayList;
  #builtFor = '';
  #typing?: MessageWrap;
  #typingIsShown = false;
  #activeSession?: FoldSession;
  #cancelExpiry?: Cancel;

  constructor(host: ConversationHost, source: LayoutSource) {
    this.#host = host;
    this.#source = source;
    this.#display = this.#emptyDisplay();
  }

  get rows(): readonly MessageWrap[] {
    return this.#display.rows;
  }

  get items(): readonly RenderItem[] {
    return this.#folded.items;
  }

  sessionWithId(sessionId: string): FoldSession | undefined {
    return this.#folded.sessionWithId(sessionId);
  }

  sessionOf(row: MessageWrap | undefined): FoldSession | undefined {
    return this.#folded.sessionOf(row);
  }

  isInSpace({ message }: MessageWrap): boolean {
    return !isFromOtherSpace(this.#host.channel, message, this.#host.env);
  }

  rebuild(): void {
    this.#update(() => this.#build());
  }

  /** For words that are prohibited only since the rows were laid out. True when that has changed them. */
  followRules(): boolean {
    const isOutdated = this.#builtFor !== this.#rulesNow();
    if (isOutdated) this.rebuild();
    return isOutdated;
  }

  /** `animate` lets a session that has only now formed play its animation. */
  followTail({ before, after }: TailChange, animate = false): void {
    this.#update(() => {
      for (const message of before.toReversed()) {
        for (let rows = this.#display.pop(message); rows > 0; rows--) this.#folded.pop();
      }
      for (const message of after) this.#push(message);
    }, animate);
  }

  followHead(older: readonly MessageWrap[]): void {
    this.#update(() => {
      const rows = this.#display.prepend(older);
      if (rows) this.#folded.replaceHead(rows);
      else this.#build();
    });
  }

  setTyping(typing: MessageWrap | undefined): void {
    this.#update(() => {
      this.#typing = typing;
    });
  }

  /** A collapsed session shows only its summary, so it opens for any other message that was asked for. */
  unfoldFor(message: MessageWrap): void {
    const session = this.sessionOf(message);
    if (session && !isFoldSessionSummaryMessage(session, message.messageSeq)) session.set({ isExpanded: true });
  }

  /** To be called before the message is marked. */
  noteRevoke(message: MessageWrap): void {
    if (this.sessionOf(message)) this.#revokedInSession.add(message);
  }

  /** A sender may be known as a bot only after their messages are shown. True when the uid is a bot's that shows. */
  recheckSender(uid: string): boolean {
    const wasRobot = this.#robots.get(uid);
    if (wasRobot === undefined) return false;
    if (wasRobot === this.#lookUpRobot(uid)) return wasRobot;
    this.rebuild();
    return true;
  }

  /** The rows may be there already, but the conversation list previews their active session only beside a view. */
  start(): void {
    this.#update(() => {});
  }

  /** Nobody would end the conversation list's preview of the active session any more, so it ends now. */
  stop(): void {
    this.setTyping(undefined);
    if (this.#activeSession) this.#endPreview();
  }

  #update(change: () => void, animate = false): void {
    this.#hideTyping();
    change();
    if (this.#builtFor !== this.#rulesNow()) this.#build();
    const formed = this.#folded.commit();
    const active = this.#findActiveSession();
    if (active !== this.#activeSession) this.#activeSession?.set({ isActive: false });
    this.#activeSession = active;
    active?.set({ isActive: true });
    if (animate && this.#host.isOpen() && active?.count === 2 && formed.has(active))
      active.set({ shouldMergeFlash: true, shouldAppear: true });
    this.#showTyping();
    const located = [...formed].flatMap(({ messages }) => messages.filter(({ locateRemind }) => locateRemind));
    for (const message of located) this.unfoldFor(message);
    this.#publishActiveSession();
  }

  #build(): void {
    this.#builtFor = this.#rulesNow();
    this.#robots.clear();
    this.#folded.clear();
    this.#display = this.#emptyDisplay();
    for (const message of this.#source.loadedMessages()) this.#push(message);
  }

  #push(message: MessageWrap): void {
    for (const row of this.#display.push(message)) this.#folded.push(row);
  }

  #emptyDisplay(): DisplayList {
    return new DisplayList({
      isInSpace: (message) => this.isInSpace(message),
      mask: (content) => this.#host.env.prohibitwords.maskContent(content),
      splitAfterSeq: this.splitAfterSeq,
    });
  }

  #rulesNow(): string {
    const { currentSpaceId, prohibitwords } = this.#host.env;
    return `${currentSpaceId}/${prohibitwords.revision}`;
  }

  #isBotMessage(row: MessageWrap): boolean {
    if (!supportsFolding(this.#host.channel) || !row.fromUID || row.send) return false;
    if (row.revoke && !this.#revokedInSession.has(row)) return false;
    const isRobot = this.#robots.get(row.fromUID) ?? this.#lookUpRobot(row.fromUID);
    this.#robots.set(row.fromUID, isRobot);
    return isRobot;
  }

  #lookUpRobot(uid: string): boolean {
    const person = { channelID: uid, channelType: CHANNEL_TYPE_PERSON };
    return getImChannelInfo(this.#host.env.im, person)?.orgData.robot === 1;
  }

  #findActiveSession(): FoldSession | undefined {
    const last = this.#folded.lastSession;
    return last && this.#source.reachesEnd() && this.#ageOf(last) < FOLD_GAP_SEC ? last : undefined;
  }

  #ageOf({ lastMessage }: FoldSession): number {
    return Math.floor(this.#host.env.clock.now() / 1000) - lastMessage.timestamp;
  }

  #publishActiveSession(): void {
    const { channel, env } = this.#host;
    const active = this.#activeSession;
    const previews = foldSessionPreviewOf(env.im);
    this.#cancelExpiry?.();
    if (!active || !this.#host.isOpen()) {
      previews.delete(channel.getChannelKey());
      return;
    }
    const { participants, count } = active;
    previews.set(channel.getChannelKey(), { participants, count });
    // A sender's clock may be far ahead; the wait stays within what a timer can count.
    const secondsLeft = FOLD_GAP_SEC - Math.max(0, this.#ageOf(active));
    this.#cancelExpiry = env.clock.after(secondsLeft * 1000, () => this.#expire());
  }

  #expire(): void {
    this.start();
    this.#host.notify();
    if (!this.#activeSession) this.#endPreview();
  }

  #endPreview(): void {
    const { channel, env } = this.#host;
    const { conversationManager } = env.im;
    foldSessionPreviewOf(env.im).delete(channel.getChannelKey());
    const conversation = this.#host.conversation();
    if (conversation) conversationManager.notifyConversationListeners(conversation, ConversationAction.update);
  }

  #showTyping(): void {
    const typing = this.#typing;
    if (!typing || !this.#source.reachesEnd()) return;
    this.#typingIsShown = true;
    this.#display.pushRow(typing);
    if (this.#activeSession && this.#lookUpRobot(typing.fromUID)) this.#activeSession.set({ typing });
    else this.#folded.items.push({ type: 'message', message: typing });
  }

  #hideTyping(): void {
    if (!this.#typingIsShown) return;
    this.#typingIsShown = false;
    this.#display.popRow();
    if (this.#activeSession?.typing) this.#activeSession.set({ typing: undefined });
    else this.#folded.items.pop();
  }
}
