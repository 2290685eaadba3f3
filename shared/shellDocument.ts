/** The origin under which the desktop platform serves the packaged page. Nothing outside the shell can read it. */
export const SHELL_ORIGIN = 'https://app.local';

export const SHELL_DOCUMENT_URL = `${SHELL_ORIGIN}/index.html`;

/** Two addresses name one document when scheme, host and path agree, whatever their query or fragment. */
export function isSameDocument(address: string, documentAddress: string): boolean {
  if (!URL.canParse(address) || !URL.canParse(documentAddress)) return false;
  const [a, b] = [new URL(address), new URL(documentAddress)];
  return a.protocol === b.protocol && a.host === b.host && a.pathname === b.pathname;
}
