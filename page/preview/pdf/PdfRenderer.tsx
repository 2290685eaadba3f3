/*
 * Shows a PDF with its toolbar, sidebar and pages. The outer component turns away files that are
 * too large or have no address, and mounts the inner one under a key of attempt and address. There
 * react-pdf's Document loads the file and reports progress, success, failure or a password to the
 * view model, whose pageCount and failure decide what is drawn. A retry raises the attempt, which
 * starts over with a new view model and a new Document.
 */
import { type KeyboardEvent, useEffect, useEffectEvent, useState } from 'react';
import { Document, pdfjs } from 'react-pdf';
import { whenBack } from '@/framework/im/whenBack';
import { useI18n } from '@/framework/text/I18nProvider';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import type { PreviewFile } from '@/messages/files/previewFile';
import type { RendererProps } from '../renderer';
import { FILE_SIZE_THRESHOLD, isFileTooLarge } from '../sizeRules';
import { DownloadFileButton, FileTooLarge } from '../states/FileTooLarge';
import { RendererState } from '../states/RendererState';
import { PdfDrawer } from './drawing/PdfDrawer';
import { PdfPages } from './PdfPages';
import { PdfSidebar, type SidebarTab } from './PdfSidebar';
import { PdfToolbar } from './PdfToolbar';
import { PdfVM } from './PdfVM';
import VIEWER from './viewerWorker?worker&url';
import 'react-pdf/dist/Page/AnnotationLayer.css';
import 'react-pdf/dist/Page/TextLayer.css';
import './pdf.css';

// Set as the module loads, so it holds before the first Document asks for a file. The drawer is
// given the same script.
pdfjs.GlobalWorkerOptions.workerSrc = VIEWER;

/** One object for good: another would load the document again. The build copies the folders (scripts/lib/pdfFiles.js). */
const OPTIONS = {
  cMapUrl: '/pdfjs/cmaps/',
  standardFontDataUrl: '/pdfjs/standard_fonts/',
  wasmUrl: '/pdfjs/wasm/',
  iccUrl: '/pdfjs/iccs/',
  isEvalSupported: false,
};
/** Of a larger file the page loads what it needs alone, since whoever draws it loads the whole. */
const LARGE = 4 * 1024 ** 2;
/**
 * pdf.js keeps fetching ahead while it streams, so both have to be off. A file of 5 MiB gets these
 * options; one of unknown size counts as 0 and gets the plain ones.
 */
const SPARING = { ...OPTIONS, disableStream: true, disableAutoFetch: true };

/**
 * A key that isn't listed gives undefined and keeps its usual effect.
 */
const PAGE_KEYS: Record<string, number> = { PageDown: 1, ArrowDown: 1, PageUp: -1, ArrowUp: -1 };

/**
 * Kept above the key, so the sidebar stays as the user left it through a retry or a change of
 * file.
 */
interface Sidebar {
  open: boolean;
  tab: SidebarTab;
}

export function PdfRenderer({ file }: RendererProps) {
  const { t } = useI18n();
  const [sidebar, setSidebar] = useState<Sidebar>({ open: true, tab: 'thumbnails' });
  const [attempt, setAttempt] = useState(0);

  // Spares the download if the size is known beforehand; checkSize catches the rest on the way.
  if (isFileTooLarge(file.size, FILE_SIZE_THRESHOLD.MEDIA)) return <FileTooLarge file={file} />;
  if (!file.url) return <RendererState type="error" message={t('base.filePreview.pdf.loadUnavailable')} />;
  return (
    <OpenPdf
      key={`${attempt} ${file.url}`}
      file={file}
      sidebar={sidebar}
      onSidebarChange={setSidebar}
      onRetry={() => setAttempt(attempt + 1)}
    />
  );
}

interface OpenPdfProps {
  file: PreviewFile;
  sidebar: Sidebar;
  onSidebarChange(sidebar: Sidebar): void;
  onRetry(): void;
}

function OpenPdf({ file, sidebar, onSidebarChange, onRetry }: OpenPdfProps) {
  const { t } = useI18n();
  const vm = useViewModel(
    () => new PdfVM(new PdfDrawer({ url: file.url, viewer: VIEWER, options: OPTIONS }), file.url),
  );
  // In bytes, and 0 as long as nothing too large has been seen.
  const [oversize, setOversize] = useState(0);
  // A locked file stays locked however good the connection is, so it isn't tried again.
  const mayRecover = vm.failure !== undefined && !vm.failure.isLocked;
  // onRetry is a new function at each render. As a dependency it would make the effect below
  // subscribe each time.
  const retry = useEffectEvent(onRetry);
  useEffect(() => (mayRecover ? whenBack(() => retry()) : undefined), [mayRecover]);

  // Hears keys from the toolbar, the sidebar and the pages alike, but leaves them to an input. On
  // the first page PageUp asks for page -1, which jumpTo ignores.
  function turnPage(event: KeyboardEvent) {
    const step = PAGE_KEYS[event.key];
    if (!step || event.target instanceof HTMLInputElement) return;
    event.preventDefault();
    vm.jumpTo(vm.currentPage + step);
  }

  // A server may not tell the total. Then what has arrived so far counts, and the load ends once
  // that passes the limit.
  function checkSize({ loaded, total }: { loaded: number; total?: number }) {
    const size = total || loaded;
    if (isFileTooLarge(size, FILE_SIZE_THRESHOLD.MEDIA)) setOversize(size);
  }

  // Leaves out the Document, which ends its load. It comes before the failure, so a later one
  // can't replace this message.
  if (oversize) return <FileTooLarge file={file} size={oversize} />;
  // The message may be missing, hence the general hint. A locked file gets no retry, but it can
  // still be downloaded.
  if (vm.failure) {
    const { message, isLocked } = vm.failure;
    return (
      <RendererState
        type="error"
        message={t('base.filePreview.pdf.loadFailed')}
        description={message || t(`base.filePreview.pdf.${isLocked ? 'locked' : 'invalidFileHint'}`)}
        onRetry={isLocked ? undefined : onRetry}
      >
        <DownloadFileButton file={file} />
      </RendererState>
    );
  }

  // The Document has to be mounted to load at all, so the loading state stands beside it until
  // there are pages. The tabIndex lets a click put the focus here, without a further stop for the
  // Tab key.
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it hears the keys of the controls inside it
    <div className="vz-renderer vz-pdf" tabIndex={-1} onKeyDown={turnPage}>
      <PdfToolbar
        vm={vm}
        sidebarOpen={sidebar.open}
        onSidebarToggle={() => onSidebarChange({ ...sidebar, open: !sidebar.open })}
      />
      <Document
        imageResourcesPath="/pdfjs/web/images/"
        className="vz-renderer__row"
        file={file.url}
        options={(file.size ?? 0) > LARGE ? SPARING : OPTIONS}
        // Else a link in the file would replace the chat, and a password be asked for in the browser's own prompt.
        externalLinkTarget="_blank"
        onPassword={vm.failAsLocked}
        loading={null}
        error={null}
        onLoadProgress={checkSize}
        onLoadSuccess={vm.open}
        onLoadError={vm.fail}
        onItemClick={({ pageIndex }) => vm.jumpTo(pageIndex)}
      >
        {vm.pageCount > 0 && (
          <>
            {sidebar.open && (
              <PdfSidebar vm={vm} tab={sidebar.tab} onTabChange={(tab) => onSidebarChange({ ...sidebar, tab })} />
            )}
            <PdfPages vm={vm} file={file} />
          </>
        )}
      </Document>
      {vm.pageCount === 0 && <RendererState type="loading" />}
    </div>
  );
}
