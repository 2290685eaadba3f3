import { copyToClipboard } from '@/framework/clipboard/copyToClipboard';
import { beginDeed, type Complain } from '@/framework/controls/deed';
import { toast } from '@/framework/controls/toast';
import { KeptInput } from '@/framework/leaving/kept/KeptInput';
import { closeWork, type UnfinishedWork } from '@/framework/leaving/places';
import { t } from '@/framework/text/i18n';
import { editSummary, getPersonalResult, personalDraftSummary, personalEditSummary } from '../../service/calls/results';
import { SummaryFailure } from '../../service/httpClient';
import { canStartMainEdit, hasSubmitted, isByPerson } from '../model/detailRules';
import type { SummaryDetailVM } from '../model/SummaryDetailVM';
import type { DetailState, EditTarget, SummaryEdit } from '../model/state';

const HTTP_CONFLICT = 409;

/**
 * Changes a result by hand. The text lies with the page, so no load can take it away. Until it is saved or dropped it
 * also is a draft of this window: who leaves the page, or has to sign in again, finds it there.
 */
export class EditingVM implements UnfinishedWork {
  readonly name = 'base.leaving.form';
  readonly outlives = 'place';
  readonly #vm: SummaryDetailVM;
  #kept = new KeptInput<SummaryEdit>('summary-edit');

  constructor(vm: SummaryDetailVM) {
    this.#vm = vm;
    vm.whenKnown((taskId) => {
      this.#kept = new KeptInput(`summary-edit:${taskId}`);
      const edit = this.#kept.read();
      if (!edit) return;
      vm.patch({ edit });
      // The page before this one may have closed before the answer.
      if (this.#kept.isUnderWay(edit)) void this.save();
    });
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
    const kept = this.#kept.read();
    this.#vm.patch({
      // What came too late keeps its base, so that it can't replace the newer text unseen.
      edit:
        kept?.target === target ? kept : { target, baseResultId, initialContent: content, content, isSaving: false },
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
    closeWork(this, () => {
      this.#kept.forget();
      this.#vm.patch({ edit: undefined });
    });
  }

  async save(): Promise<void> {
    const { taskId, state } = this.#vm;
    const { edit } = state;
    if (taskId === undefined || !edit || edit.isSaving) return;
    this.#keep(edit);
    this.#vm.patch({ edit: { ...edit, isSaving: true } });
    try {
      await this.#kept.save(edit, () => this.#send(taskId, edit, isByPerson(state)));
      this.#vm.patch(withSavedText(this.#vm.state, edit));
    } catch (failure) {
      if (!isConflict(failure)) return this.#vm.patch({ edit });
    }
    this.#vm.patch({ edit: undefined });
    void this.#vm.loadDetail();
  }

  /** The outcome is told even to who has left the page meanwhile. */
  async #send(taskId: number, edit: SummaryEdit, isForPeople: boolean): Promise<void> {
    const complain = beginDeed('summary.editor.saveFailed');
    let isOutdated = false;
    try {
      isOutdated = (edit.target !== 'result' || isForPeople) && (await hasReportChanged(taskId, edit));
      if (isOutdated) throw new SummaryFailure('', { status: HTTP_CONFLICT });
      await store(taskId, edit, isForPeople);
      toast.success(t('summary.editor.saveSuccess'));
    } catch (failure) {
      const wasSubmitted = edit.target === 'draft' && !isOutdated;
      const reason = t(wasSubmitted ? 'summary.editor.draftAlreadySubmitted' : 'summary.editor.contentUpdated');
      if (isConflict(failure)) this.#offerCopy(complain, reason, edit.content);
      else complain(failure);
      throw failure;
    }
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

/** Shown until the page has loaded again, which may fail. The next edit begins from it. */
function withSavedText(state: DetailState, { target, content }: SummaryEdit): Partial<DetailState> {
  const { detail, personalResult, members, uid } = state;
  if (target === 'result' && !isByPerson(state)) {
    return { detail: detail && { ...detail, result: detail.result && { ...detail.result, content } } };
  }
  return {
    personalResult: personalResult && { ...personalResult, content },
    members: members.map((member) =>
      member.user_id === uid && hasSubmitted(member) ? { ...member, content } : member,
    ),
  };
}

const isConflict = (failure: unknown) => failure instanceof SummaryFailure && failure.status === HTTP_CONFLICT;

/** The service takes any text for a report, also in place of one that the user hasn't seen. */
async function hasReportChanged(taskId: number, { initialContent, content }: SummaryEdit): Promise<boolean> {
  const { content: stored = '' } = await getPersonalResult(taskId);
  return stored !== initialContent && stored !== content;
}

function store(taskId: number, { target, content, baseResultId }: SummaryEdit, isForPeople: boolean): Promise<void> {
  if (target === 'draft') return personalDraftSummary(taskId, content);
  if (target === 'report' || isForPeople) return personalEditSummary(taskId, content);
  return editSummary(taskId, content, baseResultId);
}
