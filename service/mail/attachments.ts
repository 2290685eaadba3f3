import type { Service } from '../service';

/** Of a request that carries files, whose bytes grow by a third on the way. */
export const MAX_MAIL_BYTES = 35 * 1024 * 1024;

export interface NewAttachment {
  filename: string;
  contentType: string;
  bytes: Uint8Array;
}

export interface Attachment extends Omit<NewAttachment, 'bytes'> {
  size: number;
  /** Of the bytes in the object store, which other mail may share. */
  blobId: string;
}

export function storeFiles(service: Service, files: NewAttachment[]): Attachment[] {
  return files.map(({ bytes, ...file }) => ({ ...file, size: bytes.length, blobId: service.store.blobs.put(bytes) }));
}

export function bytesOf(service: Service, { blobId, size }: Attachment): Uint8Array<ArrayBuffer> {
  return service.store.blobs.read(blobId, 0, size);
}
