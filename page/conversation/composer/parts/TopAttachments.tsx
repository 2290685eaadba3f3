/*
 * Lists the files above the editor with their size, the state of their compression and a button to
 * remove them. It keeps no state: the items come from the parent, and a click hands the item's id
 * back to it.
 */
import { X } from 'lucide-react';
import { IconButton } from '@/framework/controls/IconButton';
import { formatFileSize } from '@/framework/format/fileSizes';
import { useI18n } from '@/framework/text/I18nProvider';
import type { ComposerTopAttachment } from '../../contracts';
import { AttachmentFace } from './AttachmentFace';
import { isThere } from './standIn';

interface TopAttachmentsProps {
  items: readonly ComposerTopAttachment[];
  onRemove(id: string): void;
}

export function TopAttachments({ items, onRemove }: TopAttachmentsProps) {
  const { t } = useI18n();
  // An empty list would still leave a labelled `ul` in the page.
  if (items.length === 0) return null;

  // A running compression wins over a finished one. `percent` is compared with undefined because 0
  // is a valid start and must show; a `before` of 0 or undefined gives no note.
  function compressionNote({ compressPercent: percent, compressedFromSize: before }: ComposerTopAttachment) {
    if (percent !== undefined) return t('base.messageInput.video.compressing', { values: { percent } });
    return before ? t('base.messageInput.video.compressed', { values: { from: formatFileSize(before) } }) : undefined;
  }

  return (
    <ul className="vz-attachments" aria-label={t('base.messageInput.attachments')}>
      {items.map((item) => (
        <li key={item.id} className="vz-attachment">
          <AttachmentFace file={item.file} previewUrl={item.previewUrl} />
          <small className="vz-attachment__note">
            {isThere(item.file) ? formatFileSize(item.file.size) : t('base.common.loading')}
          </small>
          <small className="vz-attachment__note">{compressionNote(item)}</small>
          <IconButton
            size="sm"
            keepFocus
            icon={<X />}
            label={t('base.messageInput.attachment.remove')}
            onClick={() => onRemove(item.id)}
          />
        </li>
      ))}
    </ul>
  );
}
