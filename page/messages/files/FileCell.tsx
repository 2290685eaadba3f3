/*
 * Draws a file message in one of three forms: a progress card while it uploads, a card with a
 * retry button after a failure, or the file card with its drive and download buttons. The upload
 * state from useUpload decides first, and the file card appears only when neither upload card
 * applies. The caption stands below in each form.
 */
import { RotateCw, TriangleAlert } from 'lucide-react';
import { beginDeed } from '@/framework/controls/deed';
import { IconButton } from '@/framework/controls/IconButton';
import { ProgressBar } from '@/framework/controls/ProgressBar';
import { useI18n } from '@/framework/text/I18nProvider';
import type { MessageWrap } from '@/im/message/messageWrap';
import { TaskStatus } from '@/imClient/messageTask';
import { Caption, CardHead, CardIcon, MessageCard } from '../cards/MessageCard';
import type { CellProps } from '../contracts';
import { MessageBase } from '../frame/MessageBase';
import { DriveButton } from './DriveButton';
import { DownloadButton, FileCard, FileName } from './FileCard';
import { FileTypeIcon } from './FileTypeIcon';
import type { FileContent } from './fileContent';
import { resolveSafeFileUrl } from './fileUrls';
import { previewFileMessage } from './openFile';
import { isUploading, restartUpload, SMALL_FILE_THRESHOLD, useUpload } from './upload';

export function FileCell({ message, context }: CellProps) {
  const content = message.content as FileContent;
  const upload = useUpload(message, content.size >= SMALL_FILE_THRESHOLD);
  // Falsy when there is no upload or it has neither failed nor is still running. The same value
  // tells MessageBase through ownRetry that an upload card is in place.
  const uploadCard =
    upload && isUploading(upload) ? (
      <UploadingCard content={content} percent={upload.percent} />
    ) : (
      upload?.status === TaskStatus.failed && <FailedCard message={message} name={content.name} />
    );
  // An empty address takes the preview away from the card, disables the download and makes a click
  // on save report a failure.
  const url = resolveSafeFileUrl(content);

  // The card is active only if the message has an ID. Otherwise a missing ID and a context without
  // getActivePreviewMessageId would both be undefined, compare as equal and mark the card as open.
  return (
    <MessageBase message={message} context={context} hiddeBubble ownRetry={Boolean(uploadCard)}>
      {uploadCard || (
        <FileCard
          name={content.name}
          extension={content.extension}
          size={content.size}
          active={Boolean(message.messageID) && context.getActivePreviewMessageId?.() === message.messageID}
          onOpen={url ? () => previewFileMessage(message.message) : undefined}
        >
          <DriveButton message={message} hasAddress={Boolean(url)} />
          <DownloadButton url={url} name={content.name} />
        </FileCard>
      )}
      <Caption>{content.caption}</Caption>
    </MessageBase>
  );
}

/**
 * Until the name is known, the word for uploading takes its place in the title.
 */
function UploadingCard({ content: { name, extension }, percent }: { content: FileContent; percent: number }) {
  const uploading = useI18n().t('base.messageFile.uploading');
  return (
    <MessageCard aria-label={name} aria-busy>
      <CardHead
        icon={<FileTypeIcon extension={extension} name={name} />}
        title={<FileName name={name || uploading} />}
        note={
          <div className="vz-file-progress">
            <ProgressBar label={uploading} percent={percent} />
            {percent}%
          </div>
        }
      />
    </MessageCard>
  );
}

function FailedCard({ message, name }: { message: MessageWrap; name: string }) {
  const { t } = useI18n();
  function retry() {
    const complain = beginDeed('base.messageFile.uploadTaskExpired');
    // restartUpload answers with a falsy value when it can't start again, and then the user gets a
    // warning. On success nothing is done here, as the card follows the upload state that FileCell
    // reads.
    if (!restartUpload(message)) complain(undefined, { tone: 'warning' });
  }
  return (
    <MessageCard aria-label={name}>
      <CardHead
        icon={<CardIcon icon={TriangleAlert} tone="danger" />}
        title={<FileName name={name || t('base.messageFile.uploadFailed')} />}
        note={
          <>
            <span className="vz-file-failure" role="alert">
              {t('base.messageFile.uploadFailed')}
            </span>
            {t('base.messageFile.retryHint')}
          </>
        }
      >
        <IconButton icon={<RotateCw />} label={t('base.messageFile.retry')} onClick={retry} />
      </CardHead>
    </MessageCard>
  );
}
