import { debounce } from '@/framework/timing/debounce';
import type { ComposerLink } from '../ComposerLink';
import type { ChatComposerHost, SendDraft, SendSettlement } from '../contracts';
import { composeRecoveryStore } from '../recovery/recoveryStore';
import { resolveDraftAfterSend, resolveDraftToPersist } from './draftRules';
import type { ExtraRecord } from './ExtraRecord';

const SAVE_AFTER_PAUSE_MS = 1000;

/** Keeps the stored draft in step with the editor and with what is being sent, also after the view has closed. */
export class Drafts implements ChatComposerHost {
  readonly #key: string;
  readonly #extra: ExtraRecord;
  readonly #composer: ComposerLink;
  readonly #onSent: () => void;
  readonly #saveAfterPause = debounce(() => this.#saveIfChanged(), SAVE_AFTER_PAUSE_MS);
  /** Until then the stored draft may be newer than the editor's: another window's, or that of a send under way. */
  #isEdited = false;

  constructor(key: string, extra: ExtraRecord, composer: ComposerLink, onSent: () => void) {
    this.#key = key;
    this.#extra = extra;
    this.#composer = composer;
    this.#onSent = onSent;
  }

  /** Empty while the stored draft only stands in for texts that are still being sent. */
  toRestore(): string {
    const { draft } = this.#extra;
    return composeRecoveryStore.matchPendingDraft(this.#key, draft).length > 0 ? '' : draft;
  }

  /** Stores draft and position, because the view closes or the page ends. */
  save(options?: { keepalive: boolean }): void {
    this.#saveAfterPause.cancel();
    if (!this.#isEdited) {
      this.#extra.writePosition(options);
      return;
    }
    const current = this.#current();
    composeRecoveryStore.recordDraft(this.#key, current);
    this.#extra.write(current.draft, options);
  }

  onEdit(): void {
    this.#isEdited = true;
    this.#saveAfterPause();
  }

  captureSendDraft(): SendDraft {
    const remoteDraft = this.#extra.draft;
    return {
      remoteDraft,
      revision: composeRecoveryStore.captureDraftRevision(this.#key, remoteDraft),
      protectedPendingAttemptIds: composeRecoveryStore.matchPendingDraft(this.#key, remoteDraft),
    };
  }

  onSendSettled(settlement: SendSettlement): void {
    const { outcome, restoreFailed, sendDraft } = settlement;
    // A text that went out is no draft any more, even if a file beside it stayed behind.
    const isTextStranded = restoreFailed && outcome.unsentEditorBlocks.some(({ type }) => type === 'text');
    if (outcome.editorConsumed && !isTextStranded) this.#clearAfterSend(settlement);
    composeRecoveryStore.releaseDraftRevision(this.#key, sendDraft.revision);
    if (outcome.editorConsumed) this.#onSent();
  }

  onRecovered(draftText: string): void {
    this.#extra.write(draftText);
  }

  #current() {
    const composer = this.#composer.last;
    const pendingDrafts = composer?.pendingPreEnqueueDrafts() ?? [];
    return { ...resolveDraftToPersist(composer?.text() ?? '', pendingDrafts), pendingDrafts };
  }

  #saveIfChanged(): void {
    if (this.#current().draft !== this.#extra.draft) this.save();
  }

  #clearAfterSend({ attemptId, sendDraft }: SendSettlement): void {
    const saved = composeRecoveryStore.draftState(this.#key);
    if (saved?.draft !== this.#extra.draft) return;
    const pendingDrafts = this.#composer.last?.pendingSendDrafts() ?? [];
    const liveDraft = this.#composer.live?.text() ?? '';
    const draft = resolveDraftAfterSend({ attemptId, sendDraft, liveDraft, saved, pendingDrafts });
    if (draft === undefined) return;
    composeRecoveryStore.recordDraft(this.#key, {
      draft,
      source: draft ? 'pending' : 'empty',
      pendingDrafts: pendingDrafts.filter((entry) => entry.attemptId !== attemptId),
    });
    this.#extra.write(draft);
  }
}
