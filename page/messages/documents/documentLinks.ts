import { copyToClipboard } from '@/framework/clipboard/copyToClipboard';
import { buildDocLink } from '@/framework/navigation/docLink';
import { openOutside } from '@/framework/navigation/openOutside';
import { isValidDocIdentifier } from './documentShareCardContent';

/** Made from the id, never taken from the message: a card's own address could lead anywhere. */
function documentAddress(docId: string): string {
  return isValidDocIdentifier(docId) ? buildDocLink({ docId }) : '';
}

export function openDocument(docId: string): void {
  const address = documentAddress(docId);
  if (address) void openOutside(address);
}

export function copyDocumentLink(docId: string): void {
  const address = documentAddress(docId);
  if (address) void copyToClipboard(address);
}
