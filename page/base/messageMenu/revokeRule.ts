import { GroupRole } from '@/im/model/roles';

export interface RevokeFacts {
  messageID: string;
  /** The user sent it. */
  messageSend: boolean;
  /** Seconds, like `revokeSecond`. */
  messageTimestamp: number;
  /** How long a sender may recall; without a positive number, for ever. */
  revokeSecond?: number;
  /** The user created the bot that sent it. */
  isBotOwner?: boolean;
  /** The user's and the sender's role in the group; absent when unknown, and outside groups and threads. */
  myRole?: number;
  targetRole?: number;
}

export function canShowRevokeMenu(facts: RevokeFacts, nowSeconds = Math.floor(Date.now() / 1000)): boolean {
  const { messageSend, messageTimestamp, revokeSecond = 0, myRole, targetRole } = facts;
  if (!facts.messageID) return false;
  if (facts.isBotOwner || myRole === GroupRole.owner) return true;
  if (messageSend) return revokeSecond <= 0 || nowSeconds - messageTimestamp <= revokeSecond;
  if (myRole !== GroupRole.manager || targetRole === undefined) return false;
  return targetRole !== GroupRole.owner && targetRole !== GroupRole.manager;
}
