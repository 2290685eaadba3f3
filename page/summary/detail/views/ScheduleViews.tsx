/*
 * Shows the schedule of a summary in two forms: a line that tells when it runs, with a button to
 * switch it off where that is possible, and a notice that asks the user to confirm taking part.
 * Both take the facts from the detail state and the loading flags of their buttons from
 * actions.scheduling.
 */
import { Clock } from 'lucide-react';
import { CutText } from '@/framework/controls/CutText';
import { Notice } from '@/framework/controls/Notice';
import { VZButton } from '@/framework/controls/VZButton';
import { useI18n } from '@/framework/text/I18nProvider';
import { useListener } from '@/framework/viewModel/useViewModel';
import { formatScheduleSummary } from '../../service/scheduleRules';
import { useDetail } from '../detailContext';
import { canDisableLegacyDocumentSchedule, isDocumentSummaryDetail, needsScheduleConfirm } from '../model/detailRules';

/** When the summary is written again, under its title. */
export function ScheduleLine() {
  const { t } = useI18n();
  const { state, actions } = useDetail();
  // isDisabling lives on the scheduling view model and not in state, so the button follows it
  // through this listener.
  useListener(actions.scheduling);
  const { detail, scheduleItem } = state;
  const isDocument = isDocumentSummaryDetail(state);
  const canDisable = canDisableLegacyDocumentSchedule(state);
  // Either ground is enough: someone who can disable the schedule sees the line even without
  // can_view_schedule, as the button is part of it.
  if (!scheduleItem || !(detail?.permissions?.can_view_schedule || canDisable)) return null;
  // Only an active schedule of a document summary gets the fixed sentence; an inactive one is
  // described like any other schedule.
  const isLegacy = isDocument && scheduleItem.is_active;
  const text = isLegacy ? t('summary.detail.legacyDocumentSchedule') : formatScheduleSummary(scheduleItem);
  if (!text) return null;
  return (
    <div className="vz-summary-detail__schedule" data-active={scheduleItem.is_active || undefined}>
      <Clock size={12} />
      <CutText>{text}</CutText>
      {canDisable && (
        <VZButton
          size="sm"
          variant="ghost"
          loading={actions.scheduling.isDisabling}
          onClick={() => actions.scheduling.disable()}
        >
          {t('summary.detail.disableSchedule')}
        </VZButton>
      )}
    </div>
  );
}

export function ScheduleConfirmation() {
  const { t } = useI18n();
  const { state, actions } = useDetail();
  // Stands before the return below because a hook has to run on every render, also when there is
  // nothing to confirm.
  useListener(actions.scheduling);
  if (!needsScheduleConfirm(state)) return null;
  const { scheduling } = actions;
  const confirm = (
    <VZButton
      size="sm"
      variant="primary"
      loading={scheduling.isConfirming}
      onClick={() => scheduling.confirmParticipation()}
    >
      {t('summary.detail.scheduleConfirmButton')}
    </VZButton>
  );
  return <Notice action={confirm}>{t('summary.detail.scheduleConfirmHint')}</Notice>;
}
