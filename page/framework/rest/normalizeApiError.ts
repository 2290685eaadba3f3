import { isJsonObject } from '@/imClient/frames';
import { t } from '../text/i18n';
import { HttpError } from './http';

/** Each says that the login is no longer valid. */
export const SESSION_CODES = [
  'err.shared.auth.required',
  'err.shared.auth.token_missing',
  'err.shared.auth.token_invalid',
  'err.shared.auth.token_expired',
];
const FORBIDDEN_CODE = 'err.shared.auth.forbidden';
const RATE_LIMIT_CODE = 'err.shared.rate.limited';
const SERVER_FAILURE_CODE = 'err.shared.internal';

export interface NormalizedApiError {
  /** Ready to show. */
  message: string;
  /** The service's error code, or the transport's when there was no reply. */
  code?: string;
  httpStatus?: number;
  details?: Record<string, unknown>;
  /** The service's own words; never those of a server failure, which are not meant for users. */
  backendMessage?: string;
  raw?: unknown;
}

/** What every failed call of the REST client fails with. Show `msg`; branch on `status` and `code`. */
export class ApiFailure extends Error {
  override readonly name = 'ApiFailure';
  readonly error: HttpError;
  readonly msg: string;
  readonly status: number | undefined;
  readonly code: string | undefined;
  readonly details: Record<string, unknown> | undefined;
  readonly backendMessage: string | undefined;
  readonly normalized: NormalizedApiError;

  constructor(error: HttpError) {
    const normalized = normalizeApiError({
      data: error.response?.data,
      httpStatus: error.response?.status,
      raw: error,
    });
    super(normalized.message);
    this.error = error;
    this.msg = normalized.message;
    this.status = normalized.httpStatus;
    this.code = normalized.code;
    this.details = normalized.details;
    this.backendMessage = normalized.backendMessage;
    this.normalized = normalized;
  }
}

/** Whether the caller itself aborted the request: of the REST client, of the bare transport, or a stream. */
export function isCanceled(failure: unknown): boolean {
  const error = failure instanceof ApiFailure ? failure.error : failure;
  if (error instanceof HttpError) return error.code === 'ERR_CANCELED';
  return error instanceof Error && error.name === 'AbortError';
}

/** Whether the service doesn't know what a call named: another window or device may have deleted it. */
export function isNotFound(failure: unknown): boolean {
  return failure instanceof ApiFailure && failure.status === 404;
}

/** Whether the user may not do that, or no longer: somebody may have removed them. */
export function isForbidden(failure: unknown): boolean {
  return failure instanceof ApiFailure && failure.status === 403;
}

/** Why a call failed; empty when nobody can tell, for which the feature has a text that says what failed. */
export function extractErrorMsg(failure: unknown): string {
  const reason = isJsonObject(failure) && typeof failure.msg === 'string' ? failure.msg : '';
  return reason === t('base.api.error.unknown') ? '' : reason;
}

/** Whether the failure says that the login is no longer valid, whichever text it shows. */
export function isSessionFailure({ code, httpStatus }: Pick<NormalizedApiError, 'code' | 'httpStatus'>): boolean {
  return httpStatus === 401 || SESSION_CODES.includes(code ?? '');
}

/** Turns both error forms of the service, and the lack of a reply, into one record. */
export function normalizeApiError(failure: { data?: unknown; httpStatus?: number; raw?: unknown }): NormalizedApiError {
  const { data, raw = data } = failure;
  const httpStatus = asStatus(failure.httpStatus);
  if (isJsonObject(data)) {
    return isJsonObject(data.error)
      ? { ...fromEnvelope(data.error, httpStatus), raw }
      : { ...fromPlainBody(asStatus(data.status) ?? httpStatus, asText(data.msg)), raw };
  }
  const withoutReply = httpStatus === undefined ? fromTransport(raw) : undefined;
  return { ...(withoutReply ?? fromPlainBody(httpStatus, undefined)), raw };
}

function fromTransport(raw: unknown): NormalizedApiError | undefined {
  if (!isJsonObject(raw)) return undefined;
  const code = asText(raw.code);
  const said = asText(raw.message) ?? '';
  if (code === 'ECONNABORTED' || /timeout/i.test(said)) return { code, message: t('base.api.error.timeout') };
  if (code === 'ERR_NETWORK' || /network\s*error/i.test(said)) return { code, message: t('base.api.error.network') };
  return undefined;
}

function fromEnvelope(envelope: Record<string, unknown>, replyStatus: number | undefined): NormalizedApiError {
  const code = asText(envelope.code);
  const httpStatus = asStatus(envelope.http_status) ?? replyStatus;
  const known = { code, httpStatus, details: isJsonObject(envelope.details) ? envelope.details : undefined };
  if (code === SERVER_FAILURE_CODE || isServerStatus(httpStatus)) {
    return { ...known, message: t('base.api.error.unknown') };
  }

  const backendMessage = asText(envelope.message);
  if (isSessionFailure(known)) return { ...known, backendMessage, message: t('base.api.error.sessionExpired') };
  return { ...known, backendMessage, message: backendMessage ?? envelopeText(code, httpStatus) };
}

function envelopeText(code: string | undefined, status: number | undefined): string {
  if (code === FORBIDDEN_CODE || status === 403) return t('base.api.error.forbidden');
  if (code === RATE_LIMIT_CODE || status === 429) return t('base.api.error.rateLimited');
  return t('base.api.error.unknown');
}

function fromPlainBody(httpStatus: number | undefined, backendMessage: string | undefined): NormalizedApiError {
  if (isServerStatus(httpStatus)) return { httpStatus, message: t('base.api.error.unknown') };
  return { httpStatus, backendMessage, message: backendMessage ?? plainBodyText(httpStatus) };
}

function plainBodyText(status: number | undefined): string {
  if (status === 401) return t('base.api.error.sessionExpired');
  if (status === 404) return t('base.api.error.notFound');
  return envelopeText(undefined, status);
}

const isServerStatus = (status: number | undefined) => status !== undefined && status >= 500;

const asText = (value: unknown) => (typeof value === 'string' && value.trim() !== '' ? value : undefined);

function asStatus(value: unknown): number | undefined {
  const status = typeof value === 'number' ? value : Number(asText(value));
  return Number.isFinite(status) ? status : undefined;
}
