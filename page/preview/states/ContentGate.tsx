import type { ReactNode } from 'react';
import type { PreviewFile } from '@/messages/files/previewFile';
import type { FileContent } from '../useFileContent';
import { FileTooLarge } from './FileTooLarge';
import { RendererState } from './RendererState';

interface ContentGateProps {
  file: PreviewFile;
  content: FileContent;
  children: ReactNode;
}

/** Draws its children once a file has arrived, and until then the reason why it has not. */
export function ContentGate({ file, content, children }: ContentGateProps) {
  if (content.tooLarge) return <FileTooLarge file={file} size={content.size} />;
  if (content.loading) return <RendererState type="loading" />;
  if (content.error) return <RendererState type="error" message={content.error} onRetry={content.reload} />;
  return children;
}
