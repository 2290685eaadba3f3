/*
 * Receives a file in numbered parts and stores it as one object. An upload is opened, its parts
 * arrive in any order and may be sent again, and completion checks them, joins them and removes
 * the session. Until then each part is a blob of its own, and the upload record is the list that
 * holds them together.
 */
import type { Service } from '../service';
import { table } from '../store/table';
import { putObject } from './objects';
import { invalid, Refusal } from './Refusal';
import { randomId, sha256 } from './secrets';

export const PART_SIZE = 16 * 1024 * 1024;

export interface Part {
  partNumber: number;
  etag: string;
}

export interface Upload {
  id: string;
  uid: string;
  key: string;
  contentType: string;
  size: number;
  hash: string;
  parts: (Part & { blobId: string })[];
}

const uploads = table<Upload>('uploads');

/** With an `id`, takes up the upload that was begun under it. */
export function openUpload(service: Service, file: Omit<Upload, 'id' | 'parts'>, id: string): Upload {
  // The size, hash and type stored at the beginning stay in force; those in `file` are not
  // compared.
  if (id) return getUpload(service, id, file);
  const upload = { ...file, id: randomId(), parts: [] };
  uploads(service).set(upload.id, upload);
  return upload;
}

export function getUpload(service: Service, id: string, { uid, key }: Pick<Upload, 'uid' | 'key'>): Upload {
  const upload = uploads(service).get(id);
  if (upload?.uid === uid && upload.key === key) return upload;
  // Clients look for "重新 init" in this text, whatever their language, and then start afresh.
  throw new Refusal(400, 'err.server.file.upload_expired', '上传会话已失效，请重新 init');
}

export function partCountOf(upload: Upload): number {
  return Math.ceil(upload.size / PART_SIZE);
}

export function sizeOfPart(upload: Upload, partNumber: number): number {
  if (partNumber < 1 || partNumber > partCountOf(upload)) throw invalid('partNumber');
  // An upload of 40 MiB has three parts: two of 16 MiB and a last one of 8.
  return Math.min(PART_SIZE, upload.size - (partNumber - 1) * PART_SIZE);
}

export function storePart(service: Service, upload: Upload, partNumber: number, bytes: Uint8Array): string {
  const { blobs } = service.store;
  const earlier = upload.parts.find((part) => part.partNumber === partNumber);
  const part = { partNumber, etag: `"${sha256(bytes)}"`, blobId: blobs.put(bytes) };
  // Completion joins the parts as listed here, so they must be sorted by number. A part sent again
  // takes the place of the earlier one.
  upload.parts = [...upload.parts.filter((other) => other !== earlier), part].sort(
    (a, b) => a.partNumber - b.partNumber,
  );
  if (earlier) blobs.delete(earlier.blobId);
  return part.etag;
}

/** Joins the parts. An upload whose content is not what its hash promised is thrown away. */
export function completeUpload(service: Service, upload: Upload, claimed: Part[]): void {
  const { blobs } = service.store;
  const isClaimed = ({ partNumber, etag }: Part) =>
    claimed.some((part) => part.partNumber === partNumber && part.etag === etag);
  // A refusal here leaves the upload open, so that missing parts can still be sent. Etags are
  // compared with their quotation marks.
  if (upload.parts.length !== partCountOf(upload) || !upload.parts.every(isClaimed)) throw invalid('parts');

  const bytes = Buffer.concat(
    upload.parts.map((part) => blobs.read(part.blobId, 0, sizeOfPart(upload, part.partNumber))),
  );
  const isIntact = sha256(bytes) === upload.hash;
  if (isIntact) putObject(service, upload.key, bytes, upload.contentType);
  // Runs before the hash refusal is thrown, so that a failed upload leaves neither its session nor
  // its blobs behind.
  uploads(service).delete(upload.id);
  for (const part of upload.parts) blobs.delete(part.blobId);
  if (!isIntact) throw invalid('hash');
}
