import { ZERuv } from '@/framework/app/ZERuv';
import { APIClient, type GetOptions } from '@/framework/rest/apiClient';
import { apiPath } from '@/framework/rest/apiPath';
import type { ServerUser } from '@/im/convert/serverRecords';

const AVATAR_UPLOAD_TIMEOUT_MS = 60_000;

interface FriendRequest {
  uid: string;
  /** The message that goes with the request. */
  remark: string;
  vercode?: string;
}

/** The requests about people's profiles. */
export const UserService = {
  /** With a group number the answer also tells how the user belongs to that group. */
  async getUserProfile(uid: string, groupNo = '', options?: GetOptions): Promise<ServerUser> {
    return APIClient.shared.get(apiPath`users/${uid}`, { ...options, param: { group_no: groupNo } });
  },

  /** An empty text removes the remark. */
  async updateRemark(uid: string, remark: string): Promise<void> {
    await ZERuv.dataSource.commonDataSource.userRemark(uid, remark);
  },

  async applyFriend({ uid, remark, vercode = '' }: FriendRequest): Promise<void> {
    await ZERuv.dataSource.commonDataSource.friendApply({ uid, remark, vercode });
  },

  async updateCurrentUser(changes: { name?: string; sex?: string }): Promise<void> {
    await APIClient.shared.put('user/current', changes);
  },

  async uploadUserAvatar(uid: string, file: File): Promise<void> {
    const form = new FormData();
    form.append('file', file);
    await APIClient.shared.post(apiPath`users/${uid}/avatar`, form, { timeout: AVATAR_UPLOAD_TIMEOUT_MS });
  },
};
