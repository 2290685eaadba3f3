import { APIClient } from '@/framework/rest/apiClient';
import { apiPath } from '@/framework/rest/apiPath';
import type { ServerUser } from '@/im/convert/serverRecords';

const AVATAR_UPLOAD_TIMEOUT_MS = 60_000;

/** The requests about people's profiles. */
export const UserService = {
  /** With a group number the answer also tells how the user belongs to that group. */
  async getUserProfile(uid: string, groupNo = ''): Promise<ServerUser> {
    return APIClient.shared.get(apiPath`users/${uid}`, { param: { group_no: groupNo } });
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
