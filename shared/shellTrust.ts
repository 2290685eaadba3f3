import { isSameDocument } from './shellDocument';

/** The arguments with which the shell tells the bridge script what its own page is. */
export const SHELL_FILE_FLAG = '--zuno-shell-file=';
export const DEV_ORIGIN_FLAG = '--zuno-dev-origin=';

export interface ShellPageAddresses {
  /** The packaged page document. */
  documentUrl?: string;
  /** The development server's origin, in a development run only. */
  devOrigin?: string;
}

/** The one rule for "this is the shell's own page". The bridge applies it inside the document, the shell again outside. */
export function isTrustedSenderUrl(address: string, { documentUrl, devOrigin }: ShellPageAddresses): boolean {
  if (documentUrl && isSameDocument(address, documentUrl)) return true;
  if (!devOrigin || !URL.canParse(address)) return false;
  // A "blob:" address reports the origin of the page that made it.
  const { protocol, origin } = new URL(address);
  return (protocol === 'http:' || protocol === 'https:') && origin === devOrigin;
}
