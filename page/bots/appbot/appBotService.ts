import { APIClient } from '@/framework/rest/apiClient';
import { textOf } from '@/imClient/contents';
import { recordsOf } from '@/messages/payload';

export interface AppBot {
  id: string;
  uid: string;
  displayName: string;
  description: string;
  /** "platform" or "space"; an app of any other scope has no section to stand in. */
  scope: string;
}

export const AppBotService = {
  async getAvailableBots(spaceId: string): Promise<AppBot[]> {
    const reply = await APIClient.shared.get('app_bot/available', { param: { space_id: spaceId || undefined } });
    return recordsOf(reply)
      .map((record) => ({
        id: textOf(record.id),
        uid: textOf(record.uid),
        displayName: textOf(record.display_name) || textOf(record.uid),
        description: textOf(record.description),
        scope: textOf(record.scope),
      }))
      .filter(({ id, uid }) => id && uid);
  },

  /** Lets the user write to the bot. It may be repeated. */
  async applyBot(uid: string): Promise<void> {
    await APIClient.shared.post('app_bot/apply', { robot_uid: uid });
  },
};
