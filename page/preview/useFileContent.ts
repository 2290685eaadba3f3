import { useMemo } from 'react';
import { useOutcome } from '@/framework/requests/useOutcome';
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

/** Downloads a file, unless its sender says that it is too large. */
export function useFileContent(
  { url, size: declared = 0 }: Pick<PreviewFile, 'url' | 'size'>,
  enabled = true,
): FileContent {
  const { t } = useI18n();
  const wanted = enabled && url !== '' && !isFileTooLarge(declared);
  const download = useMemo(
    () => (wanted ? (signal: AbortSignal) => readBounded(url, FILE_SIZE_THRESHOLD.CONTENT, { signal }) : undefined),
    [url, wanted],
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
