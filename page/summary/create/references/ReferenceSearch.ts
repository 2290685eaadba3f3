import { LatestAnswer } from '@/framework/requests/latestAnswer';
import { type Delayed, debounce } from '@/framework/timing/debounce';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import { failureText } from '../../detail/model/failures';
import { listSummaries } from '../../service/calls/tasks';
import { isReferenceable } from '../../service/labels';
import { type SummaryTask, TaskStatus, TriggerType } from '../../service/records';

const QUIET_MS = 300;
const PAGE_SIZE = 100;
const MAX_PAGES = 5;
const ENOUGH_TASKS = 50;

/** One opening of the picker: the finished summaries that can be quoted. */
export class ReferenceSearch extends ProviderListener {
  keyword = '';
  status: 'loading' | 'ready' | 'failed' = 'loading';
  /** Why the last try failed. */
  error = '';
  tasks: readonly SummaryTask[] = [];
  /** The keyword for which they were found. */
  listedKeyword = '';

  readonly #latest = new LatestAnswer();
  readonly #loadSoon: Delayed<[]> = debounce(() => this.load(), QUIET_MS);
  /** An older service doesn't say what can be quoted. That is then what the agent made, which it can list by itself. */
  #isOlderService = false;

  override didMount(): void {
    this.load();
  }

  override didUnMount(): void {
    this.#loadSoon.cancel();
    this.#latest.drop();
  }

  readonly search = (keyword: string): void => {
    this.keyword = keyword;
    this.notifyListener();
    this.#loadSoon();
  };

  readonly load = (): void => {
    this.status = 'loading';
    this.notifyListener();
    const keyword = this.keyword.trim();
    void this.#latest.run(
      () => this.#findTasks(keyword || undefined),
      (tasks) => {
        this.status = 'ready';
        this.tasks = tasks;
        this.listedKeyword = keyword;
        this.notifyListener();
      },
      (failure) => {
        console.error('[summary references] the list could not be loaded', failure);
        this.status = 'failed';
        this.tasks = [];
        this.error = failureText(failure, 'summary.common.operationFailed');
        this.notifyListener();
      },
    );
  };

  async #findTasks(keyword: string | undefined): Promise<SummaryTask[]> {
    const load = async (page: number) => {
      const trigger_type = this.#isOlderService ? TriggerType.AGENT : undefined;
      const query = { page, page_size: PAGE_SIZE, status: TaskStatus.COMPLETED, trigger_type, keyword };
      return (await listSummaries(query)).items;
    };

    let items = await load(1);
    // At most once: a service that says it of some tasks only would have it go back and forth.
    const saysIt = items.some(({ referenceable }) => referenceable !== undefined);
    if (items.length > 0 && saysIt === this.#isOlderService) {
      this.#isOlderService = !saysIt;
      items = await load(1);
    }

    const found = new Map<number, SummaryTask>();
    for (let page = 1; ; page++) {
      for (const task of items) if (canQuote(task) && !found.has(task.task_id)) found.set(task.task_id, task);
      if (found.size >= ENOUGH_TASKS || items.length < PAGE_SIZE || page === MAX_PAGES) return [...found.values()];
      items = await load(page + 1);
    }
  }
}

function canQuote(task: SummaryTask): boolean {
  return Boolean(task.task_id) && task.title != null && task.status === TaskStatus.COMPLETED && isReferenceable(task);
}
