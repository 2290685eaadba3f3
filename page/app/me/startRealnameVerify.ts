/*
 * Sends the user to their identity provider's page for real-name verification, or tells them why
 * that can't happen. The way back is built first, because the provider's address carries it as a
 * parameter.
 */
import { ZERuv } from '@/framework/app/ZERuv';
import { beginDeed } from '@/framework/controls/deed';
import { openOutside } from '@/framework/navigation/openOutside';
import { t } from '@/framework/text/i18n';
import { realnameReturnAddress, resolveRealnameVerifyUrl } from './realnameVerifyUrl';

/** Call it straight from the click: a browser lets only that open a window. */
export async function startRealnameVerify(): Promise<void> {
  const complain = beginDeed('base.me.realname.unsupported');
  const { loginInfo, remoteConfig, apiClient } = ZERuv;
  const returnTo = realnameReturnAddress(location, apiClient.config.apiURL);
  const page = resolveRealnameVerifyUrl(loginInfo.loginProvider, remoteConfig.oidcProviders, returnTo);
  if (!page.ok) {
    // For the other reasons this passes false, which leaves the text given to beginDeed().
    complain(page.reason === 'no_account_url' && t('base.me.realname.notConfigured'));
  } else if (!(await openOutside(page.url))) {
    complain(t('base.me.realname.popupBlocked'), { tone: 'warning' });
  }
}
