/*
 * Builds the web address for an invite code and copies invitation text, reporting the outcome in a
 * toast.
 */
import { copyWithToast } from '@/framework/clipboard/copyWithToast';
import { webOrigin } from '@/framework/navigation/docLink';
import { apiPath } from '@/framework/rest/apiPath';
import type { TextKey } from '@/framework/text/i18n';

/** The address at which a browser opens the invitation. */
export function inviteLinkOf(inviteCode: string): string {
  // The code abc123 gives a path of /join/abc123, a shape that `readInviteCode` can read back.
  return webOrigin() + apiPath`/join/${inviteCode}`;
}

export const copyInvite = (text: string, copied: TextKey) =>
  copyWithToast(text, copied, 'base.module.contextMenus.copyFailed');
