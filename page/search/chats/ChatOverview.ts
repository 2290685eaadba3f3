import { debounce } from '@/framework/timing/debounce';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import { hasGlobalSearchCriteria } from '../global/filters/globalFilterRules';
import type { GlobalSearchDataSource } from '../service/dataSources';
import { cleanGlobalFilters, wireKeyword } from '../service/requestBodies';
import type { GlobalSearchFilters } from '../service/searchRecords';
import { SearchService } from '../service/searchService';
import { type ConversationSummary, mapOverviewResponse } from './mapOverview';

const SEARCH_DEBOUNCE_MS = 300;

export interface ChatQuery {
  keyword: string;
  filters: GlobalSearchFilters;
  dataSource: GlobalSearchDataSource;
}

/** The first step of a search through all chats: which conversations hold hits. */
export class ChatOverview extends ProviderListener {
  status: 'idle' | 'loading' | 'ready' | 'error' = 'idle';
  conversations: ConversationSummary[] = [];
  isTruncated = false;

  readonly #service: Pick<SearchService, 'searchGroups'>;
  readonly #askSoon = debounce((query: ChatQuery) => void this.#ask(query), SEARCH_DEBOUNCE_MS);
  #query?: ChatQuery;
  #request?: AbortController;
  #sequence = 0;

  constructor(service: Pick<SearchService, 'searchGroups'> = SearchService.shared) {
    super();
    this.#service = service;
  }

  /** Ends what was searched before. Without a query, or with nothing to look for, it rests. */
  search(query: ChatQuery | undefined): void {
    const runs = query !== undefined && hasGlobalSearchCriteria('messages', query.keyword, query.filters);
    this.#query = query;
    this.#request?.abort();
    if (runs) this.#askSoon(query);
    else this.#askSoon.cancel();
    this.#show(runs ? 'loading' : 'idle');
  }

  readonly retry = (): void => this.search(this.#query);

  async #ask({ keyword, filters, dataSource }: ChatQuery): Promise<void> {
    this.#request = new AbortController();
    const { signal } = this.#request;
    const body = {
      keyword: wireKeyword(keyword),
      sequence: ++this.#sequence,
      filters: cleanGlobalFilters(filters, 'messages', keyword, dataSource.getSelfUid()),
    };
    try {
      const answer = mapOverviewResponse(await this.#service.searchGroups(body, signal), dataSource.getSender);
      if (signal.aborted || (answer.sequence ?? body.sequence) !== body.sequence) return;
      this.#show('ready', answer.conversations, answer.isTruncated);
    } catch {
      if (!signal.aborted) this.#show('error');
    }
  }

  #show(status: ChatOverview['status'], conversations: ConversationSummary[] = [], isTruncated = false): void {
    Object.assign(this, { status, conversations, isTruncated });
    this.notifyListener();
  }
}
