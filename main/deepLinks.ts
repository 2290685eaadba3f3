/*
 * Checks a link that was opened from outside and passes it to the page of the main window. Log
 * lines carry a shortened label, while the page gets the full link; without a window the link is
 * dropped, not queued.
 */
import type { PlatformWindow } from '@platform/types';
import { IPC_DEEP_LINK } from '@shared/channels';
import { parseUrl, safeUrlLabel } from './addresses';
import { sendToPage } from './pageChannels';

const ALLOWED_DEEP_LINK_SCHEMES = ['pelmark:'];
const SMUGGLED_SCHEME = /(javascript|data|vbscript|file):/i;

function isValidDeepLink(link: string): boolean {
  return ALLOWED_DEEP_LINK_SCHEMES.includes(parseUrl(link)?.protocol ?? '') && !SMUGGLED_SCHEME.test(link);
}

export function onDeepLink(link: string, mainWindow: PlatformWindow | undefined): void {
  const label = safeUrlLabel(link);
  if (!isValidDeepLink(link)) {
    console.warn('Rejected invalid deep link:', label);
    return;
  }
  console.info('onOpenDeepLink', label);
  if (mainWindow) sendToPage(mainWindow, IPC_DEEP_LINK, link);
  else console.warn('Deep link dropped: main window not ready:', label);
}
