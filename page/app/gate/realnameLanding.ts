import { ZERuv } from '@/framework/app/ZERuv';
import { toast } from '@/framework/controls/toast';
import { isRealnameVerified } from '@/framework/people/displayName';
import { apiPath } from '@/framework/rest/apiPath';
import { t } from '@/framework/text/i18n';
import { takeVerifiedMark } from '../me/verifiedMark';

/**
 * Greets a user who comes back from real-name verification. The client itself put "verified=1" into the return
 * address, so only the profile tells whether they went through with it.
 */
export async function handleRealnameLanding(): Promise<void> {
  const { apiClient, loginInfo } = ZERuv;
  if (!takeVerifiedMark() || !loginInfo.isLogined()) return;
  try {
    const profile = await apiClient.get<{ realname_verified?: unknown }>(apiPath`users/${loginInfo.uid}`);
    if (isRealnameVerified(profile)) toast.success(t('app.toast.realnameVerified'));
  } catch {
    // The Me panel shows the result all the same.
  }
}
