import type { PreviewFile } from '@/messages/files/previewFile';

export type ViewMode = 'preview' | 'source';

/**
 * What a renderer is given. It draws its whole area, with its own loading, failed and empty states, and stays when the
 * next file is of its kind.
 */
export interface RendererProps {
  file: PreviewFile;
  /** Hears the text of a failure that the renderer shows itself. */
  onError?(text: string): void;
  /** For Markdown and HTML, from a host that offers the switch. */
  viewMode?: ViewMode;
  onViewModeChange?(mode: ViewMode): void;
  /** For Markdown, from a host that offers the outline. */
  isTocOpen?: boolean;
  onTocAvailableChange?(available: boolean): void;
}
