/*
 * Runs the upload of one message's file and reports its status and progress. `start` opens a run
 * with its own abort signal; `#store` then picks the direct or the multipart way by size and
 * writes the address into the content. A direct upload gets its credentials and sends the file
 * within one turn. The multipart code is loaded only when a large file needs it.
 */
import { lateCode } from '@/framework/late/lateCode';
import { apiPath } from '@/framework/rest/apiPath';
import { HttpError } from '@/framework/rest/http';
import { UploadContent } from '@/imClient/contents';
import { MessageTask, TaskStatus } from '@/imClient/messageTask';
import type { Message } from '@/imClient/records';
import { sendUpload } from './sendUpload';
import { untilAnswered } from './untilAnswered';
import { describeFile, MIB, objectPath, putTimeout, type Upload, type UploadScope } from './upload';
import { sendInTurn } from './uploadTurns';

/**
 * Compared with "greater than": 16,777,216 bytes still go up in one request, one byte more goes up
 * in parts.
 */
const MULTIPART_THRESHOLD = 16 * MIB;

interface UploadCredentials {
  uploadUrl: string;
  downloadUrl: string;
  contentType: string;
  contentDisposition?: string;
}

export class MissingCredentialsError extends Error {}

/** Stores a message's local file and writes the download address into its content. */
export class MediaMessageUploadTask extends MessageTask {
  readonly #scope: UploadScope;
  /** Each run has its own, and a run whose signal is aborted changes nothing any more. */
  #run?: AbortController;

  constructor(message: Message, scope: UploadScope) {
    super(message);
    this.#scope = scope;
  }

  async start(): Promise<void> {
    // A new run silences the one before it, since `report` drops whatever comes from an aborted
    // signal. Otherwise two runs could write to the same status.
    this.#run?.abort();
    this.#run = new AbortController();
    const { signal } = this.#run;
    const report = (status: TaskStatus, progress = this.progress) => {
      if (signal.aborted) return;
      this.status = status;
      this.progress = progress;
      this.update();
    };

    report(TaskStatus.processing, 0);
    try {
      // What is sent again after a lost line counts only from where it was.
      await this.#store(signal, (percent) => report(TaskStatus.processing, Math.max(percent, this.progress)));
      report(TaskStatus.success, 100);
    } catch (failure) {
      if (!signal.aborted) console.warn('[upload] failed', failure);
      report(TaskStatus.failed);
    }
  }

  cancel(): void {
    this.status = TaskStatus.cancelled;
    // After the abort the run can't report any more, not even its failure, so the status set above
    // stays and `cancel` has to call `update` itself.
    this.#run?.abort();
    this.update();
  }

  async restart(): Promise<void> {
    if (this.status !== TaskStatus.processing) await this.start();
  }

  async #store(signal: AbortSignal, onProgress: (percent: number) => void): Promise<void> {
    const { content, channel } = this.message;
    if (!(content instanceof UploadContent)) throw new TypeError('The message has no media');
    const { file, extension } = content;
    // Media that already has its address, such as a forwarded file, returns here, and `start`
    // reports success without a request.
    if (content.isStored) return;
    if (!file) throw new Error('The media has neither a file nor an address');

    const upload = { file, channel, extension, signal, onProgress };
    const address = await (file.size > MULTIPART_THRESHOLD ? uploadMultipart : uploadFile)(upload, this.#scope);
    // An answer may still arrive after a cancel. Without this check the aborted run would write
    // its address into the content.
    signal.throwIfAborted();
    if (!address) throw new Error('The service named no download address');
    content.url = address;
    content.remoteUrl = address;
  }
}

export const multipart = lateCode(() => import('./multipartUpload').then((m) => m.uploadFileMultipart));

async function uploadMultipart(upload: Upload, scope: UploadScope): Promise<string> {
  const load = () =>
    multipart.load().catch(() => {
      // An HttpError without a response counts as unanswered, so `untilAnswered` tries the loading
      // again as it does after a lost line.
      throw new HttpError('The code could not be loaded', { code: 'ERR_NETWORK' });
    });
  const uploadFileMultipart = await untilAnswered(upload, scope, load);
  return uploadFileMultipart(upload, scope);
}

/** The whole file in one request to a presigned address. */
export function uploadFile(upload: Upload, scope: UploadScope): Promise<string> {
  // Credentials are fetched inside the turn, so a waiting upload asks for none and a repeated try
  // gets a fresh address.
  return sendInTurn(upload, scope, () => putFile(upload, scope));
}

async function putFile(upload: Upload, scope: UploadScope): Promise<string> {
  const { file, signal, onProgress } = upload;
  const { uploadUrl, downloadUrl, contentType, contentDisposition } = await getUploadCredentials(upload, scope);
  await sendUpload(scope.api, {
    method: 'PUT',
    url: uploadUrl,
    body: file,
    headers: { 'Content-Type': contentType, ...(contentDisposition && { 'Content-Disposition': contentDisposition }) },
    timeout: putTimeout(file.size / MIB),
    responseType: 'text',
    signal,
    onUploadProgress: ({ loaded, total }) => {
      // An empty file can report a total of 0, and the division would give NaN.
      if (total > 0) onProgress(Math.round((100 * loaded) / total));
    },
  });
  return downloadUrl;
}

export async function getUploadCredentials(upload: Upload, { api }: UploadScope): Promise<UploadCredentials> {
  const path = objectPath(upload, getUUID());
  const { type, filename, contentType, fileSize } = describeFile(upload.file);
  const answer = await api.get<Partial<UploadCredentials> | undefined>(
    apiPath`file/upload/credentials?path=${path}&type=${type}&filename=${filename}&contentType=${contentType}&fileSize=${fileSize}`,
    { signal: upload.signal },
  );
  const { uploadUrl, downloadUrl } = answer ?? {};
  if (!uploadUrl || !downloadUrl) throw new MissingCredentialsError('The service gave no upload credentials');
  // The order matters: the file's own content type is only a default, which the answer may
  // replace, while the two addresses checked above come last.
  return { contentType, ...answer, uploadUrl, downloadUrl };
}

/** 32 random upper-case hexadecimal digits. */
function getUUID(): string {
  // 256 is a multiple of 16, so the remainder gives each digit the same chance. A byte of 171
  // leaves 11 and becomes "B".
  const bytes = crypto.getRandomValues(new Uint8Array(32));
  return Array.from(bytes, (byte) => (byte % 16).toString(16).toUpperCase()).join('');
}
