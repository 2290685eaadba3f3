// What the service's refusals mean. It has no codes for them, so its words are read, in its own language.
import { ApiFetchError } from '@/framework/rest/apiFetch';
import { ApiFailure, extractErrorMsg } from '@/framework/rest/normalizeApiError';
import { type TextKey, t } from '@/framework/text/i18n';
import type { SpaceInviteInfo } from '@/im/spaces/spaceRecords';
import { isJsonObject } from '@/imClient/frames';

export function isInviteCode(text: string): boolean {
  return /^[\w-]+$/.test(text);
}

/** The name of what an invitation leads into: one group of a space, or the space itself. */
export const destinationOf = ({ group_name, space_name }: SpaceInviteInfo) => group_name || space_name;

/** The text of any failure, ready to show; empty when it has none. */
export function failureMessage(failure: unknown): string {
  const hasOwnWords = failure instanceof Error && !(failure instanceof ApiFailure);
  return extractErrorMsg(failure) || (hasOwnWords ? failure.message : '');
}

/** The invitation is for someone who belongs to a space already. The service says so at any HTTP status. */
export function needsSpaceFirst(failure: unknown): boolean {
  const body = errorBodyOf(failure);
  return isJsonObject(body) && body.status === 'need_space';
}

export function isFullSpace(failure: unknown): boolean {
  return mentions(failureMessage(failure), 'SPACE_FULL', serviceTerm('app.invite.serverTerms.full'));
}

export function isAlreadyMember(failure: unknown): boolean {
  return mentions(failureMessage(failure), 'already', serviceTerm('app.joinSpace.serverTerms.alreadyMember'));
}

/** Unlike "already", which is also said of a used-up invitation. */
export function namesMember(failure: unknown): boolean {
  return mentions(failureMessage(failure), 'member', serviceTerm('app.joinSpace.serverTerms.alreadyMember'));
}

export function isUnauthorized(failure: unknown): boolean {
  if (failure instanceof ApiFetchError && (failure.httpStatus === 401 || failure.httpStatus === 403)) return true;
  return mentions(
    failureMessage(failure).toLowerCase(),
    'unauthorized',
    'token',
    serviceTerm('app.invite.serverTerms.login'),
    serviceTerm('app.invite.serverTerms.unauthorized'),
    serviceTerm('app.invite.serverTerms.credential'),
  );
}

/** The service gave no verdict on the invitation: it didn't answer, failed itself, or was asked too often. */
export function isWorthRetrying(failure: unknown): boolean {
  if (!(failure instanceof ApiFailure || failure instanceof ApiFetchError)) return false;
  const status = failure instanceof ApiFailure ? failure.status : failure.httpStatus;
  return status === undefined || status === 429 || status >= 500;
}

function errorBodyOf(failure: unknown): unknown {
  if (failure instanceof ApiFetchError) return failure.data;
  return failure instanceof ApiFailure ? failure.error.response?.data : undefined;
}

const serviceTerm = (key: TextKey) => t(key, { locale: 'zh-CN' });

const mentions = (message: string, ...terms: string[]) => terms.some((term) => message.includes(term));
