/*
 * Shows a single file under a header with its name and buttons, with no list of others beside it.
 * The file goes both to the buttons, which download or open it, and to the body, which picks the
 * renderer. The error handler given here replaces the body's own, since the body spreads its props
 * last.
 */
import { useI18n } from '@/framework/text/I18nProvider';
import { FileName } from '@/messages/files/FileCard';
import type { PreviewFile } from '@/messages/files/previewFile';
import { FileBody } from './FileBody';
import { FileButtons } from './headerControls';

interface FilePreviewPanelProps {
  file: PreviewFile;
  showOpenExternal?: boolean;
  onClose(): void;
}

/** One file on its own, such as a hit of a search. */
export function FilePreviewPanel({ file, showOpenExternal = true, onClose }: FilePreviewPanelProps) {
  const { t } = useI18n();
  // The missing label is what hides the button: `FileButtons` draws it only when it has a text.
  const openLabel = showOpenExternal ? t('base.filePreview.openInNewWindow') : undefined;
  return (
    <aside className="vz-preview" aria-label={t('base.filePreview.title')} data-desktop-overlay>
      <header className="vz-preview__head" data-desktop-chrome="header">
        <h2 className="vz-preview__title" aria-label={file.name}>
          <FileName name={file.name} />
        </h2>
        <FileButtons file={file} openLabel={openLabel} onClose={onClose} />
      </header>
      <FileBody file={file} onError={(text) => console.error('FilePreviewPanel error:', text)} />
    </aside>
  );
}
