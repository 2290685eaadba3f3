import { ZERuv } from '@/framework/app/ZERuv';
import { currentImRuntime } from '@/framework/im/currentImRuntime';
import type { ConversationVM } from '@/im/conversation/ConversationVM';
import type { ListGeometry } from '@/im/conversation/listGeometry';
import { ConversationAction, type ConversationExtra } from '@/imClient/records';
import { composeDraftWriteQueue } from '../recovery/draftWriteQueue';

type Position = Pick<ConversationExtra, 'keepMessageSeq' | 'keepOffsetY'>;
type Extra = Position & { draft: string };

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

  constructor(key: string, vm: ConversationVM, geometry: ListGeometry) {
    this.#key = key;
    this.#vm = vm;
    this.#geometry = geometry;
  }

  get draft(): string {
    return unconfirmed.get(this.#key)?.draft ?? this.#vm.draft();
  }

  /** With `keepalive` the page is ending, and there is no time to wait for earlier writes. */
  write(draft: string, { keepalive = false } = {}): void {
    if (!this.#isSameLogin) return;
    const extra = { ...this.#position(), draft };
    unconfirmed.set(this.#key, extra);
    this.#mirror(extra);
    const post = () => this.#post(extra, keepalive);
    const written = keepalive ? post() : composeDraftWriteQueue.enqueue(this.#key, post);
    written.catch((error) => console.warn('[Conversation] persist draft failed', error));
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
    if (isLatest() && this.#mirror(extra)) unconfirmed.delete(this.#key);
  }

  /** False when the conversation has no record yet. */
  #mirror(extra: Extra): boolean {
    const conversation = this.#vm.currentConversation;
    if (!conversation) return false;
    const showsOtherDraft = conversation.remoteExtra.draft !== extra.draft;
    Object.assign(conversation.remoteExtra, extra);
    if (showsOtherDraft) {
      currentImRuntime().conversationManager.notifyConversationListeners(conversation, ConversationAction.update);
    }
    return true;
  }

  #position(): Position {
    const visible = this.#geometry.visibleMessages();
    const [first, last] = [visible[0], visible.at(-1)];
    if (!first || !last) {
      const { keepMessageSeq, keepOffsetY } = this.#vm.currentConversation?.remoteExtra ?? AT_NEWEST;
      return { keepMessageSeq, keepOffsetY };
    }
    const newestSeq = this.#vm.lastMessage?.messageSeq ?? 0;
    if (!this.#vm.showScrollToBottomBtn || last.messageSeq >= newestSeq) return AT_NEWEST;
    return { keepMessageSeq: first.messageSeq, keepOffsetY: Math.round(this.#geometry.scrolledPast(first)) };
  }
}
