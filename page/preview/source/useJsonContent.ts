/*
 * Fetches a file's content and has a worker parse it, reporting both steps as one FileContent, so
 * that ContentGate needs to know nothing of the second. The type of the parsed value follows from
 * the format asked for.
 */
import { useMemo } from 'react';
import { useOutcome } from '@/framework/requests/useOutcome';
import { TooLargeError } from '@/framework/rest/readBounded';
import { useI18n } from '@/framework/text/I18nProvider';
import type { PreviewFile } from '@/messages/files/previewFile';
import { type FileContent, useFileContent } from '../useFileContent';
import { askWorker } from '../worker/askWorker';
import type { Jsonl } from './jsonl';

interface Formats {
  json: string;
  jsonl: Jsonl;
}

const startWorker = () => new Worker(new URL('./jsonWorker.ts', import.meta.url), { type: 'module' });

/** A file that counts as loading until it has been read too. */
export function useJsonContent<Format extends keyof Formats>(
  file: PreviewFile,
  format: Format,
): FileContent & { parsed?: Formats[Format] } {
  const { t } = useI18n();
  const content = useFileContent(file);
  const { bytes } = content;
  // No worker is asked before the bytes arrive, and a new render with the same bytes keeps the
  // same request.
  const parsing = useMemo(() => bytes && askWorker<Formats[Format]>(startWorker, { format, bytes }), [format, bytes]);
  const { value: parsed, failure, loading } = useOutcome(parsing);
  // The spread comes first, so that the fields after it replace the download's own.
  return {
    ...content,
    parsed,
    loading: content.loading || loading,
    tooLarge: content.tooLarge || failure instanceof TooLargeError,
    error: failure ? t('base.filePreview.loadFailed') : content.error,
  };
}
