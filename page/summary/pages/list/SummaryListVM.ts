import { Zoz } from '@/framework/analytics/zoz';
import { subscribeBus } from '@/framework/app/bus';
import { ZERuv } from '@/framework/app/ZERuv';
import { LatestAnswer } from '@/framework/requests/latestAnswer';
import { t } from '@/framework/text/i18n';
import { debounce } from '@/framework/timing/debounce';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import { isConversationMenu } from '@/im/services/readAttention';
import { commitSummaryAttentionBadge, getSummaryAttentionBadge } from '../../attention/badge';
import { failureText } from '../../detail/model/failures';
import { listenToSummaryEvent, sendSummaryEvent } from '../../events';
import { type ListSummariesQuery, listSummaries } from '../../service/calls/tasks';
import { isTerminalStatus } from '../../service/labels';
import { requestSummaryDetailAction, type SummaryDetailAction } from '../../service/pendingActions';
import type { BatchStatusEntry, SummaryTask, SummaryTaskList, TaskStatus } from '../../service/records';
import { openSummaryCreation, openSummaryHome, openSummaryTask } from '../rightPane';
import { CardCommands } from './cardCommands';
import { ListStatusPoll } from './ListStatusPoll';
import { fetchSummaryListPrefix, SummaryPaginationDriftError } from './listPrefix';

const PAGE_SIZE = 20;
const CHAT_PAGE_SIZE = 50;
const SEARCH_PAUSE_MS = 400;
const LOAD_MORE_RETRY_COOLDOWN_MS = 3000;

type Shown = Pick<
  SummaryListVM,
  'items' | 'total' | 'keyword' | 'status' | 'isLoading' | 'isLoadingMore' | 'error' | 'hasFailedMore' | 'activeTaskId'
>;
type Patch = (task: SummaryTask) => SummaryTask;

/** With the workbench there is one way to a new summary, and two without it. */
type CreationMode = 'unified' | 'normal' | 'agent';

export interface SummaryListHost {
  /** Lists only what was made from this chat. It stands beside the chat then, and the rest comes from its host. */
  channelId?: string;
  onViewDetail?(taskId: number): void;
  onContinueOptimize?(task: SummaryTask): void;
  onCreateNew?(mode: CreationMode): void;
}

/** The user's summaries in the current space, or those that were made from one chat. */
export class SummaryListVM extends ProviderListener {
  items: readonly SummaryTask[] = [];
  /** Unknown until the service has answered for this space, and where none were found, for these words. */
  total?: number;
  /** There may be more than what is listed. */
  isFiltered = false;
  /** Names the query that has found what is listed. */
  foundFor?: string;
  keyword = '';
  status?: TaskStatus;
  isLoading = true;
  isLoadingMore = false;
  error?: string;
  /** The page after those that are listed could not be loaded. */
  hasFailedMore = false;
  /** Its page is open. */
  activeTaskId?: number;

  readonly commands = new CardCommands(this);
  readonly pageSize: number;
  readonly #host: () => SummaryListHost;
  readonly #channelId?: string;
  readonly #loads = new LatestAnswer();
  readonly #poll = new ListStatusPoll(
    () => this.#isUnderCurrentMenu,
    (entries, taskIds) => this.#takeStatuses(entries, taskIds),
  );
  readonly #searchSoon = debounce(() => void this.#search(), SEARCH_PAUSE_MS);
  /** What was read since the page opened. A load that began before still brings the older row. */
  readonly #patches: Patch[] = [];
  /** Unfinished, but the service has no status for them: they may have been deleted elsewhere. */
  #lostTasks = '';
  /** The running load is to say so when it fails. */
  #isAwaited = false;
  #nextMoreAt = 0;
  /** The list's end is in view, but a load has overtaken the next page or held it up. */
  #needsMore = false;
  /** The menu's number as the newest answer of this space has told it. */
  #attentionCount?: number;
  #stops: (() => void)[] = [];

  constructor(host: () => SummaryListHost) {
    super();
    this.#host = host;
    this.#channelId = host().channelId;
    this.pageSize = this.#channelId ? CHAT_PAGE_SIZE : PAGE_SIZE;
  }

  /** A visited menu's page stays mounted while another is shown. */
  get #isUnderCurrentMenu(): boolean {
    const { currentMenuId } = ZERuv;
    return this.#channelId === undefined ? currentMenuId === 'summary' : isConversationMenu(currentMenuId);
  }

  /** What is listed was found for another filter. */
  get isOutdated(): boolean {
    return this.foundFor !== JSON.stringify(this.#query());
  }

  get hasMore(): boolean {
    return this.items.length < (this.total ?? 0);
  }

  override didMount(): void {
    void this.load();
    const loadAgain = () => void this.load({ quietly: true });
    this.#stops = [
      subscribeBus('summary-space-changed', () => this.#enterSpace()),
      subscribeBus('summary-list-refresh-requested', loadAgain),
      subscribeBus('summary-attention-changed', () => {
        const known = this.#attentionCount;
        if (known !== undefined && known !== getSummaryAttentionBadge()) loadAgain();
      }),
      subscribeBus('vz:nav-menu-activated', ({ menuId }) => menuId === 'summary' && loadAgain()),
      subscribeBus('vz:active-menu-changed', () => this.#poll.follow(this.items)),
      listenToSummaryEvent('summary-task-regenerated', loadAgain),
      listenToSummaryEvent('summary-read', (read) => this.#patch(readPatch(read))),
      listenToSummaryEvent('summary-detail-active', ({ taskId }) => this.#update({ activeTaskId: taskId })),
      listenToSummaryEvent('summary-detail-inactive', ({ taskId }) => {
        if (taskId === this.activeTaskId) this.#update({ activeTaskId: undefined });
      }),
    ];
  }

  override didUnMount(): void {
    for (const stop of this.#stops.splice(0)) stop();
    this.#loads.drop();
    this.#searchSoon.cancel();
    this.#poll.stop();
    sendSummaryEvent('summary-list-unmount');
  }

  readonly open = (task: SummaryTask): void => {
    Zoz.shared.track('smart_summary_opened', { summary_id: task.task_id, status: task.status });
    this.openTask(task.task_id);
  };

  openTask(taskId: number, action?: SummaryDetailAction): void {
    const { onViewDetail } = this.#host();
    if (onViewDetail) {
      requestSummaryDetailAction(taskId, ZERuv.shared.currentSpaceId, action);
      // In the place of the list.
      onViewDetail(taskId);
    } else {
      this.#update({ activeTaskId: taskId });
      openSummaryTask(taskId, action);
    }
  }

  /** The user has the task no longer, so its page would only fail. */
  closeTask(taskId: number): void {
    if (taskId === this.activeTaskId) openSummaryHome();
  }

  continueOptimizing(task: SummaryTask): void {
    const { onContinueOptimize } = this.#host();
    if (onContinueOptimize) onContinueOptimize(task);
    else sendSummaryEvent('summary-open-chat-with-reference', task);
  }

  create(mode: CreationMode): void {
    Zoz.shared.track('smart_summary_create_clicked');
    if (mode === 'agent') Zoz.shared.track('smart_summary_mode_switched', { mode });
    const { onCreateNew } = this.#host();
    if (onCreateNew) onCreateNew(mode);
    else openSummaryCreation({ source: 'summary_list', legacyInitialMode: mode === 'agent' ? 'agent' : 'normal' });
  }

  override renew(): void {
    void this.load({ quietly: true });
  }

  /**
   * The first page anew. What is listed stays in view until the answer. A quiet load reads as much as is listed, so that
   * nobody loses their place, and leaves a failure unsaid.
   */
  readonly load = async ({ quietly = false } = {}): Promise<boolean> => {
    const isCurrent = this.#beginLoad();
    const startedAt = Date.now();
    const query = this.#query();
    const knownPatches = this.#patches.length;
    // A quiet load that overtakes another one answers for it too.
    this.#isAwaited ||= !quietly;
    this.#nextMoreAt = 0;
    this.#needsMore ||= this.isLoadingMore;
    const cleared = { isLoadingMore: false, hasFailedMore: false, ...(!quietly && { error: undefined }) };
    this.#update({ isLoading: true, ...cleared });
    try {
      const { length } = this.items;
      const list =
        quietly && length > this.pageSize
          ? await fetchSummaryListPrefix(query, length, isCurrent)
          : await listSummaries({ ...query, page: 1, page_size: this.pageSize });
      if (!list || !isCurrent()) return false;
      this.#attentionCount = list.attention_count;
      // The counters are the user's own, whatever the filter. An older service sends none.
      const isCounted = !this.#channelId && Number.isFinite(list.attention_count);
      if (isCounted) commitSummaryAttentionBadge(list.attention_count, startedAt);
      this.#show(list, query, knownPatches);
      this.#endLoad(undefined);
      return true;
    } catch (failure) {
      if (!isCurrent()) return false;
      this.#endLoad(this.#isAwaited ? failureText(failure, 'summary.common.loadingFailed') : this.error);
      return false;
    }
  };

  #endLoad(error: string | undefined): void {
    this.#isAwaited = false;
    this.#update({ isLoading: false, error });
    if (this.#needsMore && !this.isOutdated) void this.loadMore();
  }

  /** Safe to call whenever the list's end is near the view. */
  readonly loadMore = async (): Promise<void> => {
    this.#needsMore = this.isLoading;
    if (this.isLoading || this.isLoadingMore || !this.hasMore || Date.now() < this.#nextMoreAt) return;
    const isCurrent = this.#beginLoad();
    const query = this.#query();
    const knownPatches = this.#patches.length;
    this.#update({ isLoadingMore: true, hasFailedMore: false });
    try {
      const list = await this.#loadWithNextPage(query, isCurrent);
      if (!list || !isCurrent()) return;
      this.#show(list, query, knownPatches);
      this.#update({ isLoadingMore: false, error: undefined });
    } catch (failure) {
      if (!isCurrent()) return;
      this.#nextMoreAt = Date.now() + LOAD_MORE_RETRY_COOLDOWN_MS;
      const hasMoved = failure instanceof SummaryPaginationDriftError;
      const told = hasMoved ? { error: t('summary.common.loadingFailed') } : { hasFailedMore: true };
      this.#update({ isLoadingMore: false, ...told });
    }
  };

  readonly retryMore = (): void => {
    this.#nextMoreAt = 0;
    void this.loadMore();
  };

  search(keyword: string): void {
    this.#ask({ keyword });
    this.#searchSoon();
  }

  filter(status: TaskStatus | undefined): void {
    Zoz.shared.track('smart_summary_status_filtered', { status: status ?? 'all' });
    this.#searchSoon.cancel();
    this.#ask({ status });
    void this.load();
  }

  #ask(change: Partial<Pick<SummaryListVM, 'keyword' | 'status'>>): void {
    this.#update({ ...change, total: this.items.length > 0 ? this.total : undefined });
  }

  async #search(): Promise<void> {
    const hasAnswer = await this.load();
    if (hasAnswer && this.keyword.trim()) {
      Zoz.shared.track('smart_summary_searched', { has_result: this.items.length > 0 });
    }
  }

  /** Another space's rows must not stand there while its list loads, or when that fails. */
  #enterSpace(): void {
    this.#poll.stop();
    this.#attentionCount = undefined;
    this.#update({ items: [], total: undefined, activeTaskId: undefined });
    void this.load();
  }

  #query(): ListSummariesQuery {
    return { status: this.status, keyword: this.keyword || undefined, origin_channel_id: this.#channelId };
  }

  #beginLoad(): () => boolean {
    const isNewest = this.#loads.begin();
    const spaceId = ZERuv.shared.currentSpaceId;
    return () => isNewest() && spaceId === ZERuv.shared.currentSpaceId;
  }

  /** What is listed and the page after it. When the list has moved meanwhile, all of it is read again. */
  async #loadWithNextPage(query: ListSummariesQuery, isCurrent: () => boolean): Promise<SummaryTaskList | undefined> {
    const { items, total = 0, pageSize } = this;
    const page = Math.floor(items.length / pageSize) + 1;
    const next = await listSummaries({ ...query, page, page_size: pageSize });
    if (!isCurrent()) return undefined;
    const ids = [...items, ...next.items].map(({ task_id }) => task_id);
    const isWhole = new Set(ids).size === ids.length && ids.length === Math.min(total, page * pageSize);
    if (next.total !== total || !isWhole) return fetchSummaryListPrefix(query, page * pageSize, isCurrent);
    // The rows that are shown may have new states since.
    return { ...next, items: [...this.items, ...next.items] };
  }

  #show({ items, total }: SummaryTaskList, query: ListSummariesQuery, knownPatches: number): void {
    const patches = this.#patches.slice(knownPatches);
    this.items = items.map((task) => patches.reduce((patched, patch) => patch(patched), task));
    this.total = total;
    this.foundFor = JSON.stringify(query);
    this.isFiltered = this.status !== undefined || this.keyword.trim() !== '';
    this.#poll.follow(this.items);
  }

  #patch(patch: Patch): void {
    this.#patches.push(patch);
    this.#update({ items: this.items.map(patch) });
  }

  #takeStatuses(entries: readonly BatchStatusEntry[], asked: readonly number[]): void {
    const statuses = new Map(entries.map(({ id, status }) => [id, status]));
    const lostTasks = asked.filter((id) => !statuses.has(id)).join();
    // Only the list says whether they are gone. It is asked once, for they may stay in it.
    if (lostTasks && lostTasks !== this.#lostTasks) void this.load({ quietly: true });
    this.#lostTasks = lostTasks;

    const changed = this.items.filter(({ task_id, status }) => {
      const next = statuses.get(task_id);
      // An answer that was overtaken by the list itself must not wake up a task that has ended.
      return next !== undefined && next !== status && !isTerminalStatus(status);
    });
    if (changed.length === 0) return;
    const taskIds = changed.map(({ task_id }) => task_id);
    const items = this.items.map((task) =>
      taskIds.includes(task.task_id) ? { ...task, status: statuses.get(task.task_id) ?? task.status } : task,
    );
    this.#poll.follow(items);
    this.#update({ items });
    // An ended task has more to show than its status.
    if (taskIds.some((id) => isTerminalStatus(statuses.get(id) as TaskStatus))) void this.load({ quietly: true });
    sendSummaryEvent('summary-status-change', { taskIds });
  }

  #update(change: Partial<Shown>): void {
    Object.assign(this, change);
    this.notifyListener();
  }
}

function readPatch(read: WindowEventMap['summary-read']['detail']): Patch {
  return (task) => {
    if (task.task_id !== read.taskId) return task;
    const hasPendingSubmission = read.hasPendingSubmission ?? task.has_pending_submission;
    return {
      ...task,
      is_unread: read.isUnread ?? false,
      has_pending_submission: hasPendingSubmission,
      needs_attention: read.hasPendingSubmission || (read.needsAttention ?? task.has_pending_invitation),
    };
  };
}
