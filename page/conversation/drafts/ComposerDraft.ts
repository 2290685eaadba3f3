import { subscribeBus } from '@/framework/app/bus';
import { currentImRuntime } from '@/framework/im/currentImRuntime';
import { debounce } from '@/framework/timing/debounce';
import { throttle } from '@/framework/timing/throttle';
import type { ComposerLink } from '../ComposerLink';
import type { ChatComposerContext, ChatComposerHost } from '../contracts';
import { composeRecoveryStore } from '../recovery/recoveryStore';
import { sendingComposers } from '../recovery/sentFiles';
import { captureSendTarget, type ReplyState } from '../sending/sendTarget';
import type { DraftSync } from './DraftSync';

/** A program that is killed loses no more than this. */
const KEEP_EVERY_MS = 1000;
const TELL_AFTER_PAUSE_MS = 1000;

/** What the page itself holds of a chat's draft, whichever of its views it was written in. */
interface PageDraft {
  /** In the editor. All else is still being sent, or waits in the recovery store. */
  typed: string;
  /** All of it, as it was kept last. */
  kept: string;
}

const pageDrafts = new Map<string, PageDraft>();

/** Those of the views that stand. */
const openDrafts = new Set<ComposerDraft>();

/** Settles when the service has what stands in the editors. It is on its way at once, since nothing of it may stay here. */
export function tellOpenDrafts(): Promise<unknown> {
  return Promise.all([...openDrafts].map((draft) => draft.tellAll({ keepalive: true })));
}

/**
 * What a chat's composer holds, also after its view has closed. Sending empties the editor before anything has gone out,
 * so until it has, its text still belongs to the draft.
 */
export class ComposerDraft implements ChatComposerHost {
  readonly #key: string;
  readonly #sync: DraftSync;
  readonly #composer: ComposerLink;
  readonly #reply: ReplyState;
  readonly #onSent: () => void;
  /** Those of the chat that may still be sending. */
  readonly #senders: Set<ChatComposerContext>;
  readonly #keepWhileTyping = throttle(() => this.#keepHere(), KEEP_EVERY_MS);
  readonly #tellAfterPause = debounce(() => this.#tell(), TELL_AFTER_PAUSE_MS);
  /** Not kept yet. */
  #isEdited = false;

  constructor(key: string, sync: DraftSync, composer: ComposerLink, reply: ReplyState, onSent: () => void) {
    this.#key = key;
    this.#sync = sync;
    this.#composer = composer;
    this.#reply = reply;
    this.#onSent = onSent;
    this.#senders = sendingComposers(key);
  }

  /** While the view stands. Answers how to stop. */
  watch(): () => void {
    openDrafts.add(this);
    const stopFollowing = currentImRuntime().conversationManager.addConversationListener(this.#follow);
    const stopFollowingList = subscribeBus('conversation-list-refreshed', this.#follow);
    return () => {
      openDrafts.delete(this);
      stopFollowing();
      stopFollowingList();
    };
  }

  /** Without what will come back by itself if it can't be sent. */
  toRestore(): string {
    const { draft } = this.#sync;
    const page = this.#page;
    if (draft !== page.kept) Object.assign(page, { typed: draft, kept: draft });
    return page.typed;
  }

  /** Because the view closes or the page ends. */
  tellAll(options?: { keepalive: boolean }): Promise<void> {
    this.#keepHere();
    this.#tellAfterPause.cancel();
    return this.#sync.tellAll(this.#page.kept, options);
  }

  onEdit(): void {
    this.#isEdited = true;
    if (this.#composer.live) this.#senders.add(this.#composer.live);
    this.#keepWhileTyping();
    this.#tellAfterPause();
  }

  onSendSettled(isSent: boolean): void {
    this.onRecovered();
    if (isSent) this.#onSent();
  }

  onRecovered(): void {
    if (this.#composer.live) this.#isEdited = true;
    this.#tell();
  }

  /**
   * What is shown as it is kept goes on as it does elsewhere, or it would be sent a second time. An empty field stays
   * empty: a text that appears under the hands would go out with the next one.
   */
  readonly #follow = (): void => {
    const page = this.#page;
    if (this.#isEdited || !page.typed || page.typed !== page.kept) return;
    const { draft } = this.#sync;
    const { live } = this.#composer;
    // A picture that stands between the words hasn't gone with them.
    if (draft === page.kept || live?.getAttachmentFiles().length) return;
    // Another window is still writing it, and this one would tell half of it on leaving.
    if (draft && this.#sync.isHereOnly(draft)) return;
    if (this.#sync.isHereOnly(page.kept)) {
      this.onEdit();
      return;
    }
    Object.assign(page, { typed: draft, kept: draft });
    live?.restoreDraft(draft);
    if (!draft) captureSendTarget(this.#reply);
  };

  get #page(): PageDraft {
    const known = pageDrafts.get(this.#key);
    if (known) return known;
    const page = { typed: '', kept: '' };
    pageDrafts.set(this.#key, page);
    return page;
  }

  #tell(): void {
    this.#keepHere();
    this.#sync.tellDraft(this.#page.kept);
  }

  #keepHere(): void {
    this.#keepWhileTyping.cancel();
    const page = this.#page;
    for (const composer of this.#senders) {
      if (composer.pendingPreEnqueueCount() === 0) this.#senders.delete(composer);
    }
    if (this.#isEdited) page.typed = this.#composer.last?.text() ?? '';
    // Another device's draft is newer than a text that was only looked at, and a view may stay open all day.
    else if (this.#sync.draft !== page.kept) return;
    this.#isEdited = false;

    const sending = [...this.#senders].flatMap((composer) => composer.pendingPreEnqueueDrafts());
    const parts = [...composeRecoveryStore.list(this.#key), ...sending, { draftText: page.typed }];
    const text = parts.flatMap(({ draftText }) => (draftText.trim() ? draftText : [])).join('\n');
    this.#sync.keepHere(text, page.kept);
    page.kept = text;
  }
}
