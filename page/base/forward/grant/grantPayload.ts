import type { GrantRole } from '@/im/services/overlayHost';
import type { ChannelRef } from '@/imClient/channelIds';

export const GRANT_ROLES: readonly GrantRole[] = ['reader', 'commenter', 'writer'];

export interface TargetPrincipals extends ChannelRef {
  uids: string[];
}

/** The access that the user wants the recipients of a document to get. */
export interface GrantPayload {
  role: GrantRole;
  /** Without them the people of each target are looked up, and `botUids` are added. */
  principalsByTarget?: TargetPrincipals[];
  botUids?: string[];
}
