/** A file as the preview panel and its renderers know it. */
export interface PreviewFile {
  /** Absolute and safe. It also tells the file from the others of a list. */
  url: string;
  name: string;
  /** Without the dot, in any case, possibly empty. */
  extension: string;
  /** Bytes; 0 or absent when unknown. */
  size?: number;
  /** "image" or "video" for media; the conversation's file list has further ones. */
  category?: string;
  posterUrl?: string;
  width?: number;
  height?: number;
  duration?: number;
  /** The address as the message has it. */
  sourceUrl?: string;
  downloadUrl?: string;
  previewBaseUrl?: string;
  sourceChannelId?: string;
  sourceChannelType?: number;
  messageId?: string;
  messageSeq?: number;
  attachmentIndex?: number;
  fromUID?: string;
  conversationDigest?: string;
  /** Present while an embedding host draws the preview. */
  hostPreview?: { requestId: string; failed?: boolean; onRetry?: () => void };
}

declare module '@/framework/app/bus' {
  interface BusEvents {
    /** Opens the file in the preview panel; without a file, closes the panel. */
    'vz:file-preview': PreviewFile | undefined;
  }
}
