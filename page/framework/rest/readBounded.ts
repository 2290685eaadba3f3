import { joinBytes } from '../format/joinBytes';
import type { Fetch } from './http';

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
  constructor({ status, statusText }: Response) {
    super(`HTTP ${status}: ${statusText}`);
  }
}

export type Bytes = Uint8Array<ArrayBuffer>;

/**
 * Downloads a file, without the login unless the caller sends it. The size in a message is its sender's word, so the
 * bytes are counted here.
 */
export async function readBounded(
  url: string,
  limit: number,
  init: RequestInit = {},
  send: Fetch = fetch,
): Promise<Bytes> {
  const response = await send(url, init);
  const reader = response.body?.getReader();
  try {
    if (!response.ok) throw new StatusError(response);
    const announced = Number(response.headers.get('content-length'));
    if (announced > limit) throw new TooLargeError(announced);

    const chunks: Uint8Array[] = [];
    let size = 0;
    for (let step = await reader?.read(); step?.value; step = await reader?.read()) {
      init.signal?.throwIfAborted();
      size += step.value.length;
      if (size > limit) throw new TooLargeError(size);
      chunks.push(step.value);
    }
    return joinBytes(chunks);
  } finally {
    reader?.cancel().catch(() => undefined);
  }
}
