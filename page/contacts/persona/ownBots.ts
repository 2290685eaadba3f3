import { type BotEntry, fetchMyBots, fetchSpaceBots } from '../bots/botLists';

export interface BotOption {
  uid: string;
  name: string;
  description?: string;
}

/** The bots that the user created, each once: of those they have added, then of those in the space. */
export async function loadOwnBots(uid: string, spaceId: string): Promise<BotOption[]> {
  const lists = await Promise.all([
    orNone('my_bots', fetchMyBots(spaceId)),
    orNone('space_bots', fetchSpaceBots(spaceId)),
  ]);
  const own = new Map<string, BotOption>();
  for (const bot of lists.flat()) {
    if (!uid || bot.creator_uid !== uid || own.has(bot.uid)) continue;
    own.set(bot.uid, { uid: bot.uid, name: bot.name || bot.uid, description: bot.description });
  }
  return [...own.values()];
}

async function orNone(name: string, request: Promise<BotEntry[]>): Promise<BotEntry[]> {
  try {
    return await request;
  } catch (error) {
    console.warn(`[PersonaSettings] ${name} failed`, error);
    return [];
  }
}
