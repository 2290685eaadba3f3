// Queries in the service's words. A member without a value is undefined here, and so absent from the JSON.
import { MessageContentTypeConst } from '@/im/model/contentTypes';
import { secondsToDateOnly, secondsToDateOnlyCN } from './searchDates';
import type {
  ChannelSearchFilters,
  ChannelSearchQuery,
  GlobalSearchFilters,
  GlobalSearchQuery,
  GlobalSearchTab,
} from './searchRecords';

export const CHANNEL_SEARCH_KEYWORD_MAX_RUNES = 64;
/**
 * Senders beyond this number are left out of the request without a word.
 */
const MAX_SENDERS = 50;

/** They hold no text, so the service finds them only without a keyword. */
export const BROWSE_ONLY_TYPES: number[] = [MessageContentTypeConst.image, MessageContentTypeConst.smallVideo];

/** In code points, as the service counts. */
export function countChannelSearchKeywordRunes(keyword: string): number {
  // Spreading a string walks its code points, so `😀` counts as 1 although its `length` is 2.
  return [...keyword].length;
}

export function truncateChannelSearchKeyword(keyword: string): string {
  // Cutting by code points never splits a surrogate pair: of seventy `😀`, 64 whole ones remain.
  return [...keyword].slice(0, CHANNEL_SEARCH_KEYWORD_MAX_RUNES).join('');
}

export function wireKeyword(typed: string): string {
  // Trimmed first, so that blanks at the edges don't use up the 64.
  return truncateChannelSearchKeyword(typed.trim());
}

/** The order alone narrows nothing. */
export function hasEffectiveFilters({ senderUids, startAt, endAt }: ChannelSearchFilters): boolean {
  // A time of 0 counts as no date, just as it does in `cleanFilters`.
  return senderUids.length > 0 || Boolean(startAt || endAt);
}

/** Pictures and files can be browsed; messages need something to look for. */
export function shouldRunChannelSearch({
  keyword,
  filters,
  tab,
}: Pick<ChannelSearchQuery, 'keyword' | 'filters' | 'tab'>): boolean {
  return tab === 'media' || tab === 'file' || keyword.trim() !== '' || hasEffectiveFilters(filters);
}

/**
 * The media tab never sends a keyword and the file tab only a filled one; the other tabs send even
 * an empty one. Days are local here. The first page has no cursor yet and sends an empty one.
 */
export function toChannelSearchRequestBody(query: ChannelSearchQuery) {
  const { tab, filters } = query;
  const keyword = wireKeyword(query.keyword);
  return {
    channel_type: query.channelType,
    channel_id: query.channelId,
    filters: cleanFilters(filters, secondsToDateOnly),
    sort: filters.sort,
    page_size: query.limit,
    cursor: query.cursor ?? '',
    keyword: tab === 'media' || (tab === 'file' && !keyword) ? undefined : keyword,
  };
}

export function toGlobalRequestBody({ tab, keyword, filters, cursor, limit }: GlobalSearchQuery, selfUid: string) {
  return {
    keyword: wireKeyword(keyword),
    sort: filters.sort,
    page_size: limit,
    cursor: cursor ?? '',
    filters: cleanGlobalFilters(filters, tab, keyword, selfUid),
  };
}

/**
 * Expects the keyword as typed and only asks whether it is blank. Members lose duplicates, empty
 * uids and the user's own, so `ann`, an empty one, `bo` and `bo` become just `bo` when `ann` is
 * searching.
 */
export function cleanGlobalFilters(
  filters: GlobalSearchFilters,
  tab: GlobalSearchTab,
  keyword: string,
  selfUid: string,
) {
  const channels = filters.channels.map((each) => ({ channel_id: each.channelId, channel_type: each.channelType }));
  return {
    ...cleanFilters(filters, secondsToDateOnlyCN),
    member_uids: filled([...new Set(filters.memberUids)].filter((uid) => uid && uid !== selfUid)),
    channel_ids: filled(channels),
    channel_types: filled([...new Set(filters.channelTypes)]),
    ...(tab === 'messages' ? messageFilters(filters, keyword) : fileFilters(filters)),
  };
}

/** `pdf` for ` .PDF`. */
export function normalizeExtension(extension: string): string {
  // Trimming comes first, or a dot after a blank would be missed. Only one leading dot goes, so
  // `tar.gz` keeps its own.
  return extension.trim().toLowerCase().replace(/^\./, '');
}

/**
 * The caller picks the calendar through `dayOf`, as one instant can fall on different days locally
 * and in Shanghai.
 */
function cleanFilters({ senderUids, startAt, endAt }: ChannelSearchFilters, dayOf: (seconds: number) => string) {
  return {
    sender_ids: filled(senderUids.slice(0, MAX_SENDERS)),
    sent_at_from: startAt ? dayOf(startAt) : undefined,
    sent_at_to: endAt ? dayOf(endAt) : undefined,
  };
}

function messageFilters({ contentTypes }: GlobalSearchFilters, keyword: string) {
  // With the keyword `report`, the types 1, 2 and 5 shrink to 1; with a blank one all three are
  // sent.
  const leftOut = keyword.trim() ? BROWSE_ONLY_TYPES : [];
  return { content_types: filled(contentTypes.filter((type) => Number.isFinite(type) && !leftOut.includes(type))) };
}

/**
 * A limit of 0 means none. Fractions are rounded down, so 1.5 is sent as 1.
 */
function fileFilters({ fileExts, fileSizeMin = 0, fileSizeMax = 0 }: GlobalSearchFilters) {
  return {
    file_exts: filled(fileExts.map(normalizeExtension)),
    file_size_min: fileSizeMin > 0 ? Math.floor(fileSizeMin) : undefined,
    file_size_max: fileSizeMax > 0 ? Math.floor(fileSizeMax) : undefined,
  };
}

/**
 * Makes an empty list undefined, so that it leaves the JSON instead of standing there as a filter
 * without choices.
 */
function filled<Value>(list: Value[]): Value[] | undefined {
  return list.length > 0 ? list : undefined;
}
