import { IncrementalSha256 } from './incrementalSha256';

const HASH_CHUNK = 8 * 1024 * 1024;

export interface HashRequest {
  id: string;
  blob: Blob;
}

export interface HashReply {
  id: string;
  hash?: string;
  error?: string;
}

/** The SHA-256 in hexadecimal digits. Only one slice of the blob is in memory at a time. */
export async function hashBlob(blob: Blob, afterSlice?: () => Promise<void>): Promise<string> {
  const hasher = new IncrementalSha256();
  for (let start = 0; start < blob.size; start += HASH_CHUNK) {
    hasher.update(new Uint8Array(await blob.slice(start, start + HASH_CHUNK).arrayBuffer()));
    await afterSlice?.();
  }
  return hasher.hex();
}
