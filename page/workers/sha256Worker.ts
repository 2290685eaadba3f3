// Hashes a file off the page's thread, and answers each request once.
import { type HashReply, type HashRequest, hashBlob } from './hashBlob';

addEventListener('message', async ({ data }: MessageEvent<Partial<HashRequest> | null>) => {
  const { id, blob } = data ?? {};
  if (typeof id !== 'string' || !blob) return;
  try {
    postMessage({ id, hash: await hashBlob(blob) } satisfies HashReply);
  } catch (error) {
    postMessage({ id, error: error instanceof Error ? error.message : String(error) } satisfies HashReply);
  }
});
