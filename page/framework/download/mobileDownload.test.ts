/*
 * Covers the cleaning of a typed-in address and the life of the request that fetches it. The hook
 * runs on a fake clock with a fetcher that does not answer, so its status depends on retries and
 * the deadline alone.
 */
import { act, renderHook } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { resolveSafeDownloadUrl, useMobileDownloadUrl } from './mobileDownload';

it.each([
  [' \u200Bhttps://apps.test/a\uFEFF ', undefined, 'https://apps.test/a'],
  ['/a.apk', 'https://page.test', 'https://page.test/a.apk'],
  ['/a.apk', undefined, undefined],
  ['\u200B', 'https://page.test', undefined],
  ['javascript:alert(1)', 'https://page.test', undefined],
])('resolves %j against %s', (value, base, address) => {
  expect(resolveSafeDownloadUrl(value, base)).toBe(address);
});

it('lets a retry replace the running request, and gives up after twenty seconds', async () => {
  vi.useFakeTimers();
  const asked: string[] = [];
  // Settles only by rejecting when its signal aborts, so the error state proves that the deadline
  // reached the fetcher.
  function neverAnswers(address: string, { signal }: { signal: AbortSignal }) {
    asked.push(address);
    return new Promise((_resolve, reject) => signal.addEventListener('abort', reject));
  }
  const { result } = renderHook(() => useMobileDownloadUrl('/updater', neverAnswers, 'https://service.test/v1/'));

  // The clock has not moved yet, so the full 20,000 ms still lie ahead: loading at 19,999, error
  // one later.
  await act(async () => result.current.retry());
  await act(() => vi.advanceTimersByTimeAsync(19_999));
  expect(result.current.status).toBe('loading');
  await act(() => vi.advanceTimersByTimeAsync(1));
  expect(result.current.status).toBe('error');
  // One entry is the first request and one the retry. The slashes of base and path are joined into
  // one.
  expect(asked).toEqual(['https://service.test/v1/updater', 'https://service.test/v1/updater']);
});
