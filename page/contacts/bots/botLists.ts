import { APIClient } from '@/framework/rest/apiClient';
import { listOf } from '@/im/sources/sourceRecords';
import { textOf } from '@/imClient/contents';

export const BOT_FATHER = { uid: 'botfather', name: 'BotFather' } as const;

export interface BotEntry {
  uid: string;
  name?: string;
  description?: string;
  creator_uid?: string;
  creator_name?: string;
  /** "added", "pending", or anything else for a bot that the user hasn't asked for. */
  status?: string;
}

/** The bots that the user has added. */
export const fetchMyBots = (spaceId: string) => fetchBots('/robot/my_bots', spaceId);

export const fetchSpaceBots = async (spaceId: string) => (spaceId ? fetchBots('/robot/space_bots', spaceId) : []);

/** The bots that the user has created. */
export const fetchOwnedBots = async (spaceId: string) => (spaceId ? fetchBots('/robot/owned_bots', spaceId) : []);

async function fetchBots(path: string, spaceId: string): Promise<BotEntry[]> {
  const reply = await APIClient.shared.get<BotEntry[] | null>(path, { param: { space_id: spaceId || undefined } });
  return listOf(reply).filter((bot) => textOf(bot?.uid) !== '');
}
