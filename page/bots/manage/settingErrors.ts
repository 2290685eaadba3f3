/*
 * Turns whatever a failed bot setting request has thrown into a typed error, and that error into a
 * sentence for the user. The service's code decides first, and the status only when the code isn't
 * listed. The sentence depends on the kind and the waiting time alone, while the extracted message
 * travels along unused by it.
 */
import { extractErrorMsg } from '@/framework/rest/normalizeApiError';
import { t } from '@/framework/text/i18n';
import { textOf } from '@/imClient/contents';
import { numberOf, numericOf, recordOf } from '@/messages/payload';

type Kind = 'unsupported' | 'forbidden' | 'invalid' | 'retryable' | 'rateLimited' | 'backendMissing' | 'unknown';

export interface BotSettingError {
  kind: Kind;
  message: string;
  code: string;
  /** The field that the service has refused. */
  field: string;
  retryAfterSeconds?: number;
}

const KINDS_BY_CODE = new Map<string, Kind>([
  ['err.server.robot.not_found', 'unsupported'],
  ['err.server.robot.creator_only', 'forbidden'],
  ['err.server.robot.request_invalid', 'invalid'],
  ['err.server.robot.query_failed', 'retryable'],
  ['err.server.robot.store_failed', 'retryable'],
  ['err.shared.internal', 'retryable'],
]);

export function classifyBotSettingError(error: unknown): BotSettingError {
  const failure = recordOf(error);
  const details = recordOf(failure.details);
  const code = textOf(failure.code);
  // Rounded up, so that 1.2 seconds read as 2 and nobody comes back too early. Zero or less
  // becomes undefined below.
  const seconds = Math.ceil(numericOf(details.retry_after));
  return {
    kind: KINDS_BY_CODE.get(code) ?? kindByStatus(numberOf(failure.status), code),
    message: extractErrorMsg(error),
    code,
    field: textOf(details.field),
    retryAfterSeconds: seconds > 0 ? seconds : undefined,
  };
}

/**
 * The fallback for unlisted codes: 503 gives `retryable`, and a 404 that carries such a code ends
 * as `unknown`.
 */
function kindByStatus(status: number, code: string): Kind {
  if (status === 429) return 'rateLimited';
  // With a code, the service knows the route and misses something else.
  if (status === 404 && !code) return 'backendMissing';
  if (status === 403) return 'forbidden';
  return status >= 500 ? 'retryable' : 'unknown';
}

export function writeErrorMessage({ kind, retryAfterSeconds: seconds }: BotSettingError): string {
  if (kind === 'retryable') return t('base.botManage.cardSettings.saveFailedRetryable');
  if (kind !== 'rateLimited') return t('base.botManage.cardSettings.saveFailed');
  // Without a known wait the sentence names no number.
  return seconds
    ? t('base.botManage.cardSettings.rateLimitedIn', { values: { seconds } })
    : t('base.botManage.cardSettings.rateLimited');
}
