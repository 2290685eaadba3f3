/*
 * Two stores with the same behaviour, one in a map and one with a file for each blob. `put` makes
 * a new random id each time, so no blob is ever overwritten.
 */
import { randomUUID } from 'node:crypto';
import { closeSync, mkdirSync, openSync, readSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { writeAtomically } from './files';

/** The bytes behind the object store, under ids of their own: no outside name ever becomes a path. */
export interface Blobs {
  put(bytes: Uint8Array): string;
  /**
   * Returns fewer bytes where the blob ends early, and throws for an unknown id.
   */
  read(id: string, start: number, length: number): Uint8Array<ArrayBuffer>;
  delete(id: string): void;
  clear(): void;
}

export function blobsInMemory(): Blobs {
  const blobs = new Map<string, Uint8Array>();
  return {
    put(bytes) {
      const id = randomUUID();
      blobs.set(id, bytes);
      return id;
    },
    read(id, start, length) {
      const bytes = blobs.get(id);
      if (!bytes) throw new Error(`There is no blob ${id}`);
      // A copy, so that callers can't alter the stored bytes.
      return new Uint8Array(bytes.subarray(start, start + length));
    },
    delete: (id) => blobs.delete(id),
    clear: () => blobs.clear(),
  };
}

export function blobsInFolder(folder: string): Blobs {
  return {
    put(bytes) {
      const id = randomUUID();
      // Made at each `put`, because `clear` removes the folder itself.
      mkdirSync(folder, { recursive: true });
      writeAtomically(join(folder, id), bytes);
      return id;
    },
    read(id, start, length) {
      const bytes = new Uint8Array(length);
      const file = openSync(join(folder, id), 'r');
      try {
        // Cut to what was read: from byte 8 of a 10-byte blob, a length of 5 gives 2 bytes, not 2
        // and three zeros.
        return bytes.subarray(0, readSync(file, bytes, 0, length, start));
      } finally {
        closeSync(file);
      }
    },
    delete: (id) => rmSync(join(folder, id), { force: true }),
    clear: () => rmSync(folder, { recursive: true, force: true }),
  };
}
