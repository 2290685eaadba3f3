import type { UnfinishedWork } from '@/framework/leaving/places';
import { debounce } from '@/framework/timing/debounce';
import { throttle } from '@/framework/timing/throttle';
import type { ComposerLink } from '../ComposerLink';
import type { ChatComposerContext, ChatComposerHost } from '../contracts';
import { keepFiles } from '../recovery/keptFiles';
import { composeRecoveryStore } from '../recovery/recoveryStore';
import { captureSendTarget, type ReplyBar } from '../sending/sendTarget';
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
  /** Somebody has typed it in this window, which doesn't only show it. */
  isOwn: boolean;
  /** Those that may be sending. */
  readonly composers: Set<ChatComposerContext>;
}

const pageDrafts = new Map<string, PageDraft>();

/** Files that go out, or come back to their chat, without its view but not without the page. */
export const sentFiles: UnfinishedWork = {
  name: 'base.leaving.files',
  isUnfinished: () => [...pageDrafts.keys()].some((key) => sentFilesOf(key).length > 0),
  keep: () => Promise.all([...pageDrafts.keys()].map((key) => keepFiles(key, sentFilesOf(key)))),
};

function sentFilesOf(key: string): File[] {
  const waiting = composeRecoveryStore.list(key).flatMap((rest) => [...rest.inlineAttachments, ...rest.topAttachments]);
  const composers = [...(pageDrafts.get(key)?.composers ?? [])];
  return [...waiting.map(({ file }) => file), ...composers.flatMap((composer) => composer.sendingFiles())];
}

/** Those of the views that stand. */
const openDrafts = new Set<Drafts>();

/** Settles when the service has what stands in the editors. */
export function storeOpenDrafts(): Promise<unknown> {
  return Promise.all([...openDrafts].map((drafts) => drafts.save()));
}

/**
 * Keeps the stored draft in step with the page, also after the view has closed. Sending empties the editor before
 * anything has gone out, so until it has, its text still counts.
 */
export class Drafts implements ChatComposerHost {
  readonly #key: string;
  readonly #extra: ExtraRecord;
  readonly #composer: ComposerLink;
  readonly #replyBar: ReplyBar;
  readonly #onSent: () => void;
  readonly #keepWhileTyping = throttle(() => this.#keep(), KEEP_EVERY_MS);
  readonly #saveAfterPause = debounce(() => this.#save(), SAVE_AFTER_PAUSE_MS);
  /** Not stored yet. */
  #isEdited = false;
  /** Another window was shown this text and has made another one of it. */
  #isReplaced = false;
  /** The last that another window has stored. */
  #othersDraft = '';

  constructor(key: string, extra: ExtraRecord, composer: ComposerLink, replyBar: ReplyBar, onSent: () => void) {
    this.#key = key;
    this.#extra = extra;
    this.#composer = composer;
    this.#replyBar = replyBar;
    this.#onSent = onSent;
  }

  /** While the view stands. Answers how to stop. */
  watch(): () => void {
    openDrafts.add(this);
    window.addEventListener('storage', this.#followOtherWindows);
    return () => {
      openDrafts.delete(this);
      window.removeEventListener('storage', this.#followOtherWindows);
    };
  }

  /** Without what will come back by itself if it can't be sent. */
  toRestore(): string {
    const { draft } = this.#extra;
    const page = this.#page;
    if (!this.#extra.has(page.stored)) Object.assign(page, { typed: draft, stored: draft, isOwn: false });
    this.#othersDraft = draft;
    return page.typed;
  }

  /** Stores draft and position, because the view closes or the page ends. */
  save(options?: { keepalive: boolean }): Promise<void> {
    this.#keep();
    this.#saveAfterPause.cancel();
    return this.#extra.write(options);
  }

  onEdit(): void {
    this.#isEdited = true;
    this.#page.isOwn = true;
    if (this.#composer.live) this.#page.composers.add(this.#composer.live);
    this.#keepWhileTyping();
    this.#saveAfterPause();
  }

  onSendSettled(sent: string | false): void {
    const isSent = sent !== false;
    this.onRecovered(isSent ? sent : undefined);
    if (isSent) this.#onSent();
  }

  onRecovered(sent?: string): void {
    if (this.#composer.live) this.#isEdited = true;
    this.#save(sent);
  }

  /**
   * A text that was sent there would be sent a second time here. One that was typed here and not sent stays, whatever
   * has become of it there.
   */
  readonly #followOtherWindows = (event: StorageEvent): void => {
    const written = this.#extra.writtenBy(event);
    if (!written) return;
    const { drafts, sent } = written;
    const draft = drafts.at(-1) ?? '';
    this.#othersDraft = draft;
    const page = this.#page;
    if (!page.typed || this.#isEdited || drafts.includes(page.stored)) return;
    const { live } = this.#composer;
    // A picture that stands between the words hasn't gone with them.
    const isSent = sent !== undefined && isMadeOf(sent, page.typed) && !live?.getAttachmentFiles().length;
    if (isSent || (!draft && !page.isOwn)) {
      this.#isReplaced = false;
      Object.assign(page, { typed: '', stored: '' });
      live?.restoreDraft('');
      if (isSent) captureSendTarget(this.#replyBar);
      return;
    }
    this.#isReplaced = page.isOwn && !draft.startsWith(page.typed);
    if (this.#isReplaced && !draft) this.#save();
  };

  get #page(): PageDraft {
    const known = pageDrafts.get(this.#key);
    if (known) return known;
    const page = { typed: '', stored: '', isOwn: false, composers: new Set<ChatComposerContext>() };
    pageDrafts.set(this.#key, page);
    return page;
  }

  #save(sent?: string): void {
    this.#keep(sent);
    this.#extra.writeDraft();
  }

  #keep(sent?: string): void {
    this.#keepWhileTyping.cancel();
    const page = this.#page;
    for (const composer of page.composers) {
      if (composer.pendingPreEnqueueCount() === 0) page.composers.delete(composer);
    }
    const { draft } = this.#extra;
    const seen = [page.stored];
    if (this.#isEdited || this.#isReplaced) {
      page.typed = this.#composer.last?.text() ?? '';
      // Another device's, which is shared
      if (draft !== this.#othersDraft && !this.#extra.isHere(draft)) seen.push(draft);
    }
    // Another device's draft is newer than a text that was only looked at, and a view may stay open all day.
    else if (!this.#extra.has(page.stored)) return;
    this.#isEdited = this.#isReplaced = false;

    const sending = [...page.composers].flatMap((composer) => composer.pendingPreEnqueueDrafts());
    const parts = [...composeRecoveryStore.list(this.#key), ...sending, { draftText: page.typed }];
    page.stored = parts.flatMap(({ draftText }) => (draftText.trim() ? draftText : [])).join('\n');
    this.#extra.keep(page.stored, seen, sent);
  }
}

/** Continued or corrected: most of the text is still there, before and behind what was changed. */
function isMadeOf(sent: string, typed: string): boolean {
  let [before, behind] = [0, 0];
  while (before < typed.length && typed[before] === sent[before]) before++;
  while (behind < typed.length - before && typed.at(-1 - behind) === sent.at(-1 - behind)) behind++;
  return before + behind > typed.length / 2;
}
