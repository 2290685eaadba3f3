import { ZERuv } from '@/framework/app/ZERuv';
import { currentImRuntime } from '@/framework/im/currentImRuntime';
import { safeLocalStorage } from '@/framework/session/safeStorage';
import type { ConversationVM } from '@/im/conversation/ConversationVM';
import type { ListGeometry } from '@/im/conversation/listGeometry';
import { ConversationAction, type ConversationExtra, type ImConversation } from '@/imClient/records';
import { composeDraftWriteQueue } from '../recovery/draftWriteQueue';
import { forgetDraft, keepDraft, keptDraft } from './keptDrafts';

type Position = Pick<ConversationExtra, 'keepMessageSeq' | 'keepOffsetY'>;
type Extra = Position & { draft: string };

/** It outlives the program, which may be quit right after the last word and then doesn't wait for the service. */
const KEPT_IN = safeLocalStorage;

const AT_NEWEST: Position = { keepMessageSeq: 0, keepOffsetY: 0 };

/**
 * Drafts that the service is not known to have. The conversation's record is no safe place for them: a sync may
 * replace it at any time, and a chat without messages has none.
 */
const unconfirmed = new Map<string, Extra>();

/** What the service keeps beside a conversation for all of the user's devices: the draft and the reading position. */
export class ExtraRecord {
  readonly #key: string;
  readonly #vm: ConversationVM;
  readonly #geometry: ListGeometry;
  readonly #token = ZERuv.loginInfo.token;
  #lastListed?: ImConversation;

  constructor(key: string, vm: ConversationVM, geometry: ListGeometry) {
    this.#key = key;
    this.#vm = vm;
    this.#geometry = geometry;
  }

  get draft(): string {
    const kept = keptDraft(this.#key, KEPT_IN);
    return unconfirmed.get(this.#key)?.draft ?? (kept?.replaces === this.#listedDraft ? kept.draft : this.#listedDraft);
  }

  /** The service takes the position only together with a draft, and one that isn't known here would be wiped. */
  writePosition(options?: { keepalive: boolean }): void {
    if (this.#conversation || unconfirmed.has(this.#key)) this.write(this.draft, options);
  }

  /** With `keepalive` the page is ending, and there is no time to wait for earlier writes. */
  write(draft: string, { keepalive = false } = {}): void {
    this.#keep(draft);
    if (!this.#isSameLogin) return;
    const extra = { ...this.#position(), draft };
    unconfirmed.set(this.#key, extra);
    this.#mirror(extra);
    const post = () => this.#post(extra, keepalive);
    const written = keepalive ? post() : composeDraftWriteQueue.enqueue(this.#key, post);
    written.catch((error) => console.warn('[Conversation] persist draft failed', error));
  }

  /** A change of space empties the list of conversations before the view closes and before its sends end. */
  get #conversation(): ImConversation | undefined {
    this.#lastListed = this.#vm.currentConversation ?? this.#lastListed;
    return this.#lastListed;
  }

  get #listedDraft(): string {
    return this.#conversation?.remoteExtra.draft ?? '';
  }

  #keep(draft: string): void {
    // While a write is open, the conversation's record shows that one and not the service's.
    const earlier = unconfirmed.has(this.#key) ? keptDraft(this.#key, KEPT_IN) : undefined;
    const replaces = earlier?.replaces ?? this.#listedDraft;
    if (draft === replaces) forgetDraft(this.#key, KEPT_IN);
    else keepDraft(this.#key, { draft, replaces }, KEPT_IN);
  }

  /** After a logout the refusal would start another one. */
  get #isSameLogin(): boolean {
    return ZERuv.loginInfo.isLogined() && ZERuv.loginInfo.token === this.#token;
  }

  async #post(extra: Extra, keepalive: boolean): Promise<void> {
    const isLatest = () => this.#isSameLogin && unconfirmed.get(this.#key) === extra;
    if (!isLatest()) return;
    const record = { ...extra, channel: this.#vm.channel, browseTo: 0 };
    await ZERuv.dataSource.channelDataSource.conversationExtraUpdate(record, { keepalive });
    if (!isLatest() || !this.#mirror(extra)) return;
    unconfirmed.delete(this.#key);
    forgetDraft(this.#key, KEPT_IN);
  }

  /** False when the conversation has no record yet. */
  #mirror(extra: Extra): boolean {
    const conversation = this.#conversation;
    if (!conversation) return false;
    const showsOtherDraft = conversation.remoteExtra.draft !== extra.draft;
    Object.assign(conversation.remoteExtra, extra);
    if (showsOtherDraft && conversation === this.#vm.currentConversation) {
      currentImRuntime().conversationManager.notifyConversationListeners(conversation, ConversationAction.update);
    }
    return true;
  }

  #position(): Position {
    const visible = this.#geometry.visibleMessages();
    const [first, last] = [visible[0], visible.at(-1)];
    if (!first || !last) {
      const { keepMessageSeq, keepOffsetY } = this.#conversation?.remoteExtra ?? AT_NEWEST;
      return { keepMessageSeq, keepOffsetY };
    }
    const newestSeq = this.#vm.lastMessage?.messageSeq ?? 0;
    if (!this.#vm.showScrollToBottomBtn || last.messageSeq >= newestSeq) return AT_NEWEST;
    return { keepMessageSeq: first.messageSeq, keepOffsetY: Math.round(this.#geometry.scrolledPast(first)) };
  }
}
