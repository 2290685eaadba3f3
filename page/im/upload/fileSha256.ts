/*
 * Hashes a blob in a worker made for this one call, and falls back to the page if that worker
 * fails. An abort is kept apart from a failure: it ends the call with the signal's reason and
 * doesn't lead to the fallback.
 */
import { systemClock } from '@/imClient/clock';
import { type HashReply, type HashRequest, hashBlob } from '@/workers/hashBlob';
import { wait } from '../services/wait';

interface HashOptions {
  useWorkerHash?: boolean;
  signal?: AbortSignal;
}

/** In a worker where one runs; otherwise on the page, which gets a turn after each slice. */
export async function computeFileSha256(file: Blob, { useWorkerHash = true, signal }: HashOptions = {}) {
  if (useWorkerHash && typeof Worker !== 'undefined') {
    try {
      return await hashViaWorker(file, signal);
    } catch (failure) {
      // An abort rejects the worker's promise as well, so without this check a cancelled file
      // would start over on the page.
      signal?.throwIfAborted();
      console.warn('[upload] hashing on the page, because the worker failed', failure);
    }
  }
  return hashBlob(file, () => wait(systemClock, 0, signal));
}

async function hashViaWorker(blob: Blob, signal?: AbortSignal): Promise<string> {
  signal?.throwIfAborted();
  const id = `h${Date.now().toString(36)}${Math.random().toString(36).slice(2, 8)}`;
  const worker = new Worker(new URL('../../workers/sha256Worker.ts', import.meta.url), { type: 'module' });
  const listening = new AbortController();
  try {
    const reply = await new Promise<HashReply>((resolve, reject) => {
      worker.addEventListener('message', ({ data }) => resolve(data));
      worker.addEventListener('error', (event) => {
        // Handled here, so it must not reach the page as an uncaught error.
        event.preventDefault();
        reject(new Error(event.message || 'SHA-256 Worker 失败'));
      });
      // The caller's signal may outlive this call, so the listener is tied to `listening`, which
      // the finally block aborts on success and failure alike.
      signal?.addEventListener('abort', () => reject(signal.reason), { signal: listening.signal });
      worker.postMessage({ id, blob } satisfies HashRequest);
    });
    if (reply.id === id && reply.hash) return reply.hash;
    throw new Error(reply.error || 'SHA-256 Worker 无返回');
  } finally {
    listening.abort();
    worker.terminate();
  }
}
