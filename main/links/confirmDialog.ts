import type { Platform, PlatformWindow } from '@platform/types';
import { localized } from '../localized';
import type { TrustedHosts } from './trustedHosts';

const OPEN = 0;
const CANCEL = 1;

function convoyTrustDialogCopy(locale: string, { host, href }: URL) {
  return localized(locale, {
    zh: {
      title: '在浏览器中打开链接？',
      message: `是否在浏览器中打开“${host}”的链接？`,
      detail: `链接：${href}`,
      buttons: ['打开', '取消'],
      checkbox: { label: '信任此域名，下次不再询问' },
    },
    en: {
      title: 'Open this link in the browser?',
      message: `Open the link from “${host}” in your browser?`,
      detail: `Link: ${href}`,
      buttons: ['Open', 'Cancel'],
      checkbox: { label: "Trust this domain and don't ask again" },
    },
  });
}

/** Asks whether a link may open. This dialog is the only way in which a host becomes trusted. */
export function createConfirmDialog({ app, dialogs }: Platform, hosts: TrustedHosts) {
  /** Rapid clicks on one link share one dialog. */
  const inflightExternalOpenConfirm = new Map<string, Promise<boolean>>();

  async function ask(window: PlatformWindow, url: URL): Promise<boolean> {
    const copy = convoyTrustDialogCopy(app.locale(), url);
    const { button, checked } = await dialogs.ask(window, { ...copy, defaultButton: CANCEL, cancelButton: CANCEL });
    if (button !== OPEN) return false;
    try {
      if (checked) hosts.rememberConvoyTrustedHost(url.host);
    } catch {
      // The link opens all the same, and the next one asks again.
    }
    return true;
  }

  return function confirmOpenExternalInBrowser(window: PlatformWindow, url: URL): Promise<boolean> {
    const answer =
      inflightExternalOpenConfirm.get(url.href) ??
      ask(window, url).finally(() => inflightExternalOpenConfirm.delete(url.href));
    inflightExternalOpenConfirm.set(url.href, answer);
    return answer;
  };
}
