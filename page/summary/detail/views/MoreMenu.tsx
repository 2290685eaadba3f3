/*
 * Gathers the rarer acts on a task, which are scheduling, cancelling and leaving, under one
 * button. The conditions are worked out first and then used twice, for the menu as a whole and for
 * its items, so that it does not open empty. Scheduling and cancelling go straight to actions,
 * while leaving asks for confirmation.
 */
import { CalendarClock, CircleX, Ellipsis, LogOut } from 'lucide-react';
import { MenuItem } from '@/framework/controls/Menu';
import { MenuButton } from '@/framework/controls/MenuButton';
import { vzConfirm } from '@/framework/controls/vzConfirm';
import { useI18n } from '@/framework/text/I18nProvider';
import { supportsGenerationConfig } from '../../service/generationConfig';
import { canCancel } from '../../service/labels';
import { TriggerType } from '../../service/records';
import { useDetail } from '../detailContext';
import { isCreator, isDocumentSummaryDetail, ownParticipation } from '../model/detailRules';

export function MoreMenu() {
  const { t } = useI18n();
  const { state, actions } = useDetail();
  const { detail, scheduleItem, scheduleLoading, edit } = state;
  if (!detail) return null;
  // Tasks with another trigger pass at once; one triggered by an agent passes if it supports a
  // generation config.
  const keepsSettings = detail.trigger_type !== TriggerType.AGENT || supportsGenerationConfig(detail);
  const maySchedule = detail.permissions?.can_schedule && keepsSettings && !isDocumentSummaryDetail(state) && !edit;
  const mayLeave = ownParticipation(state) !== undefined && !isCreator(state);
  // An item added below needs its condition here as well, or the menu stays hidden when that item
  // is the sole one.
  if (!maySchedule && !canCancel(detail.status) && !mayLeave) return null;

  function askToLeave() {
    vzConfirm({
      title: t('summary.detail.leaveTask'),
      content: t('summary.detail.leaveConfirm'),
      okText: t('summary.detail.leaveTask'),
      okType: 'danger',
      onOk: () => actions.task.leave(),
    });
  }
  return (
    <MenuButton icon={<Ellipsis />} label={t('base.conversationList.context.more')}>
      {maySchedule && (
        <MenuItem icon={<CalendarClock />} disabled={scheduleLoading} onClick={() => actions.scheduling.open()}>
          {t(scheduleItem?.is_active ? 'summary.detail.editSchedule' : 'summary.detail.setSchedule')}
        </MenuItem>
      )}
      {canCancel(detail.status) && (
        <MenuItem icon={<CircleX />} onClick={() => actions.task.cancel()}>
          {t('summary.detail.cancelTask')}
        </MenuItem>
      )}
      {mayLeave && (
        <MenuItem icon={<LogOut />} danger onClick={askToLeave}>
          {t('summary.detail.leaveTask')}
        </MenuItem>
      )}
    </MenuButton>
  );
}
