import { CHANNEL_TYPE_THREAD } from '@/imClient/channelIds';

export const ThreadStatus = { Active: 1, Archived: 2, Deleted: 3 } as const;

export const THREAD_NAME_MAX_LENGTH = 100;

/** Stands for a thread until its full record has been loaded. */
export function buildThreadStub(shortId: string, groupNo: string, channelId: string, name: string) {
  return {
    short_id: shortId,
    group_no: groupNo,
    channel_id: channelId,
    channel_type: CHANNEL_TYPE_THREAD,
    name,
    status: ThreadStatus.Active,
    creator_uid: '',
    created_at: '',
    updated_at: '',
  };
}
