import type { Call } from '../http/api';
import { RefusalCode, refusal } from './envelope';
import { isActive, openTask, type Task } from './tasks';

/** The task that ":id" names, if the caller may see it. */
export function taskIn({ service, uid, spaceId, param }: Call): Task {
  return openTask(service, uid, spaceId, param('id'));
}

/** For what only the creator may do. */
export function ownTaskIn(call: Call): Task {
  return requireCreator(taskIn(call), call.uid);
}

export function requireCreator(task: Task, uid: string): Task {
  if (task.creatorUid === uid) return task;
  throw refusal(RefusalCode.forbidden, '只有创建者可以执行此操作', 'Only the creator can do this.');
}

export function requireEnded(task: Task): Task {
  if (!isActive(task)) return task;
  throw refusal(RefusalCode.conflict, '总结正在生成', 'The summary is still being written.');
}
