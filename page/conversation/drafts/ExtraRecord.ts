import { ZERuv } from '@/framework/app/ZERuv';
import { currentImRuntime } from '@/framework/im/currentImRuntime';
import type { ConversationVM } from '@/im/conversation/ConversationVM';
import type { ListGeometry } from '@/im/conversation/listGeometry';
import { isAtEnd } from '@/im/conversation/paging/pageRules';
import { wait } from '@/im/services/wait';
import { systemClock } from '@/imClient/clock';
import { ConversationAction, type ConversationExtra, type ImConversation } from '@/imClient/records';
import { composeDraftWriteQueue } from '../recovery/draftWriteQueue';
import { answeredDraft, keepOwnDraft, OwnDraftsRecord } from './ownDrafts';
import { draftIn, forService, type OwnDrafts, withAnswer, withConfirmed, withText } from './whichDraft';

type Position = Pick<ConversationExtra, 'keepMessageSeq' | 'keepOffsetY'>;
type Extra = Position & { draft: string };

const AT_NEWEST: Position = { keepMessageSeq: 0, keepOffsetY: 0 };
/** Whoever is no further from the end has got there, though not to the last pixel. */
const NEAR_END_PX = 100;
/** What was written last on another device is stored there by then. */
const POSITION_WAITS_MS = 1300;

/** By chat, so that of several waiting writes only the last one goes out. */
const latestWrites = new Map<string, Extra>();

/** What the service keeps beside a conversation for all of the user's devices: the draft and the reading position. */
export class ExtraRecord {
  readonly #key: string;
  readonly #vm: ConversationVM;
  readonly #geometry: ListGeometry;
  readonly #record: OwnDraftsRecord;
  readonly #token = ZERuv.loginInfo.token;
  #lastListed?: ImConversation;

  constructor(key: string, vm: ConversationVM, geometry: ListGeometry) {
    this.#key = key;
    this.#vm = vm;
    this.#geometry = geometry;
    this.#record = new OwnDraftsRecord(vm.channel);
  }

  get draft(): string {
    return this.#record.shown(this.#conversation?.remoteExtra);
  }

  /** The service couldn't be told of it, or hasn't been yet, so nobody has gone on with it elsewhere. */
  isHereOnly(text: string): boolean {
    const own = this.#record.read();
    if (!own || (!own.hasFailed && own.known.includes(text))) return false;
    return draftIn(own, this.#record.space) === text;
  }

  /** On this computer alone. Only a window that has had the chat's draft in its field, as `shown`, may change it. */
  keep(text: string, shown: string): void {
    const own = this.#own;
    const { space, beside } = this.#record;
    const draft = draftIn(own, space);
    const isBeside = draft !== '' && draft !== shown;
    if (isBeside && text) beside.keep(text);
    else beside.forget();
    // The service tells of drafts together with the list of chats. Of one that isn't in it, nobody would hear again.
    const hasFailed = own.hasFailed || !this.#conversation;
    if (!isBeside && text !== draft) {
      this.#record.write({ ...withText(own, space, text), hasFailed });
      // Then nothing is left to be sent, with which the list would hear of it.
      if (text === this.#conversation?.remoteExtra.draft) this.#showInList();
    } else if (text !== shown && this.isHereOnly(shown)) {
      // What was shown beside another draft and is changed or sent now must not come back when that one goes.
      this.#record.write(own);
    }
  }

  /** Sends the draft, if the service hasn't been sent it before. */
  writeDraft(shown: string): void {
    if (forService(this.#own, this.#record.space).draft !== this.#own.known.at(-1)) void this.write(shown);
  }

  /** With `keepalive` the page is ending, and there is no time to wait for earlier writes. */
  async write(shown: string, { keepalive = false } = {}): Promise<void> {
    const own = this.#own;
    // Who writes elsewhere may have got further than is known here.
    if (draftIn(own, this.#record.space) !== shown) return;
    const { draft, sent } = forService(own, this.#record.space);
    // The service takes the position only together with a draft, and one that isn't known here would be wiped.
    if (!this.#isSameLogin || !(this.#conversation || this.#record.read())) return;
    const position = this.#position();
    const { keepMessageSeq, keepOffsetY } = this.#conversation?.remoteExtra ?? {};
    const hasMoved = position.keepMessageSeq !== keepMessageSeq || position.keepOffsetY !== keepOffsetY;
    // The service may have a newer draft by now than the one that it has confirmed.
    if (!hasMoved && own.known.every((text) => text === draft)) return;
    // What another device has made of it counts from now on, whatever becomes of this request.
    if (sent.known.length > 1 || this.#record.read()) this.#record.write(sent);
    const extra = { ...position, draft };
    latestWrites.set(this.#key, extra);
    if (this.#conversation) Object.assign(this.#conversation.remoteExtra, position);
    if (draft !== this.#conversation?.remoteExtra.draft) this.#showInList();
    const post = () => this.#post(extra, keepalive);
    const isOnlyRead = !keepalive && own.known.every((text) => text === draft);
    try {
      if (isOnlyRead) await this.#takeLatestDraft(extra);
      await (keepalive ? post() : composeDraftWriteQueue.enqueue(this.#key, post));
    } catch (error) {
      console.warn('[Conversation] persist draft failed', error);
      const kept = this.#record.read();
      if (kept) this.#record.write({ ...kept, hasFailed: true });
    }
  }

  get #own(): OwnDrafts {
    return withAnswer(this.#record.read(), answeredDraft(this.#conversation?.remoteExtra));
  }

  /** A change of space empties the list of conversations before the view closes and before its sends end. */
  get #conversation(): ImConversation | undefined {
    const { currentConversation = this.#lastListed } = this.#vm;
    // What is sent then brings the chat back, with a record that doesn't know what the service has.
    if (currentConversation && !currentConversation.remoteExtra.version && this.#lastListed)
      currentConversation.remoteExtra = this.#lastListed.remoteExtra;
    this.#lastListed = currentConversation;
    return currentConversation;
  }

  /** After a logout the refusal would start another one. */
  get #isSameLogin(): boolean {
    return ZERuv.loginInfo.isLogined() && ZERuv.loginInfo.token === this.#token;
  }

  /** A position takes a draft along, which must not wipe what was written elsewhere meanwhile. */
  async #takeLatestDraft(extra: Extra): Promise<void> {
    const { config, conversationManager } = currentImRuntime();
    const { maxExtraVersion } = conversationManager;
    const onPageEnd = () => void this.#post(extra, true).catch(() => {});
    window.addEventListener('beforeunload', onPageEnd);
    await wait(systemClock, POSITION_WAITS_MS);
    window.removeEventListener('beforeunload', onPageEnd);
    if (!this.#isSameLogin || latestWrites.get(this.#key) !== extra) return;
    // Not by a sync of the list, which may have lost this chat, and would undo other positions that still wait.
    const changed = await config.provider.syncConversationExtrasCallback?.(maxExtraVersion);
    const stored = changed?.find(({ channel }) => channel.isEqual(this.#vm.channel));
    const { remoteExtra } = this.#conversation ?? {};
    if (stored && remoteExtra && stored.version > remoteExtra.version) {
      Object.assign(remoteExtra, { draft: stored.draft, version: stored.version });
      this.#showInList();
    }
    extra.draft = this.#own.known.at(-1) ?? '';
  }

  async #post(extra: Extra, keepalive: boolean): Promise<void> {
    // Another window may have written while this one waited.
    const isLatest = () =>
      this.#isSameLogin && latestWrites.get(this.#key) === extra && this.#own.known.at(-1) === extra.draft;
    if (!isLatest()) return;
    const record = { ...extra, channel: this.#vm.channel, browseTo: 0 };
    const answer = await ZERuv.dataSource.channelDataSource.conversationExtraUpdate(record, { keepalive });
    if (!isLatest()) return;
    latestWrites.delete(this.#key);
    const [conversation, own] = [this.#conversation, this.#record.read()];
    if (!conversation) return;
    if (own) this.#record.write(withConfirmed(own, extra.draft));
    // What was asked for before may still arrive.
    if (answer?.version) conversation.remoteExtra.version = answer.version;
    const isNews = conversation.remoteExtra.draft !== extra.draft;
    Object.assign(conversation.remoteExtra, extra);
    // The chat may have left the list meanwhile.
    if (!this.#vm.currentConversation) keepOwnDraft(conversation);
    else if (isNews) this.#showInList();
  }

  #showInList(): void {
    const { currentConversation } = this.#vm;
    if (!currentConversation) return;
    currentImRuntime().conversationManager.notifyConversationListeners(currentConversation, ConversationAction.update);
  }

  #position(): Position {
    const [first, last] = [this.#geometry.firstVisibleMessage(), this.#geometry.lastVisibleMessage()];
    if (!first || !last) {
      const { keepMessageSeq, keepOffsetY } = this.#conversation?.remoteExtra ?? AT_NEWEST;
      return { keepMessageSeq, keepOffsetY };
    }
    const { pullupHasMore } = this.#vm;
    // One goes on with what follows, unless the last message is a long one that is still being read.
    const isNearEnd = !pullupHasMore && this.#geometry.distanceToEnd() <= NEAR_END_PX;
    const hasReadOn = isNearEnd && !this.#geometry.isBeingRead(last);
    if (hasReadOn || isAtEnd(this.#geometry, pullupHasMore)) return AT_NEWEST;
    return { keepMessageSeq: first.messageSeq, keepOffsetY: Math.round(this.#geometry.scrolledPast(first)) };
  }
}
