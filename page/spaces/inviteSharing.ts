import { ZERuv } from '@/framework/app/ZERuv';
import { toast } from '@/framework/controls/toast';
import { apiPath } from '@/framework/rest/apiPath';
import { resolveWebOrigin } from '@/framework/rest/webOrigin';
import { type TextKey, t } from '@/framework/text/i18n';

/** The address at which a browser opens the invitation. */
export function inviteLinkOf(inviteCode: string): string {
  return resolveWebOrigin(location.origin, ZERuv.apiClient.config.apiURL) + apiPath`/join/${inviteCode}`;
}

/** Confirms only what has reached the clipboard, which a browser may refuse or lack. */
export async function copyInvite(text: string, confirmation: TextKey): Promise<void> {
  try {
    await navigator.clipboard.writeText(text);
  } catch {
    return;
  }
  toast.success(t(confirmation));
}
