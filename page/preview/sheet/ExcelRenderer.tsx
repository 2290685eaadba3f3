/*
 * Shows a workbook or a CSV file as tables, with tabs when there are several sheets. The file's
 * bytes are loaded first, then parsed in a worker, and the states of both steps are merged into
 * the one that ContentGate receives.
 */
import { useMemo, useState } from 'react';
import { Tabs } from '@/framework/controls/Tabs';
import { getExtension } from '@/framework/format/files';
import { useOutcome } from '@/framework/requests/useOutcome';
import { TooLargeError } from '@/framework/rest/readBounded';
import { useI18n } from '@/framework/text/I18nProvider';
import { t as textOf } from '@/framework/text/i18n';
import type { RendererProps } from '../renderer';
import { ContentGate } from '../states/ContentGate';
import { RendererState } from '../states/RendererState';
import { DataTable, TableFooter } from '../table/DataTable';
import { messageOf, useFileContent } from '../useFileContent';
import { useReport } from '../useReport';
import { askWorker, WorkerUnavailable } from '../worker/askWorker';
import type { Sheet, WorkbookFile } from './parseWorkbook';

/**
 * The URL is written inside the Worker call so that a bundler can find the worker's file.
 */
const startWorker = () => new Worker(new URL('./sheetWorker.ts', import.meta.url), { type: 'module' });

export function ExcelRenderer({ file, onError }: RendererProps) {
  const content = useFileContent(file);
  const { bytes } = content;
  const isCsv = getExtension(file.extension, file.name) === 'csv';
  // Memoised because each evaluation with bytes asks a worker to parse. Until the bytes are there,
  // no parsing is asked for.
  const parsing = useMemo(
    () => bytes && askWorker<Sheet[]>(startWorker, { bytes, isCsv } satisfies WorkbookFile),
    [bytes, isCsv],
  );
  const { value, failure, loading } = useOutcome(parsing);
  const tooLarge = content.tooLarge || failure instanceof TooLargeError;
  // A failed download comes before a failed parsing. A file that is too large gets no error text
  // from the parsing, as the gate is told of it by tooLarge.
  const error = content.error ?? (tooLarge ? undefined : errorOf(value, failure));
  useReport(error, onError);
  return (
    <ContentGate file={file} content={{ ...content, loading: content.loading || loading, tooLarge, error }}>
      <Workbook sheets={value ?? []} />
    </ContentGate>
  );
}

function errorOf(sheets: Sheet[] | undefined, failure: unknown): string | undefined {
  if (failure instanceof WorkerUnavailable) return textOf('base.filePreview.excel.readerUnavailable');
  // parseWorkbook throws some errors without a message, and these get the general text.
  if (failure) return messageOf(failure) || textOf('base.filePreview.excel.parseFailed');
  return sheets?.length === 0 ? textOf('base.filePreview.excel.emptySheet') : undefined;
}

function Workbook({ sheets }: { sheets: Sheet[] }) {
  const { t } = useI18n();
  // A sheet's place as text, because the tabs use strings as values. Names wouldn't do, since long
  // ones are cut and may become equal.
  const [shown, setShown] = useState('0');
  const sheet = sheets[Number(shown)];
  if (!sheet) return <RendererState type="empty" />;

  // An unreadable sheet has no columns either, so isUnreadable decides between error and empty.
  // The tabs stay below in both cases, and the other sheets can still be reached.
  return (
    <div className="vz-renderer">
      {sheet.columns.length > 0 ? (
        <DataTable key={shown} label={sheet.name} table={sheet} />
      ) : sheet.isUnreadable ? (
        <RendererState type="error" message={t('base.filePreview.excel.parseFailed')} />
      ) : (
        <RendererState type="empty" />
      )}
      <TableFooter table={sheet.isUnreadable ? undefined : sheet}>
        {sheets.length > 1 && (
          <Tabs
            ariaLabel={t('base.filePreview.excel.sheets')}
            tabs={sheets.map(({ name }, index) => ({ value: String(index), label: name }))}
            value={shown}
            onSelect={setShown}
          />
        )}
      </TableFooter>
    </div>
  );
}
