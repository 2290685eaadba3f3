/*
 * Stands in for a preview when a file's type can't be shown: a card with the file's name, icon and
 * size, a download button and a note that says so. The button shows that it is busy from the click
 * until the download settles.
 */
import { Download, Info } from 'lucide-react';
import { useState } from 'react';
import { VZButton } from '@/framework/controls/VZButton';
import { formatFileSize } from '@/framework/format/fileSizes';
import { useI18n } from '@/framework/text/I18nProvider';
import { CardHead, MessageCard } from '@/messages/cards/MessageCard';
import { FileName } from '@/messages/files/FileCard';
import { FileTypeIcon } from '@/messages/files/FileTypeIcon';
import type { RendererProps } from '../renderer';
import { useFileActions } from '../useFileActions';
import './media.css';

export function FallbackRenderer({ file }: RendererProps) {
  const { t } = useI18n();
  const { download } = useFileActions(file);
  const [downloading, setDownloading] = useState(false);
  // A file without a name is shown by its extension, so "zip" gives "file.zip".
  const name = file.name || `file.${file.extension}`;

  function start() {
    // Reset in finally, so a download that fails frees the button for another try too.
    setDownloading(true);
    void download().finally(() => setDownloading(false));
  }

  return (
    <div className="vz-renderer vz-unsupported-file">
      <MessageCard aria-label={name}>
        <CardHead
          icon={<FileTypeIcon extension={file.extension} name={file.name} />}
          title={<FileName name={name} />}
          note={file.size ? formatFileSize(file.size) : undefined}
        >
          <VZButton icon={<Download />} loading={downloading} onClick={start}>
            {t('base.filePreview.download')}
          </VZButton>
        </CardHead>
      </MessageCard>
      <p className="vz-unsupported-file__note">
        <Info size={16} />
        {t('base.filePreview.unsupportedType')}
      </p>
    </div>
  );
}
