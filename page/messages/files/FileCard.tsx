/*
 * Lays out the card of a file: icon, name, a note of size and kind, and whatever buttons the
 * caller puts at the end. The card knows nothing of messages or uploads, so the caller decides by
 * onOpen whether the name can be clicked. FileName and DownloadButton also stand alone for other
 * cards.
 */
import { Download } from 'lucide-react';
import type { ReactNode } from 'react';
import { IconButton } from '@/framework/controls/IconButton';
import { downloadFile } from '@/framework/download/download';
import { formatFileSize } from '@/framework/format/fileSizes';
import { useI18n } from '@/framework/text/I18nProvider';
import { CardHead, CardOpener, MessageCard } from '../cards/MessageCard';
import { FileTypeIcon } from './FileTypeIcon';
import './FileCard.css';

interface FileCardProps {
  name: string;
  extension?: string;
  /** Bytes. */
  size?: number;
  /** Stands after the size and the kind. */
  remark?: string;
  /** Its preview is open. */
  active?: boolean;
  /** A click on the card. */
  onOpen?: () => void;
  /** Buttons at the card's end. */
  children?: ReactNode;
}

export function FileCard({ name, extension = '', size, remark, active, onOpen, children }: FileCardProps) {
  const { t } = useI18n();
  // Only the shown text gets the substitute; the icon below is still chosen by the real name,
  // which may be empty.
  const shownName = name || t('base.messageFile.unknownFile');
  const label = <FileName name={shownName} />;
  return (
    <MessageCard aria-label={shownName} active={active}>
      <CardHead
        icon={<FileTypeIcon extension={extension} name={name} />}
        title={
          onOpen ? (
            <CardOpener aria-label={shownName} title={t('base.messageFile.preview')} onClick={onOpen}>
              {label}
            </CardOpener>
          ) : (
            label
          )
        }
        note={[size !== undefined && formatFileSize(size), extension.toUpperCase(), remark].filter(Boolean).join(' · ')}
      >
        {children}
      </CardHead>
    </MessageCard>
  );
}

/** Characters at a name's end that are never cut: versions and extensions stand there. */
const KEPT_END = 8;

export function FileName({ name }: { name: string }) {
  // Spreading splits by code points, so a cut can't tear a surrogate pair apart.
  // 'report-v2.final.pdf' becomes 'report-v2.f' and 'inal.pdf'. A name of eight characters or
  // fewer leaves the start empty and stands whole in the end part.
  const characters = [...name];
  return (
    <span className="vz-file-name" title={name}>
      <span className="vz-file-name__start">{characters.slice(0, -KEPT_END).join('')}</span>
      {characters.slice(-KEPT_END).join('')}
    </span>
  );
}

/** Does nothing without an address. */
export function DownloadButton({ url, name }: { url: string; name: string }) {
  const { t } = useI18n();
  return (
    <IconButton
      icon={<Download />}
      label={t('base.conversation.file.download')}
      disabled={!url}
      onClick={() => downloadFile(url, name || 'file')}
    />
  );
}
