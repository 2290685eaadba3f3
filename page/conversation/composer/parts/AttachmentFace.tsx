/*
 * Draws the face of an attached file for the strip above the editor and for a compose on its way.
 * A preview is shown while its address loads, and a file icon takes over when there is none or it
 * fails.
 */
import { Play } from 'lucide-react';
import { useState } from 'react';
import { CutText } from '@/framework/controls/CutText';
import { Picture } from '@/framework/pictures/Picture';
import { useI18n } from '@/framework/text/I18nProvider';
import { FileTypeIcon } from '@/messages/files/FileTypeIcon';
import type { Attachment } from '../../contracts';
import { isVideoFile } from './fileKinds';
import './attachments.css';

/** A file's thumbnail, or the icon of its kind, and its name. */
export function AttachmentFace({ file, previewUrl }: Omit<Attachment, 'id'>) {
  const { t } = useI18n();
  // Keeps the address that failed instead of a flag. When `previewUrl` changes, the comparison
  // below no longer matches and the new picture gets its try without a reset.
  const [broken, setBroken] = useState<string>();
  return (
    <>
      <span className="vz-attachment__face">
        {previewUrl && previewUrl !== broken ? (
          <>
            <Picture src={previewUrl} alt="" draggable={false} onError={() => setBroken(previewUrl)} />
            {isVideoFile(file) && <Play className="vz-attachment__play" aria-hidden />}
          </>
        ) : (
          <FileTypeIcon name={file.name} />
        )}
      </span>
      <CutText className="vz-attachment__name">{file.name || t('base.messageInput.attachment.unnamedFile')}</CutText>
    </>
  );
}
