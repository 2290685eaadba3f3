/*
 * Reduces the states of an upload and of its message to the single one that is shown with the
 * picture. The order of the checks matters: a running upload comes first, then one that ended
 * without success, then the message. A retry therefore repeats the upload until that has
 * succeeded, and the message afterwards.
 */
import { TaskStatus } from '@/imClient/messageTask';
import { MessageStatus } from '@/imClient/records';
import { isUploading, SMALL_FILE_THRESHOLD, type Upload } from '../files/upload';

export type TransferState =
  { status: 'uploading'; progress: number } | { status: 'sending' } | { status: 'failed'; onRetry(): void };

interface Transfer {
  /** The picked file, in the window that sends it. */
  file?: { size: number };
  hasRemoteUrl: boolean;
  messageStatus: MessageStatus;
  upload?: Upload;
  onUploadRetry(): void;
  onMessageRetry(): void;
}

/** Nothing for a picture that has arrived. */
export function getImageTransferState(transfer: Transfer): TransferState | undefined {
  const { file, upload, messageStatus } = transfer;
  if (upload && isUploading(upload)) {
    // Without a file the size counts as 0, so a running upload then reads as sending.
    const showsProgress = (file?.size ?? 0) >= SMALL_FILE_THRESHOLD && upload.percent > 0;
    return showsProgress ? { status: 'uploading', progress: upload.percent } : { status: 'sending' };
  }
  if (upload && upload.status !== TaskStatus.success) return { status: 'failed', onRetry: transfer.onUploadRetry };
  if (messageStatus === MessageStatus.failed) return { status: 'failed', onRetry: transfer.onMessageRetry };
  return messageStatus === MessageStatus.waiting || (file && !transfer.hasRemoteUrl)
    ? { status: 'sending' }
    : undefined;
}
