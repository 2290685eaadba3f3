import { SESSION_CODES } from '@/framework/rest/normalizeApiError';
import { isJsonObject } from '@/imClient/frames';
import type { AgentAuthorizationRequest } from '../gateway/records';

const DEFAULT_CONNECTION_POLL_INTERVAL_MS = 3000;
const MIN_CONNECTION_POLL_INTERVAL_MS = 1000;
const MAX_CONNECTION_POLL_INTERVAL_MS = 60_000;

/** The user decides; then the bot fetches its access; then all is done, or never will be. */
export type AuthorizationPhase = 'approval' | 'connecting' | 'connected' | 'failed';

const PHASES: Record<string, AuthorizationPhase | undefined> = {
  pending: 'approval',
  approved: 'connecting',
  exchanged: 'connected',
};

export function authorizationPhase(status: string): AuthorizationPhase {
  return PHASES[status] ?? 'failed';
}

/** Without a time that can be read it counts as over. */
export function isAuthorizationExpired({ expiresAt }: Pick<AgentAuthorizationRequest, 'expiresAt'>, now = Date.now()) {
  return !(new Date(expiresAt).getTime() > now);
}

export function authorizationPollIntervalMs(request?: { pollIntervalSeconds?: unknown }): number {
  const seconds = request?.pollIntervalSeconds;
  if (typeof seconds !== 'number' || !Number.isFinite(seconds) || seconds <= 0) {
    return DEFAULT_CONNECTION_POLL_INTERVAL_MS;
  }
  const interval = Math.round(seconds * 1000);
  return Math.min(Math.max(interval, MIN_CONNECTION_POLL_INTERVAL_MS), MAX_CONNECTION_POLL_INTERVAL_MS);
}

/** Whether it is the user's own login that the service no longer accepts. */
export function isMailAuthorizationAuthenticationError(error: unknown): boolean {
  return isJsonObject(error) && SESSION_CODES.includes(String(error.code));
}
