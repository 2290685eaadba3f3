import { KeptInput } from '@/conversation/drafts/KeptInput';
import { copyToClipboard } from '@/framework/clipboard/copyToClipboard';
import { beginDeed, type Complain } from '@/framework/controls/deed';
import { toast } from '@/framework/controls/toast';
import type { UnfinishedWork } from '@/framework/leaving/places';
import { t } from '@/framework/text/i18n';
import { editSummary, personalDraftSummary, personalEditSummary } from '../../service/calls/results';
import { SummaryFailure } from '../../service/httpClient';
import { canStartMainEdit, isByPerson } from '../model/detailRules';
import type { SummaryDetailVM } from '../model/SummaryDetailVM';
import type { EditTarget, SummaryEdit } from '../model/state';

const HTTP_CONFLICT = 409;

/**
 * Changes a result by hand. The text lies with the page, so no load can take it away. Until it is saved or dropped it
 * also is a draft of this window: who leaves the page, or has to sign in again, finds it there.
 */
export class EditingVM implements UnfinishedWork {
  readonly name = 'base.leaving.window';
  readonly outlives = 'place';
  readonly #vm: SummaryDetailVM;
  readonly #kept: KeptInput<SummaryEdit>;

  constructor(vm: SummaryDetailVM) {
    this.#vm = vm;
    this.#kept = new KeptInput(`summary-edit:${vm.props.taskId}`);
    const edit = this.#kept.read();
    if (edit) vm.patch({ edit });
  }

  isUnfinished(): boolean {
    const { edit } = this.#vm.state;
    return edit !== undefined && edit.content !== edit.initialContent;
  }

  start(target: EditTarget): void {
    const { state } = this.#vm;
    if (state.restoringVersionId !== undefined || state.edit) return;
    const complain = beginDeed('summary.detail.editUnavailable');
    // A refinement is about to write another text in its place.
    if (state.refinement || (target === 'result' && !canStartMainEdit(state))) {
      complain();
      return;
    }
    const { detail, personalResult } = state;
    const isOwnReport = target !== 'result' || isByPerson(state);
    const content = (isOwnReport ? personalResult?.content : detail?.result?.content) ?? '';
    const baseResultId = (isOwnReport ? personalResult?.id : detail?.result_id) ?? 0;
    this.#vm.patch({
      edit: { target, baseResultId, initialContent: content, content, isSaving: false },
      personalExpanded: true,
      versionPanelOpen: false,
      versionPreview: undefined,
    });
  }

  type(content: string): void {
    const { edit } = this.#vm.state;
    if (edit) this.#keep({ ...edit, content });
  }

  cancel(): void {
    this.#kept.forget();
    this.#vm.patch({ edit: undefined });
  }

  /** Its outcome is told even to who has left the page meanwhile. */
  async save(): Promise<void> {
    const { taskId, state } = this.#vm;
    const { edit } = state;
    if (taskId === undefined || !edit || edit.isSaving) return;
    this.#kept.forget();
    this.#vm.patch({ edit: { ...edit, isSaving: true } });
    const complain = beginDeed('summary.editor.saveFailed');
    // A session that has expired may take the page away before the failure arrives here.
    const keepAtPageEnd = () => this.#keep(edit);
    window.addEventListener('pagehide', keepAtPageEnd);
    try {
      await store(taskId, edit, isByPerson(state));
      toast.success(t('summary.editor.saveSuccess'));
    } catch (failure) {
      this.#keep(edit);
      const isConflict = failure instanceof SummaryFailure && failure.status === HTTP_CONFLICT;
      if (!isConflict) return complain(failure);
      const isDraft = edit.target === 'draft';
      const reason = t(isDraft ? 'summary.editor.draftAlreadySubmitted' : 'summary.editor.contentUpdated');
      this.#offerCopy(complain, reason, edit.content);
    } finally {
      window.removeEventListener('pagehide', keepAtPageEnd);
    }
    this.#vm.patch({ edit: undefined });
    void this.#vm.loadDetail();
  }

  #keep(edit: SummaryEdit): void {
    this.#kept.keep(edit);
    this.#vm.patch({ edit });
  }

  /** A text that came too late gives way to the newer one. Until it is copied, the next editor opens with it. */
  #offerCopy(complain: Complain, reason: string, content: string): void {
    const copy = async () => {
      if (!(await copyToClipboard(content))) return this.#offerCopy(complain, t('summary.detail.copyFailed'), content);
      if (this.#kept.read()?.content === content) this.#kept.forget();
      toast.success(t('summary.detail.copySuccess'));
    };
    const action = { label: t('summary.editor.copyMine'), onClick: () => void copy() };
    complain(reason, { tone: 'warning', duration: 0, action });
  }
}

function store(taskId: number, { target, content, baseResultId }: SummaryEdit, isForPeople: boolean): Promise<void> {
  if (target === 'draft') return personalDraftSummary(taskId, content);
  if (target === 'report' || isForPeople) return personalEditSummary(taskId, content);
  return editSummary(taskId, content, baseResultId);
}
