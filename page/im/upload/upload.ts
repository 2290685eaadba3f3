/** What the direct and the multipart upload have in common. */
import type { ChannelRef } from '@/imClient/channelIds';
import type { SourceScope } from '../sources/sourceScope';

export const MIB = 1024 * 1024;
const MIN_PUT_TIMEOUT_MS = 120_000;
const PUT_TIMEOUT_MS_PER_MIB = 10_000;

export type UploadScope = Pick<SourceScope, 'api' | 'clock' | 'localStorage'>;

export interface Upload {
  file: File;
  channel: ChannelRef;
  /** Without the dot; may be empty. */
  extension: string;
  signal: AbortSignal;
  onProgress(percent: number): void;
}

/**
 * A picked file is read from its disk only when it is sent. Once it was changed, moved or deleted there, the browser
 * refuses that, and a request with it fails as on a lost line.
 */
export function canBeRead(file: File): Promise<boolean> {
  // A piece of nothing could always be read.
  const beginning = file.size > 0 ? file.slice(0, 1) : file;
  return beginning.arrayBuffer().then(
    () => true,
    () => false,
  );
}

export function objectPath({ channel, extension }: Upload, name: string): string {
  return `/${channel.channelType}/${channel.channelID}/${name}${extension ? `.${extension}` : ''}`;
}

export function describeFile(file: File) {
  return {
    type: 'chat',
    filename: file.name || 'file',
    contentType: file.type || 'application/octet-stream',
    fileSize: file.size,
  };
}

export function putTimeout(mebibytes: number): number {
  return Math.max(MIN_PUT_TIMEOUT_MS, mebibytes * PUT_TIMEOUT_MS_PER_MIB);
}
