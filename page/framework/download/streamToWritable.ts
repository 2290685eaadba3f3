import type { WritableFile } from './downloadHost';
import type { SaveProgress } from './saveProgressModal';

const PROGRESS_INTERVAL_MS = 200;

type Progress = Pick<SaveProgress, 'setPercent' | 'done' | 'close'>;

/** The storage has answered, and gives no file. */
export class StorageRefusal extends Error {}

/** Copies a response into a file chunk by chunk. The file is opened only once the response has arrived. */
export async function streamToWritable(
  url: string,
  progress: Progress,
  openWritable: () => Promise<WritableFile>,
  signal?: AbortSignal,
): Promise<void> {
  const response = await fetch(url, { signal });
  if (!response.ok) throw new StorageRefusal(`HTTP ${response.status}`);
  if (!response.body) throw new Error('The file came without a body');

  const countBytes = followProgress(progress, Number(response.headers.get('Content-Length')));
  const reader = response.body.getReader();
  let writable: WritableFile | undefined;

  // Aborting discards what was written, so a broken transfer never passes for the file.
  const abandon = (reason: unknown) => Promise.allSettled([reader.cancel(), writable?.abort(reason)]);
  const onAbort = () => void abandon(saveCancelled());
  const stopIfCancelled = () => {
    if (signal?.aborted) throw saveCancelled();
  };

  signal?.addEventListener('abort', onAbort, { once: true });
  try {
    stopIfCancelled();
    writable = await openWritable();
    for (;;) {
      const { done, value } = await reader.read();
      stopIfCancelled();
      if (done) break;
      await writable.write(value);
      stopIfCancelled();
      countBytes(value.byteLength);
    }
    await writable.close();
    progress.done();
  } catch (error) {
    progress.close();
    await abandon(error);
    throw error;
  } finally {
    signal?.removeEventListener('abort', onAbort);
  }
}

/** Stops at 99: 100 % is shown only when the file is closed. Without a total the dialog stays indeterminate. */
function followProgress(progress: Progress, total: number): (bytes: number) => void {
  if (!Number.isFinite(total) || total <= 0) return () => {};
  let received = 0;
  let lastUpdate = 0;
  progress.setPercent(0);
  return (bytes) => {
    received += bytes;
    if (Date.now() - lastUpdate <= PROGRESS_INTERVAL_MS) return;
    lastUpdate = Date.now();
    progress.setPercent(Math.min(99, Math.floor((received * 100) / total)));
  };
}

function saveCancelled(): DOMException {
  return new DOMException('Save cancelled', 'AbortError');
}
