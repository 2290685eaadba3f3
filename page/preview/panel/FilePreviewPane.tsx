import { useEffect } from 'react';
import type { FileMessageReference } from '@/conversation/ConversationHandle';
import type { FilePreviewPaneParam } from '@/framework/registry/slots';
import type { PreviewFile } from '@/messages/files/previewFile';
import { HostFilePreviewSlot } from '../host/HostFilePreviewSlot';
import { ConversationFilePane } from './ConversationFilePane';
import { FilePreviewPanel } from './FilePreviewPanel';
import { onFileGone } from './messageEvents';

declare module '@/framework/registry/slots' {
  interface FilePreviewPaneParam {
    file: PreviewFile;
    /** In the search the preview stands alone: no other files, no reply, no opening elsewhere. */
    place: 'column' | 'search';
    /** The group whose files are listed when the file names no conversation. */
    groupNo?: string;
    showBackButton: boolean;
    /** Closing leads back to the thread panel. */
    returnsToThread?: boolean;
    onFileChange?(file: PreviewFile | undefined): void;
    /** Absent while the conversation that the file belongs to isn't shown. */
    onReplyFile?(reply: FileMessageReference): void;
    onClose(): void;
  }
}

export function FilePreviewPane(param: FilePreviewPaneParam) {
  const { file, place, onClose } = param;
  useEffect(() => onFileGone(file, onClose), [file, onClose]);
  if (file.hostPreview) return <HostFilePreviewSlot {...file.hostPreview} onClose={onClose} />;
  if (place === 'search') return <FilePreviewPanel file={file} showOpenExternal={false} onClose={onClose} />;
  return <ConversationFilePane {...param} />;
}
