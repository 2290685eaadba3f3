// A chat's draft lies in its field, on this computer and on the service, which has it for all of the user's devices.
//
//   keepHere   on this computer: each second while somebody types, and before the service is told
//   tellDraft  the service, if the draft is news to it: after a pause, and when a message has gone out or come back
//   tellAll    the service, also if only the reading position is: when the view closes, the page ends or the user signs out
//
// Either way it is told both, since it takes the position only together with a draft.
import { ZERuv } from '@/framework/app/ZERuv';
import { currentImRuntime } from '@/framework/im/currentImRuntime';
import type { ConversationVM } from '@/im/conversation/ConversationVM';
import type { ListGeometry } from '@/im/conversation/listGeometry';
import { wait } from '@/im/services/wait';
import { systemClock } from '@/imClient/clock';
import { ConversationAction, type ImConversation } from '@/imClient/records';
import { composeDraftWriteQueue } from '../recovery/draftWriteQueue';
import { answeredDraft, keepOwnDraft, OwnDraftsRecord } from './ownDrafts';
import { type Position, readingPosition } from './readingPosition';
import { draftIn, forService, type OwnDrafts, withAnswer, withConfirmed, withText } from './whichDraft';

type Extra = Position & { draft: string };

/** What was written last on another device is stored there by then. */
const POSITION_WAITS_MS = 1300;

/** By chat, so that of several that wait only the last one goes out. */
const latestExtras = new Map<string, Extra>();

/** Keeps this computer and the service in step with what becomes of a chat's draft. */
export class DraftSync {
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
    return this.#record.shown(this.#adoptConversation()?.remoteExtra);
  }

  /** The service couldn't be told of it, or hasn't been yet, so nobody has gone on with it elsewhere. */
  isHereOnly(text: string): boolean {
    const own = this.#record.read();
    if (!own || (!own.hasFailed && own.known.includes(text))) return false;
    return draftIn(own, this.#record.space) === text;
  }

  /** Only a window that has had the chat's draft in its field, as `shown`, may change it. */
  keepHere(text: string, shown: string): void {
    const own = this.#readOwn();
    const conversation = this.#adoptConversation();
    const { space, beside } = this.#record;
    const draft = draftIn(own, space);
    const isBeside = draft !== '' && draft !== shown;
    if (isBeside && text) beside.keep(text);
    else beside.forget();
    // The service tells of drafts together with the list of chats. Of one that isn't in it, nobody would hear again.
    const hasFailed = own.hasFailed || !conversation;
    if (!isBeside && text !== draft) {
      this.#record.keep({ ...withText(own, space, text), hasFailed });
      // Then nothing is left to be sent, with which the list would hear of it.
      if (text === conversation?.remoteExtra.draft) this.#showInList();
    } else if (text !== shown && this.isHereOnly(shown)) {
      // What was shown beside another draft and is changed or sent now must not come back when that one goes.
      this.#record.keep(own);
    }
  }

  /** Unless the service has been told of it before. */
  tellDraft(shown: string): void {
    const own = this.#readOwn();
    if (forService(own, this.#record.space).draft !== own.known.at(-1)) void this.tellAll(shown);
  }

  /** With `keepalive` the page is ending, and there is no time to wait for what was told earlier. */
  async tellAll(shown: string, { keepalive = false } = {}): Promise<void> {
    const own = this.#readOwn();
    // Who writes elsewhere may have got further than is known here.
    if (draftIn(own, this.#record.space) !== shown) return;
    const conversation = this.#adoptConversation();
    // A draft that isn't known here would be wiped.
    if (!this.#isSameLogin || !(conversation || this.#record.read())) return;

    const { draft, sent } = forService(own, this.#record.space);
    const isKnown = own.known.every((text) => text === draft);
    const stored = conversation?.remoteExtra;
    const position = readingPosition(this.#vm, this.#geometry, stored);
    const hasMoved = position.keepMessageSeq !== stored?.keepMessageSeq || position.keepOffsetY !== stored?.keepOffsetY;
    // The service may have a newer draft by now than the one that it has confirmed.
    if (!hasMoved && isKnown) return;
    // What another device has made of it counts from now on, whatever becomes of this request.
    if (sent.known.length > 1 || this.#record.read()) this.#record.keep(sent);
    const extra = { ...position, draft };
    latestExtras.set(this.#key, extra);
    if (stored) Object.assign(stored, position);
    if (draft !== stored?.draft) this.#showInList();

    const post = () => this.#post(extra, keepalive);
    try {
      if (isKnown && !keepalive) await this.#takeLatestDraft(extra);
      await (keepalive ? post() : composeDraftWriteQueue.enqueue(this.#key, post));
    } catch (error) {
      console.warn('[Conversation] persist draft failed', error);
      const kept = this.#record.read();
      if (kept) this.#record.keep({ ...kept, hasFailed: true });
    }
  }

  #readOwn(): OwnDrafts {
    return withAnswer(this.#record.read(), answeredDraft(this.#adoptConversation()?.remoteExtra));
  }

  /**
   * The chat as it is listed. A change of space empties the list before the view closes and before its sends end. What is
   * sent then brings the chat back with a new record, which here gets what is known of the service's.
   */
  #adoptConversation(): ImConversation | undefined {
    const { currentConversation = this.#lastListed } = this.#vm;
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
    if (!this.#isSameLogin || latestExtras.get(this.#key) !== extra) return;
    // Not by a sync of the list, which may have lost this chat, and would undo other positions that still wait.
    const changed = await config.provider.syncConversationExtrasCallback?.(maxExtraVersion);
    if (!this.#isSameLogin) return;
    const stored = changed?.find(({ channel }) => channel.isEqual(this.#vm.channel));
    const { remoteExtra } = this.#adoptConversation() ?? {};
    if (stored && remoteExtra && stored.version > remoteExtra.version) {
      Object.assign(remoteExtra, { draft: stored.draft, version: stored.version });
      this.#showInList();
    }
    const own = this.#readOwn();
    // Kept here too, or the older text would count again once the service has confirmed this one. But a slow answer may
    // itself be older than what another window has told meanwhile.
    if (this.#record.read()?.known.at(-1) === extra.draft) this.#record.keep(own);
    extra.draft = own.known.at(-1) ?? '';
  }

  async #post(extra: Extra, keepalive: boolean): Promise<void> {
    // Another window may have told something else while this one waited.
    const isLatest = () =>
      this.#isSameLogin && latestExtras.get(this.#key) === extra && this.#readOwn().known.at(-1) === extra.draft;
    if (!isLatest()) return;
    const record = { ...extra, channel: this.#vm.channel, browseTo: 0 };
    const answer = await ZERuv.dataSource.channelDataSource.conversationExtraUpdate(record, { keepalive });
    if (!isLatest()) return;
    latestExtras.delete(this.#key);
    const [conversation, own] = [this.#adoptConversation(), this.#record.read()];
    if (!conversation) return;
    if (own) this.#record.keep(withConfirmed(own, extra.draft));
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
}
