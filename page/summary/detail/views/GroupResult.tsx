/*
 * Shows the team's stored result with its tags, text and times, or the editor in its place while
 * an edit is open. The choice rests on edit in the shared state, and the button here asks
 * actions.editing to start one. The component has no state of its own.
 */
import { Tag } from '@/framework/controls/Tag';
import { VZButton } from '@/framework/controls/VZButton';
import { useI18n } from '@/framework/text/I18nProvider';
import { TaskStatus } from '../../service/records';
import { formatDate } from '../../service/times';
import { useDetail } from '../detailContext';
import { SummaryEditor } from '../editing/SummaryEditor';
import { ResultBody } from './ResultBody';
import { TaskMetadata } from './Sources';

/** The result of a task by chat. */
export function GroupResult() {
  const { t } = useI18n();
  const { state, actions } = useDetail();
  const { detail, personalResult, edit, versionPreview } = state;
  // A missing detail becomes an empty object, so result is undefined and nothing is drawn.
  const { result, permissions, status, result_is_edited, result_edited_at } = detail ?? {};
  // What is edited stays, whatever becomes of the stored text.
  if (edit) return <SummaryEditor />;
  if (!result) return null;
  // During a preview, even one still loading, the button is gone, since editing concerns the
  // stored result and not an earlier version.
  const canEdit = status === TaskStatus.COMPLETED && permissions?.can_edit && !versionPreview;
  // Both are needed: the flag alone would leave the line about the last edit without a time.
  const isEdited = Boolean(result_is_edited && result_edited_at);

  return (
    <section>
      <div className="vz-summary-detail__head">
        <h3>{t('summary.detail.teamSummary')}</h3>
        {canEdit && <EditButton onClick={() => actions.editing.start('result')} />}
      </div>
      <TaskMetadata />
      <div className="vz-summary-detail__head">
        <h4>{t('summary.detail.contentTitle')}</h4>
        <Tag>{t('summary.common.version', { values: { version: result.version } })}</Tag>
        {result.total_msg_count !== undefined && (
          <Tag>{t('summary.common.messagesCount', { values: { count: result.total_msg_count } })}</Tag>
        )}
        {isEdited && <Tag>{t('summary.detail.edited')}</Tag>}
      </div>
      <ResultBody
        result={result}
        fallbackAbstract={personalResult?.abstract}
        target="summary"
        resultKey="team-result"
      />
      <p className="vz-summary-detail__times">
        {t('summary.detail.generatedAt', { values: { time: formatDate(result.generated_at) } })}
        {isEdited && (
          <span>{t('summary.detail.lastEditedAt', { values: { time: formatDate(result_edited_at) } })}</span>
        )}
      </p>
    </section>
  );
}

/**
 * Knows nothing of the text it stands beside; the caller says in onClick what is to be edited, as
 * 'result' above.
 */
export function EditButton({ onClick }: { onClick(): void }) {
  const { t } = useI18n();
  return (
    <VZButton size="sm" variant="ghost" data-testid="summary-detail-edit-btn" onClick={onClick}>
      {t('summary.common.edit')}
    </VZButton>
  );
}
