/*
 * Turns the view models' calls into requests under a bot's path and the untyped replies into the
 * shapes they work with. Group replies pass through toBotGroup, while settings stay raw JSON for
 * the caller to interpret. Errors aren't caught here, so callers can tell a failure's kind from
 * its status and code.
 */
import { APIClient } from '@/framework/rest/apiClient';
import { apiPath } from '@/framework/rest/apiPath';
import { textOf } from '@/imClient/contents';
import type { JsonObject } from '@/imClient/frames';
import { recordOf, recordsOf } from '@/messages/payload';

const GROUPS_PAGE_LIMIT = 30;

export interface BotGroup {
  groupNo: string;
  name: string;
  noMention: boolean;
  /** False where the group's managers want every bot to wait for an @. */
  allowNoMention: boolean;
}

export interface GroupsPage {
  items: BotGroup[];
  /**
   * Cursor for the following page, undefined on the last one.
   */
  next?: string;
}

/**
 * The tag encodes inserted values, so a slash in an id stays within its path segment.
 */
const preferencePath = (robotId: string, groupNo: string) => apiPath`robot/${robotId}/groups/${groupNo}/mention_pref`;

/** The requests of a bot's creator. */
export const BotManageService = {
  async updateDescription(robotId: string, description: string): Promise<void> {
    await APIClient.shared.put(apiPath`robot/${robotId}/description`, { description });
  },

  async listGroups(robotId: string, query: string, cursor?: string): Promise<GroupsPage> {
    const param = { limit: GROUPS_PAGE_LIMIT, cursor, q: query || undefined };
    const page = recordOf(await APIClient.shared.get(apiPath`robot/${robotId}/groups`, { param }));
    // The cursor counts only together with has_more. If has_more comes without a cursor, the list
    // ends here instead of starting over from the first page.
    const next = page.has_more ? textOf(page.next_cursor) : '';
    return { items: recordsOf(page.list).map(toBotGroup), next: next || undefined };
  },

  // Off is stored as the absence of a preference, hence a delete and not a put with 0.
  async setMentionFree(robotId: string, groupNo: string, enabled: boolean): Promise<void> {
    if (enabled) await APIClient.shared.put(preferencePath(robotId, groupNo), { no_mention: 1 });
    else await APIClient.shared.delete(preferencePath(robotId, groupNo));
  },

  async listSettings(robotId: string): Promise<JsonObject[]> {
    return recordsOf(recordOf(await APIClient.shared.get(apiPath`robot/${robotId}/settings`)).list);
  },

  async putSettings(robotId: string, items: { key: string; value: boolean }[]): Promise<void> {
    await APIClient.shared.put(apiPath`robot/${robotId}/settings`, { items });
  },

  async deleteSetting(robotId: string, key: string): Promise<void> {
    await APIClient.shared.delete(apiPath`robot/${robotId}/settings/${key}`);
  },
};

/**
 * A nameless group shows its number. Only a numeric 0 blocks a group, so a reply that lacks
 * allow_no_mention leaves the switch usable.
 */
function toBotGroup(item: JsonObject): BotGroup {
  const groupNo = textOf(item.group_no);
  return {
    groupNo,
    name: textOf(item.name) || groupNo,
    noMention: Boolean(item.no_mention),
    allowNoMention: item.allow_no_mention !== 0,
  };
}
