import { copyToClipboard } from '@/framework/clipboard/copyToClipboard';
import { toast } from '@/framework/controls/toast';
import { webOrigin } from '@/framework/navigation/docLink';
import { apiPath } from '@/framework/rest/apiPath';
import { type TextKey, t } from '@/framework/text/i18n';

/** The address at which a browser opens the invitation. */
export function inviteLinkOf(inviteCode: string): string {
  return webOrigin() + apiPath`/join/${inviteCode}`;
}

/** Confirms only what has reached the clipboard, which a browser may refuse or lack. */
export async function copyInvite(text: string, confirmation: TextKey): Promise<void> {
  if (await copyToClipboard(text)) toast.success(t(confirmation));
}
