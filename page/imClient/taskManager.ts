import { Listeners, type Unsubscribe } from './listeners';
import { type MessageTask, TaskStatus } from './messageTask';

export type TaskListener = (task: MessageTask) => void;

/** The upload tasks by client message number. A failed one stays, because its retry needs it. */
export class TaskManager {
  readonly taskMap = new Map<string, MessageTask>();
  readonly #listeners = new Listeners<[MessageTask]>();

  addListener(listener: TaskListener): Unsubscribe {
    return this.#listeners.add(listener);
  }

  removeListener(listener: TaskListener): void {
    this.#listeners.remove(listener);
  }

  /** Never rejects: a task whose start throws has failed. */
  async run(task: MessageTask): Promise<void> {
    this.taskMap.set(task.id, task);
    task.onUpdate(() => {
      if (this.taskMap.get(task.id) === task) this.#listeners.emit(task);
    });
    try {
      await task.start();
    } catch (error) {
      console.warn('[im] an upload task threw', error);
      if (task.status === TaskStatus.cancelled) return;
      task.status = TaskStatus.failed;
      task.update();
    }
  }

  /** Forgets the task, and stops it when it is still at work. */
  remove(id: string): void {
    const task = this.taskMap.get(id);
    this.taskMap.delete(id);
    if (task?.status === TaskStatus.waiting || task?.status === TaskStatus.processing) task.cancel();
  }
}
