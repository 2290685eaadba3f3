import { HttpError } from '@/framework/rest/http';
import { isCanceled, normalizeApiError } from '@/framework/rest/normalizeApiError';
import { t } from '@/framework/text/i18n';
import { isJsonObject } from '@/imClient/frames';
import { type MarketEnvelope, type MarketRequest, sendMarketRequest, serviceErrorOf } from './marketRequest';

interface ErrorParts {
  code?: string;
  message?: string;
  status?: number;
  details?: unknown;
}

/** What the operations on skills and reviews fail with. Its message may be shown. */
export class SkillMarketApiError extends Error {
  override readonly name = 'SkillMarketApiError';
  readonly code: string;
  readonly status: number | undefined;
  readonly details: unknown;

  constructor({ code, message, status, details }: ErrorParts) {
    super(message || 'Request failed');
    this.code = code || (status === undefined ? 'unknown_error' : `http_${status}`);
    this.status = status;
    this.details = details;
  }
}

/** The payload of the reply. */
export async function request<Data>(description: MarketRequest): Promise<Data> {
  return (await requestEnvelope<Data>(description)).data as Data;
}

/** The whole envelope. A cancellation passes through as it is; any other failure is a `SkillMarketApiError`. */
export async function requestEnvelope<Data>(description: MarketRequest): Promise<MarketEnvelope<Data>> {
  const { status, data } = await sendMarketRequest<unknown>(description).catch((error: unknown) => {
    throw isCanceled(error) ? error : toApiError(error, description.keepsLogin);
  });
  if (status === 204) return {};
  if (isJsonObject(data) && 'data' in data) return data as MarketEnvelope<Data>;
  const said = isJsonObject(data) && isJsonObject(data.error) ? (data.error as ErrorParts) : {};
  throw new SkillMarketApiError({
    code: said.code || 'invalid_response',
    message: said.message || 'Invalid response',
    status,
    details: data,
  });
}

function toApiError(error: unknown, keepsLogin = false): SkillMarketApiError {
  const reply = error instanceof HttpError ? error.response : undefined;
  if (!reply) {
    const { message } = normalizeApiError({ raw: error });
    return new SkillMarketApiError({ code: 'network_error', message, details: error });
  }
  const { status, statusText, data } = reply;
  if (status === 401 && !keepsLogin) {
    return new SkillMarketApiError({ code: 'unauthorized', message: t('skillMarket.errors.unauthorized'), status });
  }
  if (status === 413) {
    return new SkillMarketApiError({ code: 'file_too_large', message: t('skillMarket.errors.fileTooLarge'), status });
  }
  const { code, message = statusText, details = typeof data === 'object' ? data : null } = serviceErrorOf(error);
  return new SkillMarketApiError({ code, message, status, details });
}

export type ConflictReason = 'already_published' | 'review_pending' | 'not_published';

const CONFLICT_REASONS: readonly unknown[] = ['already_published', 'review_pending', 'not_published'];

/** Why the service refused to publish or delist, if it said so. */
export function pluginConflictReason(failure: unknown): ConflictReason | undefined {
  const reason = detailsOf(failure).conflict_reason;
  return CONFLICT_REASONS.includes(reason) ? (reason as ConflictReason) : undefined;
}

/** The role that the caller lacked, if the service named one. */
export function pluginRequiredRole(failure: unknown): string | undefined {
  const role = detailsOf(failure).required_role;
  return typeof role === 'string' && role ? role : undefined;
}

function detailsOf(failure: unknown): Record<string, unknown> {
  return failure instanceof SkillMarketApiError && isJsonObject(failure.details) ? failure.details : {};
}

/** The text to show for a failure: its own message, or the caller's text when it has none. */
export function messageOf(failure: unknown, fallback: string): string {
  return (failure instanceof Error && failure.message) || fallback;
}
