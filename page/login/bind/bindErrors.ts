/*
 * Turns a failed request into a translated text and a verdict on whether the binding can go on.
 * The step picks a table, the HTTP status a name in it, and the name a text in the current
 * language, so a caller asks again to follow a change of language.
 */
import { OidcBindHttpError } from '../oidc/httpClient';
import { type LoginTextKey, loginT } from '../texts/loginT';

export type BindStep = 'info' | 'verify_password' | 'verify_otp_send' | 'verify_otp_check' | 'confirm' | 'create';

interface BindErrorDisplay {
  text: string;
  /** The binding cannot go on. Otherwise the text stands above the form and the user may try again. */
  terminal: boolean;
}

/**
 * Ties the tables to the texts: `bindErrors.expired` yields `expired`, and a name without a text
 * does not compile.
 */
type NameOf<Key> = Key extends `bindErrors.${infer Name}` ? Name : never;
type ErrorName = NameOf<LoginTextKey>;
type ByStatus = Record<number, ErrorName>;

/**
 * Looked up before the step's own table, so a 410 ends even a password check, which could
 * otherwise be repeated.
 */
const ENDS_EVERY_STEP: ByStatus = { 400: 'invalid', 410: 'expired', 422: 'claimsIncomplete' };
const SERVICE_TROUBLE: ByStatus = { 500: 'server', 503: 'serviceUnavailable' };

/**
 * The last two steps have no entries for service trouble: a 503 on `confirm` falls through to
 * `other` and reads as `bindFailed`.
 */
const BY_STEP: Record<BindStep, ByStatus & { other: ErrorName }> = {
  info: { ...SERVICE_TROUBLE, other: 'default' },
  verify_password: { ...SERVICE_TROUBLE, 401: 'passwordInvalid', 409: 'verified', 429: 'retryLater', other: 'default' },
  verify_otp_send: { ...SERVICE_TROUBLE, 401: 'sendOtpFailed', 429: 'sendTooOften', other: 'default' },
  verify_otp_check: {
    ...SERVICE_TROUBLE,
    401: 'verifyCodeInvalid',
    409: 'verified',
    429: 'retryLater',
    other: 'default',
  },
  confirm: { 401: 'needVerify', 409: 'alreadyBound', 429: 'tooManyRestart', other: 'bindFailed' },
  create: { 401: 'createUnauthorized', 409: 'createConflict', 429: 'createAttempted', other: 'createFailed' },
};

export function mapBindError(step: BindStep, error: unknown): BindErrorDisplay {
  const terminal = isPostVerifyEndpoint(step);
  // Errors without an HTTP status end here, among them a reply that failed validation.
  if (!(error instanceof OidcBindHttpError)) return display(terminal ? 'bindFailed' : 'network', terminal);
  const ending = ENDS_EVERY_STEP[error.status];
  return ending ? display(ending, true) : display(BY_STEP[step][error.status] ?? BY_STEP[step].other, terminal);
}

/** These two spend the token, so neither can be tried again, not even when its answer was lost. */
function isPostVerifyEndpoint(step: BindStep): boolean {
  return step === 'confirm' || step === 'create';
}

function display(name: ErrorName, terminal: boolean): BindErrorDisplay {
  return { text: loginT(`bindErrors.${name}`), terminal };
}
