import { debounce } from '@/framework/timing/debounce';
import type { ComposerLink } from '../ComposerLink';
import type { ChatComposerHost, DraftSource, PendingDraft, SendDraft, SendSettlement } from '../contracts';
import { composeRecoveryStore } from '../recovery/recoveryStore';
import { resolveDraftAfterSend, resolveDraftToPersist } from './draftRules';
import type { ExtraRecord } from './ExtraRecord';

const SAVE_AFTER_PAUSE_MS = 1000;

interface Edit {
  draft: string;
  source: DraftSource;
  pendingDrafts: readonly PendingDraft[];
}

/** Keeps the stored draft in step with the editor and with what is being sent, also after the view has closed. */
export class Drafts implements ChatComposerHost {
  readonly #key: string;
  readonly #extra: ExtraRecord;
  readonly #composer: ComposerLink;
  readonly #onSent: () => void;
  readonly #saveAfterPause = debounce(() => this.#saveIfChanged(), SAVE_AFTER_PAUSE_MS);
  /**
   * The editor holds what isn't stored yet, or texts that are still being sent. Otherwise the stored draft may be the
   * newer one: another device's, which a view that stays open all day must not wipe as it closes.
   */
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
    if (this.#isEdited) this.#write(this.#takeEdit(), options);
    else this.#extra.writePosition(options);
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
    if (this.#composer.live) this.#saveAfterPause();
    if (outcome.editorConsumed) this.#onSent();
  }

  onRecovered(draftText: string): void {
    this.#extra.write(draftText);
  }

  #takeEdit(): Edit {
    const composer = this.#composer.last;
    const pendingDrafts = composer?.pendingPreEnqueueDrafts() ?? [];
    const edit = resolveDraftToPersist(composer?.text() ?? '', pendingDrafts);
    this.#isEdited = edit.source === 'pending';
    return { ...edit, pendingDrafts };
  }

  #saveIfChanged(): void {
    const edit = this.#isEdited && this.#takeEdit();
    if (edit && edit.draft !== this.#extra.draft) this.#write(edit);
  }

  #write(edit: Edit, options?: { keepalive: boolean }): void {
    composeRecoveryStore.recordDraft(this.#key, edit);
    this.#extra.write(edit.draft, options);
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
