import { ZERuv } from '@/framework/app/ZERuv';
import { LatestAnswer } from '@/framework/requests/latestAnswer';
import { extractErrorMsg } from '@/framework/rest/normalizeApiError';
import { namesOf } from '@/im/channels/channelName';
import { captureCurrentImConversationSyncContext } from '@/im/model/syncContext';
import { listOf } from '@/im/sources/sourceRecords';
import { loadColleagues } from '@/im/spaces/colleagues';
import { fetchMyBots, fetchSpaceBots } from '../bots/botLists';
import { CalmRefresh } from './CalmRefresh';
import { EMPTY_ROSTER, type GroupEntry, type Roster } from './roster';

type ListName = keyof Roster;

/** `fresh` asks for a list that no cache has held. */
export type RosterSources = { [Name in ListName]: (spaceId: string, fresh: boolean) => Promise<Roster[Name]> };

const SERVICE: RosterSources = {
  async spaceMembers(spaceId, fresh) {
    const members = await loadColleagues(spaceId, fresh ? { maxAgeMs: 0 } : {});
    return members.map((member) => {
      const record = { ...member, orgData: member };
      return { ...record, name: namesOf(record)[0] ?? '' };
    });
  },
  myBots: fetchMyBots,
  spaceBots: fetchSpaceBots,
  myGroups: async (spaceId) =>
    listOf(await ZERuv.apiClient.get<GroupEntry[]>('/group/my', { param: { space_id: spaceId } })),
};

const ALL_LISTS = Object.keys(SERVICE) as ListName[];

/** Keeps the lists of the current space. An answer that a later load or another space has overtaken changes nothing. */
export class RosterLoader {
  /** Missing until the members have arrived. It is replaced, never changed. */
  roster: Roster | undefined;
  /** Why a list is missing or empty; the text may be empty. */
  failures: Partial<Record<ListName, string>> = {};

  readonly #sources: RosterSources;
  readonly #onChange: () => void;
  readonly #latest = new LatestAnswer();
  readonly #latestBots = new LatestAnswer();
  readonly #activation = new CalmRefresh();

  constructor(onChange: () => void, sources = SERVICE) {
    this.#onChange = onChange;
    this.#sources = sources;
  }

  /** The members must have come once. Any list that fails stays as it was, which is empty at first. */
  readonly load = async (): Promise<void> => {
    this.#activation.reset();
    const isNewest = this.#latest.begin();
    if (!ZERuv.shared.currentSpaceId) return this.#show(EMPTY_ROSTER, {});
    this.#show(this.roster, this.roster ? this.failures : {});

    const answer = await this.#fetch(ALL_LISTS, false);
    if (!answer || !isNewest()) return;
    const { lists, failures } = answer;
    const base = this.roster ?? (lists.spaceMembers && EMPTY_ROSTER);
    this.#show(base && { ...base, ...lists }, failures);
  };

  /** Catches up quietly when the page comes back into view: all lists are replaced, or none. */
  async refresh(): Promise<void> {
    if (!this.roster) return this.failures.spaceMembers === undefined ? undefined : this.load();
    if (!ZERuv.shared.currentSpaceId) return;
    await this.#activation.run(async (isWanted) => {
      const answer = await this.#fetch(ALL_LISTS, true);
      if (!answer || !isWanted() || Object.keys(answer.failures).length > 0) return false;
      this.#latest.drop();
      this.#show({ ...EMPTY_ROSTER, ...answer.lists }, {});
      return true;
    });
  }

  /** For after a bot's details, where it may have been added, renamed or removed. A failure changes nothing. */
  async refreshBots(): Promise<void> {
    if (!this.roster || !ZERuv.shared.currentSpaceId) return;
    const isNewest = this.#latestBots.begin();
    const answer = await this.#fetch(['myBots', 'spaceBots'], true);
    if (!answer || !isNewest()) return;
    const stillFailed = Object.entries(this.failures).filter(([name]) => !(name in answer.lists));
    this.#show({ ...this.roster, ...answer.lists }, Object.fromEntries(stillFailed));
  }

  rename(uid: string, name: string): void {
    const members = this.roster?.spaceMembers ?? [];
    const index = members.findIndex((member) => member.uid === uid);
    const member = members[index];
    if (!this.roster || !member || !name || member.name === name) return;
    this.#show({ ...this.roster, spaceMembers: members.with(index, { ...member, name }) }, this.failures);
  }

  /** Forgets the lists, and whatever is on its way. */
  clear(): void {
    this.#latest.drop();
    this.#latestBots.drop();
    this.#activation.reset();
    this.roster = undefined;
    this.failures = {};
  }

  /** Nothing when the space or the user has changed meanwhile. */
  async #fetch(names: readonly ListName[], fresh: boolean) {
    const isSameContext = captureCurrentImConversationSyncContext();
    const lists: Partial<Roster> = {};
    const failures: RosterLoader['failures'] = {};
    const fetchList = async <Name extends ListName>(name: Name) => {
      try {
        lists[name] = await this.#sources[name](ZERuv.shared.currentSpaceId, fresh);
      } catch (error) {
        failures[name] = extractErrorMsg(error);
      }
    };
    await Promise.all(names.map(fetchList));
    return isSameContext() ? { lists, failures } : undefined;
  }

  #show(roster: Roster | undefined, failures: RosterLoader['failures']): void {
    this.roster = roster;
    this.failures = failures;
    this.#onChange();
  }
}
