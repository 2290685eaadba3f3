/*
 * Turns operations on spaces into requests through one APIClient and evens out replies that come
 * as null or without a body. Rosters take a longer path: getRoster asks a cache keyed by space id,
 * whose loader runs getAllMembers, which in turn calls getMembers page by page. Requests that
 * leave or disband a space, remove members or change a role go through #changeRoster, which drops
 * the cached roster once the service has agreed. A request that bypasses it leaves the cached
 * roster as it was.
 */
import { Zoz } from '@/framework/analytics/zoz';
import { type CacheReadOptions, createAsyncCache } from '@/framework/requests/asyncCache';
import { abortError } from '@/framework/requests/withAbort';
import { APIClient, type GetOptions } from '@/framework/rest/apiClient';
import { apiPath } from '@/framework/rest/apiPath';
import {
  joinOutcomeOf,
  type SpaceInvite,
  type SpaceInviteInfo,
  SpaceJoinMode,
  type SpaceJoinReply,
  type SpaceMemberRecord,
  type SpaceRecord,
} from './spaceRecords';

const SPACE_ROSTER_TTL_MS = 30_000;
const SPACE_ROSTER_PAGE_LIMIT = 10_000;
/**
 * With 10,000 entries a page, a roster holds at most 200,000 members.
 */
const SPACE_ROSTER_MAX_PAGES = 20;

/** The client of the service's space interface. It keeps each roster for a moment, so that several screens share a load. */
export class SpaceService {
  static readonly shared = new SpaceService();

  readonly #api: APIClient;
  readonly #rosterCache = createAsyncCache<SpaceMemberRecord[]>({
    ttlMs: SPACE_ROSTER_TTL_MS,
    clone: (roster) => [...roster],
  });

  constructor(api = APIClient.shared) {
    this.#api = api;
  }

  async getMySpaces(options?: GetOptions): Promise<SpaceRecord[]> {
    const reply = await this.#api.get<SpaceRecord[] | { data?: SpaceRecord[] } | null>('space/my', options);
    // The list may come bare or under `data`. Null, an empty body and `{ data: null }` all end as
    // [], while an object without `data` is an error.
    const spaces = Array.isArray(reply) ? reply : reply?.data;
    // Without a space the user would be asked to create one.
    if (spaces === undefined && reply) throw new Error('The answer lists no spaces');
    return spaces ?? [];
  }

  async createSpace(name: string, description: string, joinMode: number = SpaceJoinMode.open) {
    return this.#api.post<{ space_id: string }>('space/create', { name, description, join_mode: joinMode });
  }

  async getSpace(spaceId: string): Promise<SpaceRecord> {
    return this.#api.get(apiPath`space/${spaceId}`);
  }

  async updateSpace(spaceId: string, fields: Partial<Pick<SpaceRecord, 'name' | 'description' | 'logo'>>) {
    return this.#api.put(apiPath`space/${spaceId}`, fields);
  }

  async createInvite(spaceId: string): Promise<SpaceInvite> {
    return this.#api.post(apiPath`space/${spaceId}/invite`, {});
  }

  async getInviteInfo(inviteCode: string): Promise<SpaceInviteInfo> {
    return this.#api.get(apiPath`space/invite/${inviteCode}`);
  }

  async joinSpace(inviteCode: string): Promise<SpaceJoinReply> {
    const reply = await this.#api.post<SpaceJoinReply | null>('space/join', { invite_code: inviteCode });
    // A reply without a body counts as joined, because joinOutcomeOf falls back to that. A join
    // that awaits approval or needs a space first isn't tracked.
    if (joinOutcomeOf(reply ?? {}) === 'joined') Zoz.shared.track('space_join_new');
    return reply || {};
  }

  async getMembers(spaceId: string, page = 1, limit = 50, signal?: AbortSignal): Promise<SpaceMemberRecord[]> {
    try {
      const path = apiPath`space/${spaceId}/members?page=${page}&limit=${limit}`;
      return (await this.#api.get<SpaceMemberRecord[] | null>(path, { signal })) || [];
    } catch (failure) {
      // Once the signal has fired, whatever the request failed with is reported as an abort, so
      // callers need to recognize one kind of error only.
      throw signal?.aborted ? abortError() : failure;
    }
  }

  /**
   * Pages count from 1. With a limit of 100, 250 members take three requests (100, 100, 50), and
   * 200 members take three as well, because only the empty third page shows the end. The result
   * never goes beyond maxPages pages, and an empty space id gives [] without a request.
   */
  async getAllMembers(spaceId: string, limit = 100, maxPages = 50, signal?: AbortSignal): Promise<SpaceMemberRecord[]> {
    const pages: SpaceMemberRecord[][] = [];
    while (spaceId && pages.length < maxPages) {
      const members = await this.getMembers(spaceId, pages.length + 1, limit, signal);
      // An abort can also come when a page has already arrived, and then getMembers doesn't throw.
      // This check keeps the loop from asking for the next page.
      if (signal?.aborted) throw abortError();
      pages.push(members);
      if (members.length < limit) break;
    }
    return pages.flat();
  }

  /** All members of the space. The list is the caller's own; the records in it are shared and must stay as they are. */
  async getRoster(spaceId: string, options?: CacheReadOptions): Promise<SpaceMemberRecord[]> {
    if (!spaceId) return [];
    // The load gets no signal because several callers may share it. A caller's signal goes to the
    // cache in the options and ends that caller's wait alone.
    const load = () => this.getAllMembers(spaceId, SPACE_ROSTER_PAGE_LIMIT, SPACE_ROSTER_MAX_PAGES);
    return this.#rosterCache.get(spaceId, load, options);
  }

  /**
   * Starts no load. A roster older than 30 seconds is still answered, so a screen has something to
   * show during a reload; after an invalidation there is none until the next load.
   */
  peekRoster(spaceId: string): SpaceMemberRecord[] | undefined {
    return this.#rosterCache.peek(spaceId);
  }

  invalidateRoster(spaceId: string): void {
    this.#rosterCache.invalidate(spaceId);
  }

  leaveSpace(spaceId: string) {
    return this.#changeRoster(spaceId, () => this.#api.post(apiPath`space/${spaceId}/leave`, {}));
  }

  disbandSpace(spaceId: string) {
    return this.#changeRoster(spaceId, () => this.#api.delete(apiPath`space/${spaceId}`));
  }

  removeMembers(spaceId: string, uids: string[]) {
    return this.#changeRoster(spaceId, () => this.#api.post(apiPath`space/${spaceId}/members/remove`, { uids }));
  }

  updateMemberRole(spaceId: string, uid: string, role: number) {
    return this.#changeRoster(spaceId, () => this.#api.put(apiPath`space/${spaceId}/members/${uid}/role`, { role }));
  }

  /**
   * The order matters: a roster loaded while the request is under way may still show the old
   * members, so the cache is cleared after the reply. This also keeps a load begun earlier from
   * being stored. If the request fails, the error skips the invalidation and the roster stays.
   */
  async #changeRoster(spaceId: string, request: () => Promise<unknown>): Promise<unknown> {
    const reply = await request();
    this.invalidateRoster(spaceId);
    return reply;
  }
}
