/*
 * Shows the schedule settings while SchedulingVM holds a config, and hands saving, closing and
 * disabling back to it. Whether a schedule is already active comes from the detail state, not from
 * the config being edited.
 */
import { useListener } from '@/framework/viewModel/useViewModel';
import { ScheduleConfigModal } from '../../schedule/ScheduleConfigModal';
import { useDetail } from '../detailContext';
import type { SchedulingVM } from './SchedulingVM';

export function ScheduleDialog({ scheduling }: { scheduling: SchedulingVM }) {
  useListener(scheduling);
  const { vm, state } = useDetail();
  return (
    <ScheduleConfigModal
      taskId={vm.taskId}
      visible={scheduling.config !== undefined}
      value={scheduling.config}
      hasExisting={Boolean(state.scheduleItem?.is_active)}
      saving={scheduling.isSaving}
      disabling={scheduling.isDisabling}
      onConfirm={scheduling.save}
      onCancel={scheduling.close}
      onDisable={scheduling.disable}
    />
  );
}
