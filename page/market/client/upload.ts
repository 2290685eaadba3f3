/*
 * Moves files to storage in two steps: the service is asked for a ticket, then the bytes go by PUT
 * to the address in that ticket. For a skill package the caller makes both calls, first
 * `initUpload` and then `uploadFile` with the ticket's address and headers, while `uploadIcon`
 * does both itself. An address or icon ticket that can't be used fails as a `SkillMarketApiError`,
 * but a failed transfer is a plain `Error` that carries only a message.
 */
import { HttpError, sendHttp } from '@/framework/rest/http';
import { normalizeApiError } from '@/framework/rest/normalizeApiError';
import { t } from '@/framework/text/i18n';
import type { RequestScope } from './marketRequest';
import { request, SkillMarketApiError } from './skillRequest';

export interface UploadTicket {
  uploadId: string;
  presignedUrl: string;
  headers: Record<string, string>;
}

interface WireTicket {
  skill_upload_id: string;
  presigned_url: string;
  headers?: Record<string, string> | null;
}

/** Counted from the last progress. */
const STALLED_AFTER_MS = 120_000;

export interface TransferOptions {
  /** Exactly the headers that the service named for the address. */
  headers?: Record<string, string>;
  /** Gets whole percents. */
  onProgress?: (percent: number) => void;
  timeout?: number;
  signal?: AbortSignal;
}

/** Asks for the place to put a skill package. */
export async function initUpload(fileName: string, size: number, scope?: RequestScope): Promise<UploadTicket> {
  const body = { file_name: fileName, file_size: size };
  const ticket = await request<WireTicket>({ method: 'POST', path: '/skill_uploads', body, ...scope });
  return {
    uploadId: ticket.skill_upload_id,
    presignedUrl: ticket.presigned_url,
    headers: ticket.headers ?? {},
  };
}

/** Puts a file's bytes at an address that the service named. Neither the login nor the space goes there. */
export async function uploadFile(address: string, body: Blob, options: TransferOptions = {}): Promise<void> {
  const { headers, onProgress, timeout = STALLED_AFTER_MS, signal } = options;
  // `URL.parse` answers null instead of throwing, so an empty or relative address ends up here
  // without a scheme. The scheme keeps its colon, as in "https:".
  const scheme = URL.parse(address)?.protocol;
  if (!scheme) throw invalidResponse('invalidUrl');
  if (scheme !== 'https:' && scheme !== 'http:') throw invalidResponse('urlSchemeNotAllowed');
  const onUploadProgress =
    onProgress &&
    (({ loaded, total }: { loaded: number; total: number }) => {
      // A total of 0 would make the division NaN. With 1 of 3 bytes sent, the callback gets 33.
      if (total > 0) onProgress(Math.round((loaded / total) * 100));
    });
  try {
    await sendHttp({
      method: 'PUT',
      url: address,
      body,
      headers,
      responseType: 'text',
      timeout,
      signal,
      onUploadProgress,
    });
  } catch (error) {
    // Without a reply there is no status, and the message then comes from the normalized error; a
    // reply with 403 gives "Upload failed: HTTP 403".
    const status = error instanceof HttpError ? error.response?.status : undefined;
    throw new Error(status === undefined ? normalizeApiError({ raw: error }).message : `Upload failed: HTTP ${status}`);
  }
}

/** Stores a cropped icon. Answers the key under which a skill names it. */
export async function uploadIcon(image: Blob, scope?: RequestScope): Promise<string> {
  const name = `icon-${Date.now()}.png`;
  const body = { file_name: name, file_size: image.size };
  const ticket = await request<Partial<WireTicket> & { object_key?: string }>({
    method: 'POST',
    path: '/skill_icon_uploads',
    body,
    ...scope,
  });
  const { presigned_url: address, object_key: key, headers } = ticket;
  // Both are checked before any byte is sent, since an icon stored without a key couldn't be named
  // by a skill.
  if (!address || !key) throw invalidResponse('uploadResponseMissing');
  await uploadFile(address, new File([image], name, { type: 'image/png' }), { headers: headers ?? {} });
  return key;
}

/**
 * The three reasons share one code, so only the text tells them apart.
 */
function invalidResponse(reason: 'invalidUrl' | 'urlSchemeNotAllowed' | 'uploadResponseMissing'): SkillMarketApiError {
  return new SkillMarketApiError({ code: 'invalid_response', message: t(`skillMarket.errors.${reason}`) });
}
