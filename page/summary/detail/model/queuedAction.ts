import { ZERuv } from '@/framework/app/ZERuv';
import { consumeSummaryDetailAction, type SummaryDetailAction } from '../../service/pendingActions';
import type { DetailActions } from '../createDetailActions';
import { isByPerson } from './detailRules';
import type { DetailState } from './state';

/** Does what a list has asked for, as soon as the page knows what that needs. A load that fails drops the wish. */
export function runQueuedAction(state: DetailState, { scheduling, regenerate, editing }: DetailActions): void {
  if (!state.detail || state.loading) return;
  const accepts = (action: SummaryDetailAction) => isReadyFor(action, state);
  const action = consumeSummaryDetailAction(state.detail.task_id, ZERuv.shared.currentSpaceId, accepts);
  if (action === 'schedule') scheduling.open();
  if (action === 'regenerate') regenerate.open();
  if (action === 'retry') regenerate.retry();
  if (action === 'edit') editing.start('result');
}

function isReadyFor(action: SummaryDetailAction, state: DetailState): boolean {
  // Nothing may write over a text that is being edited.
  if (state.edit) return action === 'edit';
  if (action === 'schedule')
    return !state.detail?.schedule_id || (!state.scheduleLoading && Boolean(state.scheduleItem));
  return action === 'retry' || !isByPerson(state) || (!state.personalLoading && Boolean(state.personalResult));
}
