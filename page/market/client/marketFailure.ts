// How the connector and expert markets read their failures. Skills and reviews have an error of their own.
import { shortenText } from '@/framework/format/cutText';
import { buildAcceptLanguage } from '@/framework/rest/acceptLanguage';
import { HttpError } from '@/framework/rest/http';
import { isCanceled, normalizeApiError } from '@/framework/rest/normalizeApiError';
import { type TextKey, t } from '@/framework/text/i18n';
import { type MarketEnvelope, type MarketRequest, sendMarketRequest, serviceErrorOf } from './marketRequest';

export type ReadErrorKind = 'auth' | 'forbidden' | 'notfound' | 'network' | 'server' | 'unknown';

/** What a failed list or detail fails with. Its text is that of `readErrorKey`; the message is only the bare kind. */
export class MarketReadError extends Error {
  override readonly name = 'MarketReadError';
  readonly kind: ReadErrorKind;

  constructor(kind: ReadErrorKind) {
    super(kind);
    this.kind = kind;
  }
}

interface ReadOptions {
  /** Tells a missing record apart; otherwise it is an "unknown" failure. */
  knowsMissing?: boolean;
}

/** Sends a request that changes nothing. A cancellation passes through as it is. */
export async function readMarket<Data>(
  request: MarketRequest,
  { knowsMissing = false }: ReadOptions = {},
): Promise<MarketEnvelope<Data>> {
  return sendLocalized<Data>(request).catch((error: unknown) => {
    if (isCanceled(error)) throw error;
    throw new MarketReadError(classifyReadError(error, knowsMissing));
  });
}

/** Sends a request that changes something, and fails with a plain error whose message may be shown. */
export async function writeMarket<Data>(request: MarketRequest, texts?: CodeTexts): Promise<Data> {
  const reply = await sendLocalized<Data>(request).catch((error: unknown) => {
    throw isCanceled(error) ? error : new Error(extractErrorMessage(error, texts));
  });
  return reply.data as Data;
}

async function sendLocalized<Data>(request: MarketRequest): Promise<MarketEnvelope<Data>> {
  const headers = { 'Accept-Language': buildAcceptLanguage(), ...request.headers };
  const { data } = await sendMarketRequest<MarketEnvelope<Data> | undefined>({ ...request, headers });
  return data ?? {};
}

function classifyReadError(failure: unknown, knowsMissing = false): ReadErrorKind {
  if (failure instanceof MarketReadError) return failure.kind;
  if (!(failure instanceof HttpError)) return 'unknown';
  const status = failure.response?.status;
  if (status === undefined) return 'network';
  if (status === 401) return 'auth';
  if (status === 403) return 'forbidden';
  if (status === 404 && knowsMissing) return 'notfound';
  return status >= 500 ? 'server' : 'unknown';
}

export function readErrorKey(failure: unknown): `mcp.list.error.${ReadErrorKind}` {
  return `mcp.list.error.${failure instanceof MarketReadError ? failure.kind : 'unknown'}`;
}

/** The text of a failure of either sort: a read's kind in words, else its own message, else the caller's text. */
export function failureText(failure: unknown, fallback: string): string {
  if (failure instanceof MarketReadError) return t(readErrorKey(failure));
  return (failure instanceof Error && failure.message) || fallback;
}

/** The service's error codes that have a text here. */
export type CodeTexts = Readonly<Record<string, TextKey>>;

export const CODE_TEXTS: CodeTexts = {
  DUPLICATE: 'mcp.errors.nameTaken',
  VALIDATION_ERROR: 'mcp.errors.invalidRequest',
  FORBIDDEN: 'mcp.errors.forbidden',
  NOT_FOUND: 'mcp.errors.notFound',
  AUTH_REQUIRED: 'mcp.errors.unauthorized',
  INTERNAL_ERROR: 'mcp.errors.internal',
};

const MAX_ERROR_TEXT = 200;

/** The code's text, the service's message, the code, the failure's own message: the first that there is. */
export function extractErrorMessage(failure: unknown, texts = CODE_TEXTS): string {
  if (failure instanceof HttpError && !failure.response) return normalizeApiError({ raw: failure }).message;
  const { code = '', message } = serviceErrorOf(failure);
  const key = Object.hasOwn(texts, code) ? texts[code] : undefined;
  const own = failure instanceof Error ? failure.message : '';
  return shortenText((key && t(key)) || message || code || own || 'Request failed', MAX_ERROR_TEXT);
}
