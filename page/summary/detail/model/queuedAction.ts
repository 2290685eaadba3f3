import type { SummaryDetailAction } from '../../service/pendingActions';
import type { DetailActions } from '../createDetailActions';
import { isByPerson } from './detailRules';
import type { SummaryDetailVM } from './SummaryDetailVM';
import type { DetailState } from './state';

/** Does what a list has asked for, as soon as the page knows what that needs. A load that fails drops the wish. */
export function runQueuedAction(vm: SummaryDetailVM, { scheduling, regenerate, editing }: DetailActions): void {
  const { state, queuedAction: action } = vm;
  if (!action || !state.detail || state.loading || !isReadyFor(action, state)) return;
  vm.queuedAction = undefined;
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
