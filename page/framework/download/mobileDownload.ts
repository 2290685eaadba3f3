// Where the phone apps can be had. The service's updater knows the present address of each.
import { useCallback, useEffect, useState } from 'react';
import { isJsonObject } from '@/imClient/frames';
import { isSafeUrl } from '../format/security';
import { buildUrl } from '../rest/http';

export const ANDROID_UPDATER_PATH = 'common/updater/android/1.0';
export const IOS_UPDATER_PATH = 'common/updater/ios/1.0.0';

const MOBILE_DOWNLOAD_REQUEST_TIMEOUT_MS = 20_000;

type Fetcher = (address: string, init: { signal: AbortSignal }) => Promise<unknown>;

type Progress =
  { status: 'idle' | 'loading' | 'error'; downloadUrl?: undefined } | { status: 'ready'; downloadUrl: string };

export type MobileDownloadUrlState = Progress & { retry(): void };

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
  const [progress, setProgress] = useState<Progress>({ status: path ? 'loading' : 'idle' });
  const [attempt, setAttempt] = useState(0);

  // biome-ignore lint/correctness/useExhaustiveDependencies: every attempt asks again
  useEffect(() => {
    setProgress({ status: path ? 'loading' : 'idle' });
    if (!path) return;
    const request = new AbortController();
    const settle = (outcome: Progress) => request.signal.aborted || setProgress(outcome);
    fetchMobileDownloadUrl(path, fetcher, apiURL, request.signal, base).then(
      (downloadUrl) => settle({ status: 'ready', downloadUrl }),
      () => settle({ status: 'error' }),
    );
    return () => request.abort();
  }, [path, fetcher, apiURL, base, attempt]);

  const retry = useCallback(() => setAttempt((count) => count + 1), []);
  return { ...progress, retry };
}
