import { createAsyncCache } from '@/framework/requests/asyncCache';
import { APIClient } from '@/framework/rest/apiClient';
import { textOf } from '@/imClient/contents';
import { isJsonObject } from '@/imClient/frames';

export interface SpaceBot {
  uid: string;
  name?: string;
  description?: string;
  /** The person who owns the bot. */
  creator_uid?: string;
}

const running = createAsyncCache<SpaceBot[]>({ ttlMs: 0 });

export const SpaceBotService = {
  async list(spaceId: string): Promise<SpaceBot[]> {
    if (!spaceId) return [];
    const reply: unknown = await APIClient.shared.get('/robot/space_bots', { param: { space_id: spaceId } });
    if (!Array.isArray(reply)) throw new Error('space_bots: malformed non-array response');
    return reply.filter((row) => isJsonObject(row) && textOf(row.uid) !== '');
  },

  /** Callers who ask for the same space meanwhile share one request. */
  listShared(spaceId: string): Promise<SpaceBot[]> {
    return running.get(spaceId, () => SpaceBotService.list(spaceId));
  },
};
