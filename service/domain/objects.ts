import type { Service } from '../service';
import { table } from '../store/table';
import { invalid, Refusal } from './Refusal';
import { sha256 } from './secrets';

export interface StoredObject {
  blobId: string;
  size: number;
  /** The SHA-256 of the content. */
  hash: string;
  contentType: string;
}

export const objects = table<StoredObject>('objects');

const MAX_KEY_LENGTH = 512;

/** The key for an upload that a client wants at `path`, such as "chat/2/design/A1B2.png". */
export function objectKey(kind: string, path: string): string {
  const segments = [kind, ...path.replace(/^\//, '').split('/')];
  const key = segments.join('/');
  const isPlain = (segment: string) => segment.isWellFormed() && !['', '.', '..'].includes(segment);
  if (key.length > MAX_KEY_LENGTH || !segments.every(isPlain)) throw invalid('path');
  return key;
}

/** An object never changes: else anybody who knows the address of a file could swap it. */
export function putObject(service: Service, key: string, bytes: Uint8Array, contentType: string): StoredObject {
  const hash = sha256(bytes);
  const existing = objects(service).get(key);
  if (existing?.hash === hash) return existing;
  if (existing)
    throw new Refusal(409, 'err.server.file.exists', '该地址已有其他文件', 'Another file has this address.');
  const object = { blobId: service.store.blobs.put(bytes), size: bytes.length, hash, contentType };
  objects(service).set(key, object);
  return object;
}

export function downloadUrl(origin: string, key: string): string {
  return `${origin}/file/${key.split('/').map(encodeURIComponent).join('/')}`;
}

/** The form of an address that survives a change of the service's origin; clients complete it. */
export function previewPath(key: string): string {
  return `file/preview/${key}`;
}

/** The key in any of the forms under which clients know an object. */
export function keyOfAddress(address: string): string | undefined {
  if (address.startsWith('chat/')) return address;
  const path = URL.canParse(address) ? new URL(address).pathname : address;
  const key = /^\/?file\/(?:preview\/)?(.+)$/.exec(path)?.[1];
  try {
    return key && decodeURIComponent(key);
  } catch {
    return undefined;
  }
}
