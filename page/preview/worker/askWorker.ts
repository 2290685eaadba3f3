// Whatever takes as long as a stranger's file makes it runs in a worker of its own, which can be ended at any time.

import type { Task } from '@/framework/requests/useOutcome';
import { TooLargeError } from '@/framework/rest/readBounded';
import type { Reply } from './answerWith';

const LONGEST_MS = 60_000;

/** The worker's script did not arrive. */
export class WorkerUnavailable extends Error {}

/** Starts a worker for one question. It is ended when the answer takes longer, counted from when its script has come. */
export function askWorker<Answer>(start: () => Worker, question: unknown, longest = LONGEST_MS): Task<Answer> {
  return (signal) => {
    const worker = start();
    let timer: ReturnType<typeof setTimeout> | undefined;
    return new Promise<Answer>((resolve, reject) => {
      signal.addEventListener('abort', () => reject(signal.reason));
      worker.onerror = () => reject(new WorkerUnavailable());
      worker.onmessage = ({ data }: MessageEvent<Reply<Answer>>) => {
        if (data === 'ready') timer = setTimeout(() => reject(new TooLargeError()), longest);
        else if ('answer' in data) resolve(data.answer);
        else reject(data.isTooLarge ? new TooLargeError() : new Error(data.failure));
      };
      worker.postMessage(question);
    }).finally(() => {
      clearTimeout(timer);
      worker.terminate();
    });
  };
}
