import { APIClient } from '@/framework/rest/apiClient';
import { SpaceBotService } from '@/im/services/spaceBotService';
import { listOf } from '@/im/sources/sourceRecords';

export interface BotOption {
  uid: string;
  name: string;
  description?: string;
}

type ServerBot = (Partial<BotOption> & { creator_uid?: string }) | null;

/** The bots that the user created, each once: of those they have added, then of those in the space. */
export async function loadOwnBots(uid: string, spaceId: string): Promise<BotOption[]> {
  const lists = await Promise.all([
    orNone('my_bots', APIClient.shared.get('/robot/my_bots', spaceId ? { param: { space_id: spaceId } } : {})),
    orNone('space_bots', SpaceBotService.list(spaceId)),
  ]);
  const own = new Map<string, BotOption>();
  for (const bot of lists.flat()) {
    if (!uid || !bot?.uid || bot.creator_uid !== uid || own.has(bot.uid)) continue;
    own.set(bot.uid, { uid: bot.uid, name: bot.name || bot.uid, description: bot.description });
  }
  return [...own.values()];
}

async function orNone(name: string, request: Promise<ServerBot[]>): Promise<ServerBot[]> {
  try {
    return listOf(await request);
  } catch (error) {
    console.warn(`[PersonaSettings] ${name} failed`, error);
    return [];
  }
}
