/*
 * Opens and closes the version panel, loads an earlier version for preview and restores one. The
 * visible state belongs to SummaryDetailVM and is changed through patch; this class keeps just
 * that view model and the guard for preview requests. A preview goes from undefined to an empty
 * object while loading, then to one that holds the version. A restore sets restoringVersionId
 * around its request, then closes the preview and reloads what the page shows.
 */
import { beginDeed } from '@/framework/controls/deed';
import { toast } from '@/framework/controls/toast';
import { LatestAnswer } from '@/framework/requests/latestAnswer';
import { t } from '@/framework/text/i18n';
import {
  getPersonalSummaryVersion,
  getSummaryVersion,
  restorePersonalSummaryVersion,
  restoreSummaryVersion,
} from '../../service/calls/results';
import type { SummaryVersion } from '../../service/records';
import { getActiveVersionContext } from '../model/detailRules';
import { isGone } from '../model/failures';
import type { SummaryDetailVM } from '../model/SummaryDetailVM';
import { NO_PROGRESS } from '../model/state';

/** The earlier versions of a result: looked at, and brought back. */
export class VersionsVM {
  readonly #vm: SummaryDetailVM;
  readonly #preview = new LatestAnswer();

  constructor(vm: SummaryDetailVM) {
    this.#vm = vm;
  }

  togglePanel(): void {
    if (this.#vm.state.versionPanelOpen) this.closePanel();
    else this.#vm.patch({ versionPanelOpen: true });
  }

  closePanel(): void {
    this.closePreview();
    this.#vm.patch({ versionPanelOpen: false });
  }

  closePreview(): void {
    // Without this, an answer still under way could bring back the preview that is being closed.
    this.#preview.drop();
    this.#vm.patch({ versionPreview: undefined });
  }

  /** The current version is what the page shows anyway. */
  select({ result_id, version }: SummaryVersion): void {
    const { taskId, state } = this.#vm;
    const context = getActiveVersionContext(state);
    if (taskId === undefined || !context) return;
    if (version === context.currentVersion) {
      this.closePreview();
      return;
    }
    // An object without a version means that a request is running. Further choices are ignored
    // until it ends, except the current version, which is handled above and so can call the
    // loading off.
    const isLoading = state.versionPreview && !state.versionPreview.version;
    if (isLoading) return;
    this.#vm.patch({ versionPreview: {} });
    const complain = beginDeed('summary.common.operationFailed', 'version');
    const load = context.isPersonal ? getPersonalSummaryVersion : getSummaryVersion;
    // An answer for another result_id than the one asked for is thrown away and the preview is
    // cleared.
    void this.#preview.run(
      () => load(taskId, result_id),
      (answer) => this.#vm.patch({ versionPreview: answer.result_id === result_id ? { version: answer } : undefined }),
      (failure) => {
        if (this.#vm.isOpen) complain(failure);
        this.#vm.patch({ versionPreview: undefined });
        // The list is older than a change elsewhere, which has pushed this version out.
        if (isGone(failure)) void this.#vm.loadDetail();
      },
    );
  }

  async restore({ result_id, version }: SummaryVersion): Promise<void> {
    const { taskId, state } = this.#vm;
    // Read once, before the request, so that the call and the reload after it concern the same
    // kind of text even if the state changes meanwhile.
    const context = getActiveVersionContext(state);
    // A text that is edited or refined would be written over.
    if (taskId === undefined || !context?.canRestore || state.restoringVersionId !== undefined || state.edit) return;
    // Set before the first await, so a second click meets the guard above.
    this.#vm.patch({ restoringVersionId: result_id });
    const complain = beginDeed('summary.common.operationFailed', 'version');
    const restore = context.isPersonal ? restorePersonalSummaryVersion : restoreSummaryVersion;
    try {
      await restore(taskId, result_id, version);
    } catch (failure) {
      return complain(failure);
    } finally {
      // Runs after a failure too; otherwise the guard would refuse every later restore.
      this.#vm.patch({ restoringVersionId: undefined });
    }
    // The page may have been closed during the request.
    if (!this.#vm.isOpen) return;
    toast.success(t('summary.detail.versionRestored'));
    this.closePreview();
    if (!context.isPersonal) {
      void this.#vm.loadDetail();
      return;
    }
    // Nothing is being written, so the restored text has no stages to wait for.
    this.#vm.patch({ workflow: NO_PROGRESS });
    void this.#vm.loadPersonalResult();
    void this.#vm.loadMembers();
  }
}
