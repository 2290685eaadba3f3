import { HtmlAttachmentError } from './attachment';
import {
  currentAttachmentSession,
  type HtmlAttachmentSession,
  isAttachmentRuntimeConfigured,
  subscribeAttachmentSession,
} from './session';

const IDENTITY = ['uid', 'token', 'sessionId', 'apiURL'] as const;

/** A change of space doesn't end a session: its steps go on under the space that they began in. */
function isCurrent(session: HtmlAttachmentSession | undefined): boolean {
  const current = currentAttachmentSession();
  return session ? IDENTITY.every((field) => session[field] === current?.[field]) : !isAttachmentRuntimeConfigured();
}

/** Called again after every wait. No session is right only where none is configured. */
export function assertAttachmentSession(session: HtmlAttachmentSession | undefined): void {
  if (!isCurrent(session)) throw new HtmlAttachmentError('expired');
}

/** Runs a step under the present session, and aborts it as "expired" when that ends. */
export async function underSession<Result>(
  signal: AbortSignal | undefined,
  step: (session: HtmlAttachmentSession | undefined, signal: AbortSignal) => Promise<Result>,
): Promise<Result> {
  const session = currentAttachmentSession();
  assertAttachmentSession(session);
  const expiry = new AbortController();
  const stop = subscribeAttachmentSession(() => isCurrent(session) || expiry.abort());
  try {
    return await step(session, signal ? AbortSignal.any([signal, expiry.signal]) : expiry.signal);
  } catch (error) {
    throw expiry.signal.aborted ? new HtmlAttachmentError('expired') : error;
  } finally {
    stop();
  }
}
