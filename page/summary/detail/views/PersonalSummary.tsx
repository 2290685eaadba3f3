/*
 * Shows the user's own result under a heading that folds, with an edit button where editing is
 * allowed. PersonalSummary decides whether there is a section at all, the header draws the toggle,
 * and the body picks between the editor, a spinner, the progress of the run and the text. Header
 * and body follow the same isPersonalExpanded, which the header changes by patching the view
 * model.
 */
import { ChevronRight } from 'lucide-react';
import { Spinner } from '@/framework/controls/Spinner';
import { useI18n } from '@/framework/text/I18nProvider';
import { TaskStatus } from '../../service/records';
import { useDetail } from '../detailContext';
import { SummaryEditor } from '../editing/SummaryEditor';
import {
  canEditMainResult,
  canRevealPersonalContent,
  isPersonalExpanded,
  isRunning,
  isUnsubmitted,
} from '../model/detailRules';
import { EditButton } from './GroupResult';
import { ResultBody } from './ResultBody';
import { TaskMetadata } from './Sources';
import { WorkflowProgress } from './StatusViews';
import { SubmitButton } from './TeamButtons';

/** The result of a task for the user alone. */
export function PersonalSummary() {
  const { state } = useDetail();
  const { detail, personalResult, personalLoading, edit } = state;
  const hasText = Boolean(personalResult?.content?.trim());
  // Without text the section still has a spinner or progress to show, unless the task has failed.
  // A content of nothing but spaces counts as no text.
  const isThere = hasText ? canRevealPersonalContent(state) : detail?.status !== TaskStatus.FAILED;
  // What is edited stays, whatever becomes of the stored text.
  if (!edit && !(isThere && (personalResult || personalLoading))) return null;
  return (
    <section>
      <PersonalHeader />
      {isPersonalExpanded(state) && <PersonalBody />}
    </section>
  );
}

function PersonalHeader() {
  const { t } = useI18n();
  const { vm, state, actions } = useDetail();
  // While an edit is open, the toggle's click handler stops at state.edit and patches nothing, so
  // a click can't fold the editor away.
  const isExpanded = isPersonalExpanded(state);
  const canEdit = canEditMainResult(state) && !state.edit && !state.versionPreview;
  return (
    <div className="vz-summary-detail__head">
      <h3>
        <button
          type="button"
          className="vz-summary-detail__fold"
          aria-expanded={isExpanded}
          onClick={() => state.edit || vm.patch({ personalExpanded: !isExpanded })}
        >
          <ChevronRight size={16} />
          {t('summary.detail.mySummary')}
        </button>
      </h3>
      {canEdit && <EditButton onClick={() => actions.editing.start('result')} />}
    </div>
  );
}

function PersonalBody() {
  const { t } = useI18n();
  const { state } = useDetail();
  const { personalResult, edit, members, versionPreview } = state;
  if (edit) return <SummaryEditor />;
  if (!personalResult) return <Spinner size="sm" />;
  // Once the first content is there, the text is shown even though the task is still running.
  if (isRunning(state) && !personalResult.content) {
    return (
      <>
        <TaskMetadata />
        <div className="vz-summary-detail__progress">
          <p>{t('summary.detail.aiThinking')}</p>
          <WorkflowProgress />
        </div>
      </>
    );
  }
  // Someone alone has nobody to submit to. An older version in view also hides the button, since
  // what would be handed in is not what is on the screen.
  const canSubmit = !versionPreview && isUnsubmitted(personalResult) && members.length > 1;
  return (
    <>
      <TaskMetadata />
      {canSubmit && <SubmitButton />}
      {personalResult.content && <ResultBody result={personalResult} target="personal" resultKey="personal-result" />}
    </>
  );
}
