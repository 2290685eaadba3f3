/** A large file goes up in parts, under its digest: a second try sends only what the service doesn't hold yet. */

import { readStoredJson, type SafeStorage } from '@/framework/session/safeStorage';
import { textOf } from '@/imClient/contents';
import { isJsonObject } from '@/imClient/frames';
import { listOf } from '../sources/sourceRecords';
import { computeFileSha256 } from './fileSha256';
import { sendUpload } from './sendUpload';
import { refusalOf, untilAnswered } from './untilAnswered';
import { describeFile, MIB, objectPath, putTimeout, type Upload, type UploadScope } from './upload';
import { LARGE_AT_ONCE, sendInTurn } from './uploadTurns';

/**
 * Limits the attempts at one part that the service refuses. A lost line is outlasted for longer,
 * by time and not by count.
 */
const PART_TRIES = 3;
const DEFAULT_PART_SIZE = 16 * MIB;
const RESUME_KEY_PREFIX = 'pm:mp:';
const STEP_TIMEOUT_MS = 30_000;
const COMPLETE_TIMEOUT_MS = 60_000;
/** The progress once the file is hashed. */
const HASHED_PERCENT = 10;

interface InitAnswer {
  existed?: boolean;
  downloadUrl?: string;
  objectKey?: string;
  uploadId?: string;
  partSize?: number;
  partCount?: number;
  parts?: { partNumber: number; etag?: string }[];
}

interface Session {
  objectKey: string;
  uploadId: string;
}

interface Part {
  partNumber: number;
  bytes: Blob;
  /** The service holds it. */
  stored: boolean;
  etag?: string;
}

/** Answers the download address, which is empty when the service gave none. */
export async function uploadFileMultipart(
  upload: Upload & { useWorkerHash?: boolean },
  scope: UploadScope,
): Promise<string> {
  // Hashing comes first because the digest names the object. Once the signal is aborted, whatever
  // was thrown leaves here as an AbortError.
  try {
    const hash = await computeFileSha256(upload.file, upload);
    upload.onProgress(HASHED_PERCENT);
    return await new MultipartUpload(upload, hash, scope).run();
  } catch (failure) {
    throw upload.signal.aborted ? new DOMException('上传已取消', 'AbortError') : failure;
  }
}

class MultipartUpload {
  readonly #upload: Upload;
  readonly #hash: string;
  readonly #path: string;
  readonly #scope: UploadScope;

  constructor(upload: Upload, hash: string, scope: UploadScope) {
    this.#upload = upload;
    this.#hash = hash;
    // The digest is part of the path, so the same bytes with the same extension in the same
    // channel lead to the same object and the same resume entry, even from another message.
    this.#path = objectPath(upload, hash);
    this.#scope = scope;
  }

  async run(): Promise<string> {
    // Only an expired session gets a second round, and only one: a failure of the second `#store`
    // goes to the caller.
    const { downloadUrl } = await this.#store().catch((failure) => {
      // The same file may have been sent twice, and what has gone up first ends the session that both share.
      if (isSessionExpired(failure)) return this.#store();
      throw failure;
    });
    // Reached only after a success. A failed or cancelled upload keeps its entry, which lets a
    // restart go on with the parts already stored.
    clearResume(this.#scope.localStorage, this.#path);
    this.#upload.onProgress(100);
    return downloadUrl ?? '';
  }

  async #store(): Promise<InitAnswer> {
    const answer = await untilAnswered(this.#upload, this.#scope, () => this.#openOrResume());
    // When the service already holds the whole file, no part is sent and its answer is passed on
    // as it is.
    return answer.existed ? answer : this.#transfer(answer);
  }

  async #openOrResume(): Promise<InitAnswer> {
    const { localStorage } = this.#scope;
    const uploadId = loadResume(localStorage, this.#path);
    try {
      return await this.#callInit(uploadId);
    } catch (failure) {
      // Only a stored id that has run out is given up for a new session. On any other failure it
      // stays, since the parts sent under it may still be there.
      if (!uploadId || !isSessionExpired(failure)) throw failure;
      clearResume(localStorage, this.#path);
      return this.#callInit();
    }
  }

  #callInit(uploadId?: string): Promise<InitAnswer> {
    return this.#post('init', { ...describeFile(this.#upload.file), path: this.#path, hash: this.#hash, uploadId });
  }

  async #transfer(answer: InitAnswer): Promise<InitAnswer> {
    const { objectKey, uploadId } = answer;
    if (!objectKey || !uploadId) throw new Error('分片 init 响应缺 objectKey/uploadId');
    // Saved before the first part goes up, so that even an upload broken off in the middle can be
    // resumed.
    saveResume(this.#scope.localStorage, this.#path, uploadId);

    const session = { objectKey, uploadId };
    const parts = splitIntoParts(this.#upload.file, answer);
    await this.#uploadMissing(parts, session);
    // Runs after each part is up. Parts sent now have the etag of their own reply, parts stored
    // earlier the one from "init", and the merge needs both kinds.
    const receipts = parts.map(({ partNumber, etag }) => {
      if (!etag) throw new Error(`分片 ${partNumber} 缺 ETag，无法完成合并`);
      return { partNumber, etag };
    });
    return this.#complete({ ...session, parts: receipts });
  }

  /** If only the answer was lost, the file is stored and a repeat would be refused. The service tells when it is asked again. */
  #complete(request: object): Promise<InitAnswer> {
    let isRepeated = false;
    return untilAnswered(this.#upload, this.#scope, async () => {
      // The flag is set before the first request goes out, so each later attempt asks "init" first
      // and sends "complete" again only if the file isn't there yet.
      const known = isRepeated ? await this.#openOrResume() : undefined;
      isRepeated = true;
      return known?.existed ? known : this.#post<InitAnswer>('complete', request, COMPLETE_TIMEOUT_MS);
    });
  }

  /** After a failure no further part begins. Those under way may finish, so that a retry needn't send them. */
  async #uploadMissing(parts: Part[], session: Session): Promise<void> {
    const { file, onProgress } = this.#upload;
    // All workers take from this one queue. `shift` runs without an await in between, so no part
    // is taken twice.
    const queue = parts.filter((part) => !part.stored);
    let storedBytes = parts.reduce((sum, part) => sum + (part.stored ? part.bytes.size : 0), 0);
    const failures: unknown[] = [];

    const work = async () => {
      for (let part = queue.shift(); part && failures.length === 0; part = queue.shift()) {
        // Each attempt is signed anew: the last signature may have run out.
        part.etag = await sendInTurn(this.#upload, this.#scope, () => this.#uploadPart(part, session), PART_TRIES);
        storedBytes += part.bytes.size;
        // Hashing has used the first 10 percent, and the parts share the other 90 by size. With 16
        // of 40 MiB stored this gives 10 + 90 × 0.4 = 46. The cap keeps 100 for the moment when
        // the file is put together.
        onProgress(Math.min(99, Math.round(HASHED_PERCENT + ((100 - HASHED_PERCENT) * storedBytes) / file.size)));
      }
    };
    // Each worker's failure is caught and collected, so `Promise.all` waits for all of them and
    // doesn't leave at the first one. Only then is the first failure thrown.
    await Promise.all(Array.from({ length: LARGE_AT_ONCE }, () => work().catch((error) => failures.push(error))));
    if (failures.length > 0) throw failures[0];
  }

  async #uploadPart({ partNumber, bytes }: Part, session: Session): Promise<string> {
    const { file, signal } = this.#upload;
    const body = { ...session, parts: [{ partNumber, size: bytes.size }] };
    // Signs just this part, right before it is sent.
    const url = (await this.#post<{ parts: { uploadUrl?: string }[] }>('sign-parts', body)).parts?.[0]?.uploadUrl;
    if (!url) throw new Error(`分片 ${partNumber} sign 响应缺 uploadUrl`);

    const headers = { 'Content-Type': describeFile(file).contentType };
    const timeout = putTimeout(Math.ceil(bytes.size / MIB));
    const reply = await sendUpload(this.#scope.api, {
      method: 'PUT',
      url,
      body: bytes,
      headers,
      timeout,
      responseType: 'text',
      signal,
    }).catch((failure) => {
      // A refusal becomes an error that names the part. A failure without an answer has to pass
      // unwrapped, because `isUnanswered` recognises it by its class.
      const status = refusalOf(failure);
      throw status ? new Error(`分片 ${partNumber} 上传失败：HTTP ${status}`, { cause: failure }) : failure;
    });
    // The etag of this reply is the part's receipt. Without it the merge couldn't name the part,
    // so the attempt counts as failed.
    const etag = reply.headers.get('etag');
    if (!etag) throw new Error(`分片 ${partNumber} 响应缺 ETag`);
    return etag;
  }

  async #post<Answer>(step: string, body: unknown, timeout = STEP_TIMEOUT_MS): Promise<Partial<Answer>> {
    const options = { timeout, signal: this.#upload.signal };
    return (await this.#scope.api.post<Answer | undefined>(`file/upload/multipart/${step}`, body, options)) ?? {};
  }
}

function splitIntoParts(file: File, answer: InitAnswer): Part[] {
  // With `||`, a size or count of 0 is treated like a missing one.
  const partSize = answer.partSize || DEFAULT_PART_SIZE;
  const partCount = answer.partCount || Math.ceil(file.size / partSize);
  const etags = new Map(listOf(answer.parts).map(({ partNumber, etag }) => [partNumber, etag]));
  return Array.from({ length: partCount }, (_, index) => {
    const partNumber = index + 1;
    // Part numbers begin at 1, offsets at 0. The last part runs to the end of the file: 40 MiB in
    // parts of 16 gives 0–16, 16–32 and 32–40.
    const bytes = file.slice(index * partSize, partNumber === partCount ? file.size : partNumber * partSize);
    return { partNumber, bytes, stored: etags.has(partNumber), etag: etags.get(partNumber) };
  });
}

/** The service has no code for an upload id that has run out; it says so in its message. */
function isSessionExpired(failure: unknown): boolean {
  return failure instanceof Error && failure.message.includes('重新 init');
}

function loadResume(storage: SafeStorage, path: string): string | undefined {
  const stored = readStoredJson(storage, RESUME_KEY_PREFIX + path);
  // An entry that isn't an object, or whose id is empty, counts as no entry, and the upload opens
  // a new session.
  return (isJsonObject(stored) && textOf(stored.uploadId)) || undefined;
}

function saveResume(storage: SafeStorage, path: string, uploadId: string): void {
  storage.setItem(RESUME_KEY_PREFIX + path, JSON.stringify({ uploadId }));
}

function clearResume(storage: SafeStorage, path: string): void {
  storage.removeItem(RESUME_KEY_PREFIX + path);
}
