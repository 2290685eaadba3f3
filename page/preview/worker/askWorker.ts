// Whatever takes as long as a stranger's file makes it runs in a worker of its own, which can be ended at any time.
import type { Task } from '../useOutcome';
import type { Reply } from './answerWith';

/** The worker's script did not arrive. */
export class WorkerUnavailable extends Error {}

/** Starts a worker for one question. */
export function askWorker<Answer>(start: () => Worker, question: unknown): Task<Answer> {
  return (signal) => {
    const worker = start();
    return new Promise<Answer>((resolve, reject) => {
      signal.addEventListener('abort', () => reject(signal.reason));
      worker.onerror = () => reject(new WorkerUnavailable());
      worker.onmessage = ({ data }: MessageEvent<Reply<Answer>>) =>
        'answer' in data ? resolve(data.answer) : reject(new Error(data.failure));
      worker.postMessage(question);
    }).finally(() => worker.terminate());
  };
}
