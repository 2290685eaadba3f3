import { toast } from '@/framework/controls/toast';
import { t } from '@/framework/text/i18n';
import { regeneratePersonalSummary } from '../../service/calls/results';
import {
  type GenerationSettings,
  getSummaryDetail,
  regenerateSummary,
  saveGenerationConfig,
} from '../../service/calls/tasks';
import { TaskStatus, TriggerType } from '../../service/records';
import { isMultiCollab } from '../model/detailRules';
import type { SummaryDetailVM } from '../model/SummaryDetailVM';
import { resetInstruction } from '../model/scheduleInstruction';
import { targetOf } from './refinement';

/** Has the summary written from scratch, and shows the new run from its first stage. */
export async function regenerate(vm: SummaryDetailVM, taskId: number, settings: GenerationSettings): Promise<void> {
  const { state } = vm;
  const { topic } = settings;
  const { status, trigger_type, title } = state.detail ?? {};
  const target = targetOf(state);
  // Before the team has a result, each person's report is their own affair.
  if (target === 'personal' && isMultiCollab(state)) {
    await regeneratePersonalSummary(taskId, { topic }, status);
    vm.startPersonalRun();
  } else {
    await regenerateSummary(taskId, settings, status);
    vm.patch(resetInstruction(vm.state, topic));
    if (target !== 'summary') vm.followNewRun('personal');
    if (target === 'team') {
      vm.followNewRun('team');
      vm.patchDetail({ topic, title: trigger_type === TriggerType.AGENT ? title : topic, status: TaskStatus.PENDING });
    }
    void vm.loadDetail();
  }
  if (vm.isOpen) toast.success(t('summary.detail.regenerateStarted'));
}

/** Keeps the request, and what it reads, for the runs of a schedule. */
export async function saveForSchedule(
  vm: SummaryDetailVM,
  taskId: number,
  settings: GenerationSettings,
): Promise<void> {
  await saveGenerationConfig(taskId, settings);
  const detail = await getSummaryDetail(taskId);
  vm.patch({ detail, ...resetInstruction(vm.state, settings.topic) });
}
