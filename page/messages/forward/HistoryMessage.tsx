/*
 * Chooses the view for one message of a merged forward by the class of its content. Pictures open
 * in the gallery that the list provides, files in the chat's preview, and a nested history through
 * `onDescend`, which leaves it to the dialog to change levels. A content that has no view here is
 * shown as its digest. The order of the checks matters at the start: content that burns is caught
 * before any view could show it.
 */
import { Download } from 'lucide-react';
import { use, useMemo, useRef } from 'react';
import { ContextMenus, type ContextMenusHandle } from '@/framework/controls/contextMenu/ContextMenus';
import { openMenuByKey } from '@/framework/controls/contextMenu/menuKeys';
import { saveFileAs } from '@/framework/download/download';
import { useI18n } from '@/framework/text/I18nProvider';
import { isFlameContent } from '@/im/message/flame';
import { MessageWrap } from '@/im/message/messageWrap';
import { PlainTextContent } from '@/imClient/contents';
import type { Message } from '@/imClient/records';
import { Caption } from '../cards/MessageCard';
import { contentDigest } from '../digest/messageDigest';
import { FileCard } from '../files/FileCard';
import { FileContent } from '../files/fileContent';
import { resolveSafeFileUrl } from '../files/fileUrls';
import { previewFileMessage } from '../files/openFile';
import { MessageRemark } from '../frame/MessageBase';
import { ImageGalleryContext } from '../images/gallery';
import { imageGalleryKey } from '../images/galleryImages';
import { ImageContent } from '../images/imageContent';
import { shownImagesOf } from '../images/imageView';
import { MessageImages } from '../images/MessageImages';
import { MessageText } from '../text/MessageText';
import { MixedContent } from '../text/MixedContent';
import { RichTextContent } from '../text/richTextContent';
import { MergeforwardCard } from './MergeforwardCard';
import { MergeforwardContent } from './mergeforwardContent';

const LARGEST_IMAGE = { width: 250, height: 250 };

export interface HistoryActions {
  onDescend(nested: MergeforwardContent): void;
  onMentionClick(uid: string): void;
}

interface HistoryMessageProps extends HistoryActions {
  message: Message;
  /**
   * The place in the history. It goes into the gallery key, since the ids in a history are only
   * the forwarder's word.
   */
  position: number;
}

export function HistoryMessage({ message, position, onDescend, onMentionClick }: HistoryMessageProps) {
  const gallery = use(ImageGalleryContext);
  // `MessageText` takes a wrapped message. The memo keeps the same wrapper until the message
  // itself changes.
  const wrapped = useMemo(() => new MessageWrap(message), [message]);
  const { content } = message;
  // Answers false when there is no gallery around the message, so the caller can tell that nothing
  // was opened.
  const openImage = (index: number) => gallery?.openImage(imageGalleryKey(message, index, position)) ?? false;

  // This must stay first. A text that burns is also a `PlainTextContent`, and the next check would
  // show it in full.
  if (isFlameContent(content)) return <MessageRemark>{contentDigest(content)}</MessageRemark>;
  if (content instanceof PlainTextContent) return <MessageText message={wrapped} onMentionClick={onMentionClick} />;
  if (content instanceof RichTextContent) {
    return <MixedContent content={content} onMentionClick={onMentionClick} onImagePreview={openImage} />;
  }
  if (content instanceof ImageContent) {
    return (
      <>
        <MessageImages images={shownImagesOf(content)} limit={LARGEST_IMAGE} onOpen={openImage} />
        <Caption>{content.caption}</Caption>
      </>
    );
  }
  if (content instanceof FileContent) {
    return (
      <>
        <HistoryFile message={message} file={content} />
        <Caption>{content.caption}</Caption>
      </>
    );
  }
  if (content instanceof MergeforwardContent) {
    // `nested` tells the card that it stands in another history. The click hands over the content,
    // not the message, because a level of the dialog is just a content.
    return <MergeforwardCard nested content={content} onClick={() => onDescend(content)} />;
  }
  return <p>{contentDigest(content)}</p>;
}

/**
 * The card opens the preview on a click and offers saving in a context menu, which can be reached
 * with the mouse or by key. Both need the address that is resolved here.
 */
function HistoryFile({ message, file }: { message: Message; file: FileContent }) {
  const { t } = useI18n();
  const menu = useRef<ContextMenusHandle>(null);
  const { name, extension, size } = file;
  const url = resolveSafeFileUrl(file);
  // An address that is missing or turned down resolves to the empty text. The card then only
  // describes the file, with neither opener nor menu.
  if (!url) return <FileCard name={name} extension={extension} size={size} />;

  const saveAs = {
    actionKey: 'saveAs',
    title: t('base.messageFile.saveAs'),
    icon: <Download />,
    testid: 'mergeforward-file-save-as',
    // A file without a name is saved as "file".
    onClick: () => saveFileAs(url, name || 'file'),
  };

  return (
    <>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the focus is on the card's button inside */}
      <div className="vz-history__file" onContextMenu={(event) => menu.current?.show(event)} onKeyDown={openMenuByKey}>
        <FileCard name={name} extension={extension} size={size} onOpen={() => previewFileMessage(message)} />
      </div>
      <ContextMenus ref={menu} menus={[saveAs]} />
    </>
  );
}
