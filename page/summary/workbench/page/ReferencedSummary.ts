import { LatestAnswer } from '@/framework/requests/latestAnswer';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import { getSummaryDetail } from '../../service/calls/tasks';
import type { SummaryTaskReference } from '../../service/records';

/** The earlier summary that the new one builds upon, and whether it is open beside the conversation. */
export class ReferencedSummary extends ProviderListener {
  task?: SummaryTaskReference;
  isOpen = false;

  readonly #latest = new LatestAnswer();

  constructor(task?: SummaryTaskReference) {
    super();
    this.task = task;
  }

  /** A conversation that is resumed names only the number, so the title comes later. */
  follow(taskId: number | undefined): void {
    if (taskId === this.task?.task_id) return;
    this.#latest.drop();
    this.task = taskId ? { task_id: taskId, title: `#${taskId}` } : undefined;
    this.isOpen &&= !!taskId;
    if (!taskId) return;
    void this.#latest.run(
      () => getSummaryDetail(taskId),
      ({ title }) => {
        if (!title) return;
        this.task = { task_id: taskId, title };
        this.notifyListener();
      },
      () => {},
    );
  }

  show(task: SummaryTaskReference): void {
    this.#latest.drop();
    this.task = task;
    this.isOpen = true;
    this.notifyListener();
  }

  readonly toggle = (): void => {
    this.isOpen = !this.isOpen;
    this.notifyListener();
  };

  reset(task: SummaryTaskReference | undefined): void {
    this.#latest.drop();
    this.task = task;
    this.isOpen = false;
    this.notifyListener();
  }

  stop(): void {
    this.#latest.drop();
  }
}
