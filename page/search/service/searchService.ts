// The requests of every search. A failure is the REST client's; an answer of the wrong shape has no hits.
import { APIClient } from '@/framework/rest/apiClient';
import { isHttpOrigin, resolveWebOrigin } from '@/framework/rest/webOrigin';
import { CHANNEL_TYPE_GROUP, CHANNEL_TYPE_PERSON } from '@/imClient/channelIds';
import { finiteNumberOf, textOf } from '@/imClient/contents';
import type { JsonObject } from '@/imClient/frames';
import { optionalTextOf, recordOf, recordsOf, textsOf } from '@/messages/payload';
import type { LegacyChannelHit, LegacyGlobalSearchQuery, LegacyGlobalSearchResult } from './legacyRecords';
import { type HitMapper, type MappingContext, mapCombinedHit, mapFileHit, mapMediaHit, mapMessageHit } from './mapHits';
import { toChannelSearchRequestBody, toGlobalRequestBody } from './requestBodies';
import { plausibleMillis } from './searchDates';
import type {
  ChannelSearchQuery,
  ChannelSearchTab,
  DocSearchHit,
  DocSearchQuery,
  DocSearchResult,
  DriveSearchHit,
  DriveSearchQuery,
  DriveSearchResult,
  FileTypeCategory,
  GlobalSearchQuery,
  GlobalSearchTab,
  SearchPage,
} from './searchRecords';

/**
 * The `Record` type demands an entry for every tab, so a new tab won't compile without its path
 * and mapper. Mind the near twins: `message` searches one conversation and `messages` searches
 * all, with different mappers.
 */
const ROUTES: Record<ChannelSearchTab | GlobalSearchTab, [path: string, map: HitMapper]> = {
  all: ['messages/_search_all', mapCombinedHit],
  message: ['messages/_search', mapMessageHit],
  media: ['messages/_search_media', mapMediaHit],
  file: ['messages/_search_files', mapFileHit],
  messages: ['messages/_search_global_messages', mapCombinedHit],
  files: ['messages/_search_global_files', mapFileHit],
};

/**
 * A global search has no conversation of its own to lend its hits, unlike a channel search, whose
 * query serves as the context.
 */
const NO_CHANNEL: MappingContext = { channelId: '', channelType: 0 };

export class SearchService {
  static readonly shared = new SearchService();

  readonly #api: APIClient;

  constructor(api = APIClient.shared) {
    this.#api = api;
  }

  async searchChannelMessages(query: ChannelSearchQuery): Promise<SearchPage> {
    const [path, map] = ROUTES[query.tab];
    // The query doubles as the mapping context, since it carries the `channelId` and `channelType`
    // that the hits belong to.
    return foldResponse(await this.#api.post(path, toChannelSearchRequestBody(query)), map, query);
  }

  async searchGlobalMessages(query: GlobalSearchQuery, selfUid: string): Promise<SearchPage> {
    const [path, map] = ROUTES[query.tab];
    const reply = await this.#api.post(path, toGlobalRequestBody(query, selfUid), { signal: query.signal });
    return foldResponse(reply, map, NO_CHANNEL);
  }

  /** The conversations that hold hits. The answer echoes `sequence`. */
  searchGroups(body: { keyword: string; sequence: number; filters: object }, signal?: AbortSignal): Promise<unknown> {
    // The reply goes back unchecked, hence `unknown`: the caller has to test its shape and compare
    // `sequence` to tell a late answer from the current one.
    return this.#api.post('messages/_search_global_groups', body, { signal });
  }

  async searchDocs({ keyword, pageSize, cursor, signal }: DocSearchQuery): Promise<DocSearchResult> {
    // A path with a leading slash replaces the whole path of `apiURL`, so a base ending in `/v1/`
    // still gives `/api/v1/docs/search`. A relative base would make `new URL` throw, which is why
    // the other branch stays relative.
    const { apiURL } = this.#api.config;
    // Documents are a service of their own, under a fixed root of the same host.
    const path = isHttpOrigin(apiURL) ? new URL('/api/v1/docs/search', apiURL).href : 'docs/search';
    const body = { q: keyword, pageSize, cursor: cursor || undefined };
    const reply = recordOf(await this.#api.post(path, body, { signal }));
    // `flatMap` drops an `undefined` as an empty list, so one unusable hit doesn't cost the
    // others.
    const items = recordsOf(reply.items).flatMap((hit) => toDocHit(hit) ?? []);
    const nextCursor = textOf(reply.nextCursor) || undefined;
    // A total of 0 from the service stands, because `??` only replaces a missing one. With no
    // total and 20 hits, one of them unusable, the result is 19.
    return { total: finiteNumberOf(reply.total) ?? items.length, items, nextCursor };
  }

  async searchDrive(query: DriveSearchQuery, signal?: AbortSignal): Promise<DriveSearchResult> {
    const { q, scope = 'all', page_index = 0, page_size = 20, space_id, filters } = query;
    const body = { q, scope, page_index, page_size, space_id, filters };
    // The drive has a root of its own, so this call passes a `baseURL` and the path is just
    // `search`.
    const baseURL = `${resolveWebOrigin(globalThis.location?.origin, this.#api.config.apiURL)}/v1/drive/`;
    const reply = recordOf(await this.#api.post('search', body, { baseURL, signal }));
    const items = recordsOf(reply.items).flatMap((hit) => toDriveHit(hit) ?? []);
    // Only a literal `true` counts; a missing flag means the list is complete.
    return { total: finiteNumberOf(reply.total) ?? items.length, truncated: reply.truncated === true, items };
  }

  async getGlobalFileTypes(signal?: AbortSignal): Promise<FileTypeCategory[]> {
    const reply = await this.#api.get('messages/_search_file_types', { signal });
    // Unlike the hits of a search, no entry is dropped here, even one without a key.
    return listOf(reply).map(({ key, label, exts }) => ({
      key: textOf(key),
      label: textOf(label),
      exts: textsOf(exts),
    }));
  }

  async searchLegacyGlobal(query: LegacyGlobalSearchQuery): Promise<LegacyGlobalSearchResult> {
    const { keyword = '', page, limit, channelId, spaceId } = query;
    // Spreading a falsy value adds nothing, so `channel_id` and `channel_type` are sent together
    // or not at all, and `only_message` is either 1 or absent.
    const body = {
      keyword,
      page,
      limit,
      content_type: query.contentTypes,
      ...(channelId && { channel_id: channelId, channel_type: query.channelType }),
      ...(query.onlyMessage && { only_message: 1 }),
    };
    // Encoding keeps an id such as `a&b` in one parameter, as `a%26b`.
    const path = spaceId ? `search/global?space_id=${encodeURIComponent(spaceId)}` : 'search/global';
    // The type argument checks nothing at run time, so each list is tested below before use.
    const reply = await this.#api.post<Partial<LegacyGlobalSearchResult> | undefined>(path, body);
    return {
      friends: withChannelType(reply?.friends, CHANNEL_TYPE_PERSON),
      groups: withChannelType(reply?.groups, CHANNEL_TYPE_GROUP),
      messages: Array.isArray(reply?.messages) ? reply.messages : [],
    };
  }
}

/** People and groups come in lists of their own, so their hits need not name it. */
function withChannelType<Hit extends LegacyChannelHit>(hits: Hit[] | undefined, channelType: number): Hit[] {
  if (!Array.isArray(hits)) return [];
  // The spread comes first so that the filled-in type isn't overwritten by an `undefined` one. A
  // type that the hit does name wins, even 0.
  return hits.map((hit) => ({ ...hit, channel_type: hit.channel_type ?? channelType }));
}

/** A bare list, or one under `data`. */
function listOf(reply: unknown): JsonObject[] {
  return recordsOf(Array.isArray(reply) ? reply : recordOf(reply).data);
}

/**
 * Shared by channel and global searches. Without a `pagination` record the page counts as the last
 * one. An empty cursor becomes `undefined`, and `SearchPager` decides what follows when more is
 * promised without one.
 */
function foldResponse(reply: unknown, map: HitMapper, context: MappingContext): SearchPage {
  const { next_cursor, has_more } = recordOf(recordOf(reply).pagination);
  return {
    items: listOf(reply).flatMap((hit) => map(hit, context) ?? []),
    hasMore: has_more === true,
    nextCursor: textOf(next_cursor) || undefined,
  };
}

function toDocHit(hit: JsonObject): DocSearchHit | undefined {
  const docId = textOf(hit.docId);
  // The id is what tells documents apart, so a hit without one is left out.
  if (!docId) return undefined;
  return {
    docId,
    title: optionalTextOf(hit.title),
    docType: optionalTextOf(hit.docType),
    highlight: optionalTextOf(hit.highlight),
    updatedAt: plausibleMillis(hit.updatedAt),
  };
}

function toDriveHit(hit: JsonObject): DriveSearchHit | undefined {
  const file_id = finiteNumberOf(hit.file_id);
  const space_id = textOf(hit.space_id);
  // Compared with `undefined` because a `file_id` of 0 is a valid number and must pass; an empty
  // `space_id` must not.
  if (file_id === undefined || !space_id) return undefined;
  const { name, body } = recordOf(hit.highlights);
  // The raw hit is spread first, so the checked values replace its own. `path` and both highlight
  // lists are set even if the service sent none.
  return {
    ...hit,
    file_id,
    space_id,
    path: textsOf(hit.path),
    highlights: { name: textsOf(name), body: textsOf(body) },
  };
}
