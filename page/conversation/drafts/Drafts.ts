import { subscribeBus } from '@/framework/app/bus';
import { currentImRuntime } from '@/framework/im/currentImRuntime';
import type { UnfinishedWork } from '@/framework/leaving/places';
import { debounce } from '@/framework/timing/debounce';
import { throttle } from '@/framework/timing/throttle';
import type { ComposerLink } from '../ComposerLink';
import { isThere } from '../composer/parts/standIn';
import type { ChatComposerContext, ChatComposerHost } from '../contracts';
import { keepFiles } from '../recovery/keptFiles';
import { composeRecoveryStore } from '../recovery/recoveryStore';
import { captureSendTarget, type ReplyState } from '../sending/sendTarget';
import type { ExtraRecord } from './ExtraRecord';

/** A program that is killed loses no more than this. */
const KEEP_EVERY_MS = 1000;
const SAVE_AFTER_PAUSE_MS = 1000;

/** What the page itself holds of a chat's draft, whichever of its views it was written in. */
interface PageDraft {
  /** In the editor. All else is still being sent, or waits in the recovery store. */
  typed: string;
  /** All of it, as it was stored last. */
  stored: string;
  /** Those that may be sending. */
  readonly composers: Set<ChatComposerContext>;
}

const pageDrafts = new Map<string, PageDraft>();

/** Files that go out, or come back to their chat, without its view but not without the page. */
export const sentFiles: UnfinishedWork = {
  name: 'base.leaving.files',
  isUnfinished: () => [...pageDrafts.keys()].some((key) => sentFilesOf(key).length > 0),
  keep: () => Promise.all([...pageDrafts.keys()].map((key) => keepFiles(key, sentFilesOf(key).filter(isThere)))),
};

function sentFilesOf(key: string): File[] {
  const waiting = composeRecoveryStore.list(key).flatMap((rest) => [...rest.inlineAttachments, ...rest.topAttachments]);
  const composers = [...(pageDrafts.get(key)?.composers ?? [])];
  return [...waiting.map(({ file }) => file), ...composers.flatMap((composer) => composer.sendingFiles())];
}

/** Those of the views that stand. */
const openDrafts = new Set<Drafts>();

/** Settles when the service has what stands in the editors. It is on its way at once, since nothing of it may stay here. */
export function storeOpenDrafts(): Promise<unknown> {
  return Promise.all([...openDrafts].map((drafts) => drafts.save({ keepalive: true })));
}

/**
 * Keeps the stored draft in step with the page, also after the view has closed. Sending empties the editor before
 * anything has gone out, so until it has, its text still counts.
 */
export class Drafts implements ChatComposerHost {
  readonly #key: string;
  readonly #extra: ExtraRecord;
  readonly #composer: ComposerLink;
  readonly #replyBar: ReplyState;
  readonly #onSent: () => void;
  readonly #keepWhileTyping = throttle(() => this.#keep(), KEEP_EVERY_MS);
  readonly #saveAfterPause = debounce(() => this.#save(), SAVE_AFTER_PAUSE_MS);
  /** Not stored yet. */
  #isEdited = false;

  constructor(key: string, extra: ExtraRecord, composer: ComposerLink, replyBar: ReplyState, onSent: () => void) {
    this.#key = key;
    this.#extra = extra;
    this.#composer = composer;
    this.#replyBar = replyBar;
    this.#onSent = onSent;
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
    const { draft } = this.#extra;
    const page = this.#page;
    if (draft !== page.stored) Object.assign(page, { typed: draft, stored: draft });
    return page.typed;
  }

  /** Stores draft and position, because the view closes or the page ends. */
  save(options?: { keepalive: boolean }): Promise<void> {
    this.#keep();
    this.#saveAfterPause.cancel();
    return this.#extra.write(this.#page.stored, options);
  }

  onEdit(): void {
    this.#isEdited = true;
    if (this.#composer.live) this.#page.composers.add(this.#composer.live);
    this.#keepWhileTyping();
    this.#saveAfterPause();
  }

  onSendSettled(isSent: boolean): void {
    this.onRecovered();
    if (isSent) this.#onSent();
  }

  onRecovered(): void {
    if (this.#composer.live) this.#isEdited = true;
    this.#save();
  }

  /**
   * What is shown as it is stored goes on as it does elsewhere, or it would be sent a second time. An empty field stays
   * empty: a text that appears under the hands would go out with the next one.
   */
  readonly #follow = (): void => {
    const page = this.#page;
    if (this.#isEdited || !page.typed || page.typed !== page.stored) return;
    const { draft } = this.#extra;
    const { live } = this.#composer;
    // A picture that stands between the words hasn't gone with them.
    if (draft === page.stored || live?.getAttachmentFiles().length) return;
    // Another window is still writing it, and this one would store half of it on leaving.
    if (draft && this.#extra.isHereOnly(draft)) return;
    if (this.#extra.isHereOnly(page.stored)) {
      this.onEdit();
      return;
    }
    Object.assign(page, { typed: draft, stored: draft });
    live?.restoreDraft(draft);
    if (!draft) captureSendTarget(this.#replyBar);
  };

  get #page(): PageDraft {
    const known = pageDrafts.get(this.#key);
    if (known) return known;
    const page = { typed: '', stored: '', composers: new Set<ChatComposerContext>() };
    pageDrafts.set(this.#key, page);
    return page;
  }

  #save(): void {
    this.#keep();
    this.#extra.writeDraft(this.#page.stored);
  }

  #keep(): void {
    this.#keepWhileTyping.cancel();
    const page = this.#page;
    for (const composer of page.composers) {
      if (composer.pendingPreEnqueueCount() === 0) page.composers.delete(composer);
    }
    if (this.#isEdited) page.typed = this.#composer.last?.text() ?? '';
    // Another device's draft is newer than a text that was only looked at, and a view may stay open all day.
    else if (this.#extra.draft !== page.stored) return;
    this.#isEdited = false;

    const sending = [...page.composers].flatMap((composer) => composer.pendingPreEnqueueDrafts());
    const parts = [...composeRecoveryStore.list(this.#key), ...sending, { draftText: page.typed }];
    const text = parts.flatMap(({ draftText }) => (draftText.trim() ? draftText : [])).join('\n');
    this.#extra.keep(text, page.stored);
    page.stored = text;
  }
}
