// Where the phone apps can be had. The service's updater knows the present address of each.
import { useMemo } from 'react';
import { isJsonObject } from '@/imClient/frames';
import { isSafeUrl } from '../format/security';
import { useOutcome } from '../requests/useOutcome';
import { buildUrl } from '../rest/http';

export const ANDROID_UPDATER_PATH = 'common/updater/android/1.0';
export const IOS_UPDATER_PATH = 'common/updater/ios/1.0.0';

const MOBILE_DOWNLOAD_REQUEST_TIMEOUT_MS = 20_000;

type Fetcher = (address: string, init: { signal: AbortSignal }) => Promise<unknown>;

export type MobileDownloadUrlState = { retry(): void } & (
  | { status: 'idle' | 'loading' | 'error'; downloadUrl?: undefined }
  | { status: 'ready'; downloadUrl: string }
);

/** The address ends up in a link and a QR code. It is typed in by hand, so invisible characters come with it. */
export function resolveSafeDownloadUrl(value: unknown, base?: string): string | undefined {
  const text = typeof value === 'string' ? value.replace(/[\u200B-\u200D\uFEFF]/g, '').trim() : '';
  const address = text && URL.parse(text, base)?.href;
  return address && isSafeUrl(address) ? address : undefined;
}

async function fetchMobileDownloadUrl(
  path: string,
  fetcher: Fetcher,
  apiURL: string,
  signal: AbortSignal,
  base?: string,
): Promise<string> {
  const deadline = new AbortController();
  const timer = setTimeout(() => deadline.abort(), MOBILE_DOWNLOAD_REQUEST_TIMEOUT_MS);
  try {
    const address = buildUrl({ url: path, baseURL: apiURL });
    const reply = await fetcher(address, { signal: AbortSignal.any([signal, deadline.signal]) });
    const downloadUrl = isJsonObject(reply) && resolveSafeDownloadUrl(reply.url, base);
    if (!downloadUrl) throw new Error('Updater returned an invalid download URL');
    return downloadUrl;
  } finally {
    clearTimeout(timer);
  }
}

/** Asks for an app's address for as long as the view is shown. Without `base` a relative address is refused. */
export function useMobileDownloadUrl(
  path: string | undefined,
  fetcher: Fetcher,
  apiURL: string,
  base?: string,
): MobileDownloadUrlState {
  const ask = useMemo(
    () => (path ? (signal: AbortSignal) => fetchMobileDownloadUrl(path, fetcher, apiURL, signal, base) : undefined),
    [path, fetcher, apiURL, base],
  );
  const { value: downloadUrl, failure, loading, reload: retry } = useOutcome(ask);
  if (downloadUrl) return { status: 'ready', downloadUrl, retry };
  return { status: failure ? 'error' : loading ? 'loading' : 'idle', retry };
}
