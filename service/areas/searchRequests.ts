import { invalid } from '../domain/Refusal';
import { Keyword } from '../domain/search/keyword';
import type { MessageFilters, RoomFilters } from '../domain/search/matches';
import { newestOnTop, oldestOnTop, type PageWanted } from '../domain/search/order';
import { Fields } from '../http/Fields';
import { channelIn } from '../http/requestParts';

const MAX_KEYWORD_CODE_POINTS = 64;
const MAX_PAGE_SIZE = 100;
const DEFAULT_PAGE_SIZE = 20;
/** The searches that don't cut their keyword by themselves. */
const MAX_UNCUT_LENGTH = 1000;

/** The zones in which days are counted, as they end a date-time text. */
export const Zone = { service: '', china: '+08:00' } as const;

export function limitedKeywordIn(body: Fields): Keyword {
  const text = body.optionalText('keyword') ?? '';
  if ([...text].length > MAX_KEYWORD_CODE_POINTS) throw invalid('keyword');
  return new Keyword(text);
}

export function uncutKeywordIn(body: Fields, name: string): Keyword {
  return new Keyword(body.optionalText(name, MAX_UNCUT_LENGTH));
}

export function pageSizeIn(body: Fields, name: string): number {
  const size = body.optionalCount(name) || DEFAULT_PAGE_SIZE;
  if (size > MAX_PAGE_SIZE) throw invalid(name);
  return size;
}

export function pageWantedIn(body: Fields): PageWanted {
  return {
    order: body.optionalText('sort') === 'time_asc' ? oldestOnTop : newestOnTop,
    size: pageSizeIn(body, 'page_size'),
    cursor: body.optionalText('cursor') ?? '',
  };
}

export const listIn = (fields: Fields, name: string) => (fields.has(name) ? fields.texts(name) : []);

export const filtersIn = (body: Fields) => new Fields(body.all.filters);

export function messageFiltersIn(body: Fields, zone: string): MessageFilters {
  const filters = filtersIn(body);
  function secondsOf(name: string, timeOfDay: string): number | undefined {
    const day = filters.optionalText(name);
    if (!day) return undefined;
    const time = /^\d{4}-\d\d-\d\d$/.test(day) ? Date.parse(`${day}T${timeOfDay}${zone}`) : Number.NaN;
    if (Number.isNaN(time)) throw invalid(name);
    return time / 1000;
  }
  return {
    senders: listIn(filters, 'sender_ids'),
    contentTypes: listIn(filters, 'content_types').map(Number),
    extensions: listIn(filters, 'file_exts').map((extension) => extension.toLowerCase()),
    from: secondsOf('sent_at_from', '00:00:00'),
    to: secondsOf('sent_at_to', '23:59:59'),
    minSize: filters.optionalCount('file_size_min'),
    maxSize: filters.optionalCount('file_size_max'),
  };
}

export function roomFiltersIn(body: Fields): RoomFilters {
  const filters = filtersIn(body);
  return {
    members: listIn(filters, 'member_uids'),
    channels: filters.has('channel_ids') ? filters.items('channel_ids').map(channelIn) : [],
    channelTypes: listIn(filters, 'channel_types').map(Number),
  };
}
