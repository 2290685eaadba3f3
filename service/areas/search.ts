import { isSwitchedOn } from '../domain/appConfig';
import { forbidden } from '../domain/Refusal';
import type { Room } from '../domain/rooms';
import { groupsNamed, peopleNamed, wholeMessage } from '../domain/search/classic';
import { fileTypeCategories } from '../domain/search/fileTypes';
import { combinedHit, fileHit, mediaHit, messageHit, type ToHit } from '../domain/search/hits';
import { findDocuments, findDriveEntries } from '../domain/search/library';
import { type MessageQuery, matchesIn, roomsToSearch, SEARCHED_TYPES, withThreads } from '../domain/search/matches';
import { newestOnTop, pageAfter, topOf } from '../domain/search/order';
import { overviewOf } from '../domain/search/overview';
import { type Api, type Call, languageOf } from '../http/api';
import type { Fields } from '../http/Fields';
import { rememberReader } from '../http/readerCookie';
import { roomIn } from '../http/requestParts';
import {
  filtersIn,
  limitedKeywordIn,
  listIn,
  messageFiltersIn,
  pageSizeIn,
  pageWantedIn,
  roomFiltersIn,
  uncutKeywordIn,
  Zone,
} from './searchRequests';

type Handler = (call: Call) => unknown;
type Search = [path: string, types: number[], toHit: ToHit];

const IN_A_CONVERSATION: Search[] = [
  ['_search', SEARCHED_TYPES.messages, messageHit],
  ['_search_all', SEARCHED_TYPES.all, combinedHit],
  ['_search_media', SEARCHED_TYPES.media, mediaHit],
  ['_search_files', SEARCHED_TYPES.files, fileHit],
];

const IN_THE_SPACE: Search[] = [
  ['_search_global_messages', SEARCHED_TYPES.all, combinedHit],
  ['_search_global_files', SEARCHED_TYPES.files, fileHit],
];

function behind(flags: Parameters<typeof isSwitchedOn>[1][], handler: Handler): Handler {
  return (call) => {
    if (!flags.every((flag) => isSwitchedOn(call.service, flag))) throw forbidden();
    return handler(call);
  };
}

function queryIn(body: Fields, types: number[], zone: string): MessageQuery {
  return { keyword: limitedKeywordIn(body), types, ...messageFiltersIn(body, zone) };
}

function pageOfHits(call: Call, rooms: Room[], query: MessageQuery, toHit: ToHit) {
  const { hits, nextCursor } = pageAfter(matchesIn(call, rooms, query), pageWantedIn(call.body));
  return {
    data: hits.map((match) => toHit(call, match, query.keyword)),
    pagination: { next_cursor: nextCursor, has_more: nextCursor !== '' },
  };
}

export function searchRoutes(api: Api): void {
  const messageSearch = (method: 'get' | 'post', path: string, handler: Handler) =>
    api[method](`messages/${path}`, behind(['messages_search_on'], handler));

  for (const [path, types, toHit] of IN_A_CONVERSATION) {
    messageSearch('post', path, (call) =>
      pageOfHits(call, withThreads(call.service, roomIn(call)), queryIn(call.body, types, Zone.service), toHit),
    );
  }
  for (const [path, types, toHit] of IN_THE_SPACE) {
    messageSearch('post', path, (call) =>
      pageOfHits(call, roomsToSearch(call, roomFiltersIn(call.body)), queryIn(call.body, types, Zone.china), toHit),
    );
  }

  messageSearch('post', '_search_global_groups', (call) => {
    const { body } = call;
    const rooms = roomsToSearch(call, roomFiltersIn(body));
    const { groups, total } = overviewOf(call, rooms, queryIn(body, SEARCHED_TYPES.all, Zone.china));
    return {
      data: { sequence: body.optionalCount('sequence'), groups, total_groups: total, total_groups_approx: false },
      pagination: { has_more: total > groups.length },
    };
  });

  messageSearch('get', '_search_file_types', ({ http }) => ({ data: fileTypeCategories(languageOf(http)) }));

  api.post('search/global', (call) => {
    const { body, query } = call;
    const searcher = { ...call, spaceId: query.optionalText('space_id') || call.spaceId };
    const keyword = uncutKeywordIn(body, 'keyword');
    const limit = pageSizeIn(body, 'limit');
    const skipped = ((body.optionalCount('page') || 1) - 1) * limit;
    const rooms = body.has('channel_id') ? [roomIn(call)] : roomsToSearch(searcher);
    const contentTypes = listIn(body, 'content_type').map(Number);
    const matches = matchesIn(searcher, rooms, { keyword, types: SEARCHED_TYPES.all, contentTypes });
    const onlyMessages = body.optionalFlag('only_message');
    return {
      friends: onlyMessages ? [] : peopleNamed(searcher, keyword),
      groups: onlyMessages ? [] : groupsNamed(searcher, keyword),
      messages: topOf(matches, skipped + limit, newestOnTop)
        .slice(skipped)
        .map((match) => wholeMessage(searcher, match, keyword)),
    };
  });

  api.post(
    'docs/search',
    behind(['docs_on', 'docs_search_on'], (call) => {
      const { body } = call;
      rememberReader(call);
      const cursor = body.optionalText('cursor') ?? '';
      return findDocuments(call, uncutKeywordIn(body, 'q'), pageSizeIn(body, 'pageSize'), cursor);
    }),
  );

  api.post(
    'drive/search',
    behind(['drive_on', 'drive_search_on'], (call) => {
      const { body } = call;
      rememberReader(call);
      const searcher = { ...call, spaceId: body.optionalText('space_id') || call.spaceId };
      return findDriveEntries(searcher, uncutKeywordIn(body, 'q'), {
        types: listIn(filtersIn(body), 'types'),
        pageIndex: body.count('page_index', 0),
        size: pageSizeIn(body, 'page_size'),
      });
    }),
  );
}
