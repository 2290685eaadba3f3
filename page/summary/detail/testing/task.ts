/*
 * Builds ready-made values for tests of the detail page: a completed task, a personal report, two
 * members, a page state and a messaging port whose calls do nothing. The builders spread the given
 * change last, so a test names just the fields it cares about and the rest stay valid.
 */
import type { SummaryMessagingPort } from '../../service/messaging';
import {
  type PersonalSummaryResult,
  SummaryMode,
  type SummaryTask,
  TaskStatus,
  TriggerType,
  WorkerStatus,
} from '../../service/records';
import { type DetailState, newDetailState } from '../model/state';

/** Ann's finished summary of a chat. */
export function taskOf(change: Partial<SummaryTask> = {}): SummaryTask {
  return {
    task_id: 7,
    task_no: 'S1007',
    title: 'Launch status',
    topic: 'Launch status',
    summary_mode: SummaryMode.BY_GROUP,
    trigger_type: TriggerType.MANUAL,
    status: TaskStatus.COMPLETED,
    creator_id: 'ann',
    created_at: '2025-01-06T09:00:00Z',
    result_id: 70,
    result: { content: 'On time [1].', version: 1 },
    permissions: { can_edit: true, can_edit_team: true, can_edit_personal: true, can_schedule: true },
    ...change,
  };
}

export function reportOf(change: Partial<PersonalSummaryResult> = {}): PersonalSummaryResult {
  return { id: 71, version: 1, content: 'Mine', worker_status: WorkerStatus.FINISHED, ...change };
}

export const TEAM = ['ann', 'bo'].map((user_id) => ({ user_id, user_name: user_id, status: 1 as const }));

/**
 * The viewer is ann, who is also the creator in taskOf. The spread is shallow, so a detail passed
 * in replaces the whole task; use taskOf({ ... }) to alter one field of it.
 */
export function stateOf(change: Partial<DetailState> = {}): DetailState {
  return { ...newDetailState('ann'), detail: taskOf(), ...change };
}

/** A chat in which nothing happens. */
export const messaging: SummaryMessagingPort = {
  getCurrentUser: () => ({ uid: 'ann', displayName: 'Ann' }),
  loadConversationMembers: async () => [],
  openConversation() {},
  notifySummaryCompleted: async () => {},
  requestForward() {},
  subscribeInvalidation: () => () => {},
};
