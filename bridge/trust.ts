/*
 * Reads the shell's flags, has `isTrustedSenderUrl` judge the document's address against them, and
 * on a refusal works out a readable reason. The checks for the reason run from unusable input to
 * path to origin, and the first that fits gives the text.
 */
import { DEV_ORIGIN_FLAG, isTrustedSenderUrl, SHELL_FILE_FLAG } from '@shared/shellTrust';

function parse(address: string | undefined): URL | undefined {
  return address !== undefined && URL.canParse(address) ? new URL(address) : undefined;
}

/** Why the document is not the shell page, or nothing when it is. The arguments come from the shell. */
export function findDistrustReason(address: string, shellArguments: readonly string[]): string | undefined {
  // The first argument with the flag wins and the text behind the flag is the value; without a
  // match it is `undefined`.
  const argument = (flag: string) => shellArguments.find((text) => text.startsWith(flag))?.slice(flag.length);
  const documentUrl = argument(SHELL_FILE_FLAG);
  const devServer = parse(argument(DEV_ORIGIN_FLAG));
  const devOrigin = devServer && /^https?:$/.test(devServer.protocol) ? devServer.origin : undefined;
  if (isTrustedSenderUrl(address, { documentUrl, devOrigin })) return undefined;

  const [current, expected] = [parse(address), parse(documentUrl)];
  if (documentUrl && (!current || !expected)) return 'invalid packaged shell URL';
  if (current && current.origin === expected?.origin) {
    return `packaged shell path mismatch (current=${current.pathname}, expected=${expected.pathname})`;
  }
  const expectedOrigin = devOrigin ?? expected?.origin;
  if (!expectedOrigin) return 'no packaged shell file or development origin was provided';
  return `origin mismatch (current=${current?.origin}, expected=${expectedOrigin})`;
}
