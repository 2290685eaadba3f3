import { copyToClipboard } from '@/framework/clipboard/copyToClipboard';
import { getDesktopLinksBridge } from '@/framework/desktop/desktopBridge';
import { buildDocLink } from '@/framework/navigation/docLink';
import { isValidDocIdentifier } from './documentShareCardContent';

/** Made from the id, never taken from the message: a card's own address could lead anywhere. */
function documentAddress(docId: string): string {
  return isValidDocIdentifier(docId) ? buildDocLink({ docId }) : '';
}

export function openDocument(docId: string): void {
  const address = documentAddress(docId);
  if (!address) return;
  const shellLinks = getDesktopLinksBridge();
  if (shellLinks) shellLinks.openExternal(address).catch(() => undefined);
  else window.open(address, '_blank', 'noopener,noreferrer');
}

export function copyDocumentLink(docId: string): void {
  const address = documentAddress(docId);
  if (address) void copyToClipboard(address);
}
