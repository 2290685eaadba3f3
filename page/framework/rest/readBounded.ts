import { joinBytes } from '../format/joinBytes';
import type { Fetch } from './http';
import { watchProgress } from './watchProgress';

/** There is more than can be shown: a download was given up at its limit, or the reading of a file. */
export class TooLargeError extends Error {
  /** Of a download: what was announced, else what had arrived. */
  readonly size: number;

  constructor(size = 0) {
    super(`More than ${size} bytes`);
    this.size = size;
  }
}

export class StatusError extends Error {
  readonly status: number;

  constructor({ status, statusText }: Response) {
    super(`HTTP ${status}: ${statusText}`);
    this.status = status;
  }
}

export type Bytes = Uint8Array<ArrayBuffer>;

interface Download extends RequestInit {
  /** Milliseconds without a further byte, after which it fails. */
  patience?: number;
}

/**
 * Downloads a file, without the login unless the caller sends it. The size in a message is its sender's word, so the
 * bytes are counted here.
 */
export async function readBounded(
  url: string,
  limit: number,
  { patience, ...init }: Download = {},
  send: Fetch = fetch,
): Promise<Bytes> {
  const { signal, onProgress, stop } = watchProgress(patience, init.signal ?? undefined);
  let reader: ReadableStreamDefaultReader<Uint8Array> | undefined;
  try {
    const response = await send(url, { ...init, signal });
    reader = response.body?.getReader();
    if (!response.ok) throw new StatusError(response);
    const announced = Number(response.headers.get('content-length'));
    if (announced > limit) throw new TooLargeError(announced);

    const chunks: Uint8Array[] = [];
    let size = 0;
    for (let step = await reader?.read(); step?.value; step = await reader?.read()) {
      signal.throwIfAborted();
      onProgress();
      size += step.value.length;
      if (size > limit) throw new TooLargeError(size);
      chunks.push(step.value);
    }
    return joinBytes(chunks);
  } finally {
    stop();
    reader?.cancel().catch(() => undefined);
  }
}
