import { useMemo } from 'react';
import { getExtension } from '@/framework/format/files';
import { useOutcome } from '@/framework/requests/useOutcome';
import { isPageType } from '@/framework/rest/http';
import { type Bytes, readBounded, TooLargeError } from '@/framework/rest/readBounded';
import { useI18n } from '@/framework/text/I18nProvider';
import type { PreviewFile } from '@/messages/files/previewFile';
import { decodeText } from './decodeText';
import { FILE_SIZE_THRESHOLD, isFileTooLarge } from './sizeRules';

export interface FileContent {
  bytes?: Bytes;
  /** The larger of the declared size and the real one. */
  size: number;
  tooLarge: boolean;
  loading: boolean;
  error?: string;
  reload(): void;
}

type Source = Pick<PreviewFile, 'url' | 'size'> & Partial<Pick<PreviewFile, 'name' | 'extension'>>;

/** Whether a page comes in place of another file, as a sign-in portal sends it. Some stores take the file itself for one. */
export function isOtherPage(response: Response, { name, extension }: Partial<PreviewFile>): boolean {
  return isPageType(response) && !['html', 'htm'].includes(getExtension(extension, name));
}

async function readFile({ url, size, name, extension }: Source, signal: AbortSignal): Promise<Bytes> {
  let mayBePortal = false;
  const bytes = await readBounded(url, FILE_SIZE_THRESHOLD.CONTENT, { signal }, async (address, init) => {
    const response = await fetch(address, init);
    mayBePortal = isOtherPage(response, { name, extension });
    return response;
  });
  if (mayBePortal && bytes.length !== size) throw new TypeError('A page came in place of the file');
  return bytes;
}

/** Downloads a file, unless its sender says that it is too large. */
export function useFileContent({ url, size: declared = 0, name, extension }: Source, enabled = true): FileContent {
  const { t } = useI18n();
  const wanted = enabled && url !== '' && !isFileTooLarge(declared);
  const download = useMemo(
    () => (wanted ? (signal: AbortSignal) => readFile({ url, size: declared, name, extension }, signal) : undefined),
    [url, wanted, declared, name, extension],
  );
  const { value: bytes, failure, loading, reload } = useOutcome(download);
  const size = Math.max(declared, failure instanceof TooLargeError ? failure.size : (bytes?.length ?? 0));
  const tooLarge = isFileTooLarge(size);
  const error = failure && !tooLarge ? messageOf(failure) || t('base.filePreview.loadFailed') : undefined;
  return { bytes, size, tooLarge, loading, error, reload };
}

/** Empty while there are no bytes. */
export function useText(bytes: Bytes | undefined): string {
  return useMemo(() => decodeText(bytes), [bytes]);
}

/** A `TypeError` is how the browser tells of a lost connection, in English words that aren't meant for the user. */
export function messageOf(failure: unknown): string {
  return failure instanceof Error && !(failure instanceof TypeError) ? failure.message : '';
}
