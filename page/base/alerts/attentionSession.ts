/*
 * Captures the account, space and login token under which work began, and later compares them with
 * the present ones, so that work which outlasts a wait can notice a change.
 */
import { ZERuv } from '@/framework/app/ZERuv';
import { isSameMessageAttentionSession, type MessageAttentionSession } from '@/im/services/readAttention';

export function captureAttentionSession(): MessageAttentionSession {
  const { uid, token } = ZERuv.loginInfo;
  return { accountId: uid, spaceId: ZERuv.shared.currentSpaceId, loginToken: token };
}

export function isAttentionContextCurrent(session: MessageAttentionSession): boolean {
  return session.accountId !== '' && isSameMessageAttentionSession(session, captureAttentionSession());
}
