import { useEffect, useReducer } from 'react';
import { currentImRuntime } from '@/framework/im/currentImRuntime';
import type { MessageWrap } from '@/im/message/messageWrap';
import { TaskStatus } from '@/imClient/messageTask';
import { MessageStatus } from '@/imClient/records';

/** A smaller file is up before a percentage could be read. */
export const SMALL_FILE_THRESHOLD = 1024 * 1024;

export interface Upload {
  status: TaskStatus;
  /** Whole, from 0 to 100. */
  percent: number;
}

export function isUploading({ status }: Upload): boolean {
  return status !== TaskStatus.success && status !== TaskStatus.failed && status !== TaskStatus.cancelled;
}

/** Follows the upload of a message that is on its way. The row can be there before the task is. */
export function useUpload({ clientMsgNo, status }: MessageWrap, wanted = true): Upload | undefined {
  const follows = wanted && status !== MessageStatus.normal;
  const [, redraw] = useReducer((count: number) => count + 1, 0);

  useEffect(() => {
    if (!follows) return;
    redraw();
    return currentImRuntime().taskManager.addListener(({ id }) => id === clientMsgNo && redraw());
  }, [follows, clientMsgNo]);

  const task = follows ? taskOf(clientMsgNo) : undefined;
  return task && { status: task.status, percent: Math.min(Math.max(Math.round(task.progress), 0), 100) };
}

/** Answers false when the task is no more. */
export function restartUpload({ clientMsgNo }: MessageWrap): boolean {
  const task = taskOf(clientMsgNo);
  void task?.restart();
  return task !== undefined;
}

function taskOf(clientMsgNo: string) {
  return currentImRuntime().taskManager.taskMap.get(clientMsgNo);
}
