// The service speaks to the identity provider. The client only holds a one-time code and asks what became of it.

import { textOf } from '@/imClient/contents';
import { isJsonObject } from '@/imClient/frames';
import { isLoginResponse } from '../loginResponse';
import { pause } from '../pause';
import type { OidcHttpClient } from './httpClient';

const AUTHCODE_PATH = '/v1/user/thirdlogin/authcode';
const AUTHSTATUS_PATH = '/v1/user/thirdlogin/authstatus';

/** Together as long as the code lives. */
const POLL_INTERVAL_MS = 2000;
/**
 * The first request goes out at once, so 149 pauses of 2 seconds make 298 seconds, about five
 * minutes, plus the time of the requests.
 */
const POLL_ATTEMPTS = 150;
/**
 * Only failures in a row count. Nine failures, one pending reply and nine more failures do not end
 * the polling.
 */
const DEFAULT_MAX_CONSECUTIVE_ERRORS = 10;

export const OIDC_AUTH_STATUS = { PENDING: 0, SUCCESS: 1, FAILED: 2 } as const;

interface AuthStatus {
  /**
   * Any number is let through. One that is neither SUCCESS nor FAILED counts as pending and keeps
   * the polling going.
   */
  status: number;
  /** The login response of a success. */
  result: unknown;
  msg: string;
}

export class OidcPollTimeoutError extends Error {
  override readonly name = 'OidcPollTimeoutError';
  override readonly message = 'OIDC login polling timed out';
}

export class OidcPollCancelledError extends Error {
  override readonly name = 'OidcPollCancelledError';
  override readonly message = 'OIDC login polling cancelled';
}

/**
 * The cause holds the last of the failures in the row.
 */
export class OidcPollNetworkError extends Error {
  override readonly name = 'OidcPollNetworkError';

  constructor(cause: unknown) {
    super('OIDC login polling failed after repeated network errors', { cause });
  }
}

export async function fetchAuthcode(client: OidcHttpClient): Promise<string> {
  const reply = await client.get(AUTHCODE_PATH);
  const authcode = isJsonObject(reply) && textOf(reply.authcode);
  if (!authcode) throw new Error('Invalid authcode response');
  return authcode;
}

/** Asks until the sign-on has succeeded or failed. Fails with one of the three errors above. */
export async function pollAuthStatus(client: OidcHttpClient, authcode: string, signal: AbortSignal) {
  let errors = 0;
  for (let attempt = 0; attempt < POLL_ATTEMPTS; attempt++) {
    if (attempt > 0) await pause(POLL_INTERVAL_MS, signal);
    try {
      // Inside the try, so that the catch turns an abort into OidcPollCancelledError and no
      // further request goes out.
      signal.throwIfAborted();
      const reply = await fetchAuthStatus(client, authcode, signal);
      // A failed sign-on is returned, not thrown, so the caller has to look at the status.
      if (reply.status === OIDC_AUTH_STATUS.SUCCESS || reply.status === OIDC_AUTH_STATUS.FAILED) return reply;
      errors = 0;
    } catch (error) {
      // Comes before the count, because a request that was aborted rejects too and is no network
      // error.
      if (signal.aborted) throw new OidcPollCancelledError();
      // Malformed replies count as well, since fetchAuthStatus throws for them. The tenth failure
      // in a row ends the polling; up to the ninth it pauses and asks again.
      if (++errors >= DEFAULT_MAX_CONSECUTIVE_ERRORS) throw new OidcPollNetworkError(error);
    }
  }
  throw new OidcPollTimeoutError();
}

async function fetchAuthStatus(client: OidcHttpClient, authcode: string, signal: AbortSignal): Promise<AuthStatus> {
  const reply = await client.get(`${AUTHSTATUS_PATH}?${new URLSearchParams({ authcode })}`, { signal });
  if (!isJsonObject(reply)) throw new Error('Invalid authstatus response');
  const { status, result, msg } = reply;
  if (typeof status !== 'number') throw new Error('Invalid authstatus response: status must be number');
  // Checked here so that a caller who gets SUCCESS can rely on a user and a token in the result.
  if (status === OIDC_AUTH_STATUS.SUCCESS && !isLoginResponse(result)) {
    throw new Error('Invalid authstatus success response: missing uid or token');
  }
  return { status, result, msg: textOf(msg) };
}
