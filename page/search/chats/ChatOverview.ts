/*
 * Asks the service which conversations hold hits and keeps the answer as a status, a list and a
 * truncation flag for its listeners. A search aborts the request before it, clears the list and
 * waits 300 ms before it asks, so quick typing leads to one request. When messages change, the
 * same query is asked again, but the list stays visible meanwhile. Every change of state goes
 * through one method, which also takes out messages that are known to be gone.
 */
import { debounce } from '@/framework/timing/debounce';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import { hasGlobalSearchCriteria } from '../global/filters/globalFilterRules';
import type { GlobalSearchDataSource } from '../service/dataSources';
import { cleanGlobalFilters, wireKeyword } from '../service/requestBodies';
import type { GlobalSearchFilters } from '../service/searchRecords';
import { SearchService } from '../service/searchService';
import { ChangedMessages } from '../workspace/ChangedMessages';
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
  readonly #changed = new ChangedMessages({
    onGone: () => this.#countAgain(),
    // Concerns a conversation if its preview holds a hit by that sender, as hits beyond the
    // preview aren't known here.
    has: (id, uid) =>
      this.conversations.some(
        ({ channelId, preview }) => channelId === id && preview.some((hit) => hit.senderUid === uid),
      ),
    readAgain: () => this.#countAgain(),
  });
  #query?: ChatQuery;
  #request?: AbortController;
  /**
   * Grows by one with each request and is sent along, so an answer can be matched to its question.
   */
  #sequence = 0;

  constructor(service: Pick<SearchService, 'searchGroups'> = SearchService.shared) {
    super();
    this.#service = service;
  }

  /** Ends what was searched before. Without a query, or with nothing to look for, it rests. */
  search(query: ChatQuery | undefined): void {
    // Blanks without filters count as nothing to look for. The query is kept even then, but no
    // request follows.
    const runs = query !== undefined && hasGlobalSearchCriteria('messages', query.keyword, query.filters);
    this.#query = query;
    this.#changed.start(runs);
    this.#request?.abort();
    if (runs) this.#askSoon(query);
    else this.#askSoon.cancel();
    this.#show(runs ? 'loading' : 'idle');
  }

  readonly retry = (): void => this.search(this.#query);

  override renew(): void {
    if (this.status !== 'idle') this.#countAgain();
  }

  /** What is listed stays meanwhile, but for the hit itself. Only the service knows of those beyond the preview. */
  #countAgain(): void {
    if (!this.#query) return;
    // An answer already on its way was counted before the change, so it must not arrive after
    // this.
    this.#request?.abort();
    this.#askSoon(this.#query);
    // Passing the current values on filters them again. A hit removed earlier is no longer in the
    // preview, so it isn't subtracted twice.
    this.#show(this.status, this.conversations, this.isTruncated);
  }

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
      // An abort may come too late to stop the answer, hence the check after the wait. If the
      // service echoes no number, the answer is taken as the right one.
      if (signal.aborted || (answer.sequence ?? body.sequence) !== body.sequence) return;
      this.#show('ready', answer.conversations, answer.isTruncated);
    } catch {
      // A failed recount leaves a list that is already shown in place. An error shows when there
      // was no ready list to keep.
      if (!signal.aborted && this.status !== 'ready') this.#show('error');
    }
  }

  #show(status: ChatOverview['status'], conversations: ConversationSummary[] = [], isTruncated = false): void {
    const left = conversations.flatMap((conversation) => withoutGone(conversation, this.#changed));
    Object.assign(this, { status, conversations: left, isTruncated });
    this.notifyListener();
  }
}

/** The service's index may still hold a message that was just recalled. */
function withoutGone(conversation: ConversationSummary, changed: ChangedMessages): ConversationSummary | [] {
  const preview = conversation.preview.filter(({ messageId }) => !changed.isGone(messageId));
  // Takes off just the hits removed from the preview: 5 matches with one of 3 preview hits gone
  // leave 4, and a single match that is gone leaves 0, which drops the conversation.
  const matchCount = conversation.matchCount - (conversation.preview.length - preview.length);
  // Returning the same object keeps its identity for an unchanged conversation.
  if (preview.length === conversation.preview.length) return conversation;
  return matchCount > 0 ? { ...conversation, preview, matchCount } : [];
}
