/*
 * Gathers the chats, groups and people that a picker can offer, and adds the hits of a search.
 * Each source begins with its cached rows; `load` asks for the rest, and each answer leads through
 * `refresh` to `#collect`, which rebuilds `all`, and then to the owner's callback. An instance
 * belongs to the scope it was made in: after a change `refresh` does nothing, and the owner has to
 * make a new one.
 */
import { ZERuv } from '@/framework/app/ZERuv';
import { LatestAnswer } from '@/framework/requests/latestAnswer';
import { loadChannelInfo } from '@/im/channels/useChannelInfo';
import type { ForwardItem } from '@/im/services/overlayHost';
import { listOf } from '@/im/sources/sourceRecords';
import { isJsonObject } from '@/imClient/frames';
import type { ChannelInfo } from '@/imClient/records';
import { readChatItems } from './chatItems';
import { forwardSources, type SourceName, SourceReading } from './ForwardSource';
import { type ForwardTab, scopeByTab } from './filter';
import { candidateToForwardItem, channelOf, mergeForwardSources, nestThreads, toForwardItem } from './forwardItems';
import { readForwardScope } from './forwardScope';

/**
 * With 2, the keyword "a" clears the hits and "ab" asks the service.
 */
const SHORTEST_SEARCH = 2;

/**
 * The sources whose loading and failure a tab reports, and which its retry asks again. The sidebar
 * lists only narrow a tab; the items themselves come from the conversations, groups, people and
 * hits.
 */
const SOURCES_OF_TAB: Record<ForwardTab, SourceName[]> = {
  followed: ['follow', 'groups', 'people'],
  recent: ['recent', 'groups', 'people'],
  group: ['groups'],
  direct: ['people'],
};

/** Everybody whom one picker can offer in one scope. Once that scope has ended it changes no more. */
export class ForwardCandidates {
  readonly #scope = readForwardScope();
  readonly #onChange: () => void;
  readonly #latestSearch = new LatestAnswer();
  /**
   * An id is added before its answer and stays after a failure, so a row that comes into view
   * again asks no second time.
   */
  readonly #infoRequested = new Set<string>();
  #hits: ForwardItem[] = [];
  /** A space has thousands of people, so their items are made once for each answer. */
  #people: { rows: readonly ChannelInfo[]; items: ForwardItem[] } = { rows: [], items: [] };
  /** The ids in the order in which they were first listed. Sorted anew, the list would move under a click. */
  readonly #places = new Set<string>();
  all: readonly ForwardItem[] = [];

  readonly refresh = (): void => {
    if (!this.isCurrent) return;
    this.#collect();
    this.#onChange();
  };

  /**
   * This has to stay below `refresh`: fields are set in order, and above it the readings would be
   * given undefined as their callback.
   */
  readonly #sources = {
    follow: new SourceReading(forwardSources.follow, this.refresh),
    recent: new SourceReading(forwardSources.recent, this.refresh),
    groups: new SourceReading(forwardSources.groups, this.refresh),
    people: new SourceReading(forwardSources.people, this.refresh),
  };

  constructor(onChange: () => void) {
    this.#onChange = onChange;
    // The callback isn't called here, because the owner may still be waiting for this very
    // instance and couldn't read it yet.
    this.#collect();
  }

  get isCurrent(): boolean {
    return this.#scope === readForwardScope();
  }

  /** Asks for what was not in the cache. */
  load(): void {
    for (const source of Object.values(this.#sources)) if (source.status === 'loading') void source.load();
  }

  retry(tab: ForwardTab): void {
    for (const source of this.#sourcesOf(tab)) if (source.status === 'failed') void source.load();
  }

  stateOf(tab: ForwardTab): { loading: boolean; loadError: boolean } {
    const statuses = this.#sourcesOf(tab).map(({ status }) => status);
    return { loading: statuses.includes('loading'), loadError: statuses.includes('failed') };
  }

  itemsOf(tab: ForwardTab): ForwardItem[] {
    return scopeByTab(this.all, tab, { follow: this.#sources.follow.rows, recent: this.#sources.recent.rows });
  }

  /** The service may know chats that no list has. They stay until the next answer; a failed search adds none. */
  search(keyword: string): void {
    this.#latestSearch.drop();
    const { searchChatCandidates, shared } = ZERuv;
    if (!searchChatCandidates || keyword.length < SHORTEST_SEARCH) {
      // This path calls no callback, so whoever calls `search` has to list the items afterwards,
      // as ForwardVM does.
      this.#hits = [];
      this.#collect();
      return;
    }
    void this.#latestSearch.run(
      () => searchChatCandidates({ keyword, ...(shared.currentSpaceId && { space_id: shared.currentSpaceId }) }),
      (hits) => {
        this.#hits = listOf(hits).filter(isJsonObject).map(candidateToForwardItem);
        this.refresh();
      },
      (error) => console.warn('[forward] the search failed', error),
    );
  }

  requestChannelInfoIfNeeded(item: ForwardItem): void {
    if (!item.channelID || this.#infoRequested.has(item.channelID)) return;
    this.#infoRequested.add(item.channelID);
    void loadChannelInfo(channelOf(item));
  }

  #sourcesOf(tab: ForwardTab) {
    return SOURCES_OF_TAB[tab].map((name) => this.#sources[name]);
  }

  #collect(): void {
    const { groups, people } = this.#sources;
    // The rows are compared by identity, so a source has to give a new array for a new answer;
    // rows changed in place would go unnoticed.
    if (people.rows !== this.#people.rows) {
      this.#people = { rows: people.rows, items: people.rows.map((info) => toForwardItem(info.channel, info)) };
    }
    const known = mergeForwardSources(readChatItems(groups.rows), this.#people.items);
    const byId = new Map(known.map((item) => [item.channelID, item]));
    for (const id of byId.keys()) this.#places.add(id);
    // If a, b were listed first and c, b, a are known now, the result is a, b, c. An id that is no
    // longer known is passed over but keeps its place for a return.
    const inPlace = [...this.#places].flatMap((id) => byId.get(id) ?? []);
    this.all = mergeForwardSources(nestThreads(inPlace), this.#hits);
  }
}
