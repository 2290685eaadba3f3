// One request each. They keep no state, never retry and catch nothing.
import { APIClient } from '@/framework/rest/apiClient';
import { apiPath } from '@/framework/rest/apiPath';
import { toldToOwnWindows } from '../services/unreadConversationSync';
import type { FollowSortItem, SidebarCategory, SidebarSyncRequest, SidebarSyncResult } from './sidebarRecords';

const api = APIClient.shared;

/** The service tells no other window of what the user follows. */
const told = <Answer>(request: Promise<Answer>) => toldToOwnWindows(request, { event: 'vz:outdated' });

export const SidebarService = {
  /** The answer is the tab's whole list. */
  sync: ({ tab, device_uuid, version, last_msg_seqs, msg_count }: SidebarSyncRequest) =>
    api.post<SidebarSyncResult>('/sidebar/sync', {
      tab,
      version: version ?? 0,
      last_msg_seqs: last_msg_seqs ?? '',
      msg_count: msg_count ?? 1,
      device_uuid,
    }),
};

export const FollowService = {
  /** Moves a chat that is followed already. */
  followDM: (body: { peer_uid: string; category_id: string }) => told(api.post('/follow/dm', body)),
  unfollowDM: (peer_uid: string) => told(api.delete('/follow/dm', { param: { peer_uid } })),
  /** Also for the first time: groups have no other call. */
  refollowChannel: (body: { group_no: string }) => told(api.post('/follow/channel/refollow', body)),
  unfollowChannel: (body: { group_no: string }) => told(api.post('/follow/channel/unfollow', body)),
  followThread: (body: { thread_channel_id: string }) => told(api.post('/follow/thread', body)),
  unfollowThread: (thread_channel_id: string) => told(api.delete('/follow/thread', { param: { thread_channel_id } })),
  sort: (body: { items: FollowSortItem[]; version: number }) => told(api.put('/follow/sort', body)),
};

export const CategoryService = {
  list: async (spaceId: string) => api.get<SidebarCategory[] | null>(apiPath`/spaces/${spaceId}/categories`),
  create: async (spaceId: string, body: { name: string }) =>
    told(api.post<SidebarCategory>(apiPath`/spaces/${spaceId}/categories`, body)),
  update: async (spaceId: string, categoryId: string, body: { name: string }) =>
    told(api.put(apiPath`/spaces/${spaceId}/categories/${categoryId}`, body)),
  delete: async (spaceId: string, categoryId: string) =>
    told(api.delete(apiPath`/spaces/${spaceId}/categories/${categoryId}`)),
  /** The order has to name every category of the space. */
  sort: async (spaceId: string, body: { category_ids: string[] }) =>
    told(api.put(apiPath`/spaces/${spaceId}/categories/sort`, body)),
  moveGroupToCategory: async (groupNo: string, body: { category_id: string }) =>
    told(api.put(apiPath`/groups/${groupNo}/category`, body)),
};
