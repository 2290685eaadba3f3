import { Fragment } from 'react';
import { getExtension } from '@/framework/format/files';
import { linkedText, TextBlock } from '@/framework/markdown/linkedText';
import { readMessageMention } from '@/im/message/mentions';
import { DownloadButton, FileCard } from '../files/FileCard';
import { resolveFileUrl } from '../files/fileUrls';
import { MarkdownContent } from '../markdown/MarkdownContent';
import { MarkdownImage } from '../markdown/MarkdownImage';
import {
  buildRichTextPlain,
  locateBlocks,
  makeTextBlock,
  type RichTextBlock,
  RichTextBlockType,
  type RichTextContent,
} from './richTextContent';
import { getTextBlockMentions } from './richTextMentions';
import './text.css';

/** Each is an element of the page, and one message has room for a hundred thousand. The rest is shown as one text. */
const MAX_BLOCKS = 200;
/** Of a longer message, the texts out of view aren't laid out. */
const LONG_MESSAGE = 50_000;

interface MixedContentProps {
  content: RichTextContent;
  onMentionClick?: (uid: string) => void;
  /** Gets the index of the image's block, and answers whether it has shown the image. */
  onImagePreview?: (blockIndex: number) => boolean;
}

/** The blocks of a rich text. Its texts are shown as typed, never as Markdown. */
export function MixedContent({ content, onMentionClick, onImagePreview }: MixedContentProps) {
  const mention = readMessageMention(content);
  const isLong = buildRichTextPlain(content.content).length > LONG_MESSAGE;
  const rest = makeTextBlock(buildRichTextPlain(content.content.slice(MAX_BLOCKS)));
  return (
    <div className="vz-msg-mixed">
      {locateBlocks([...content.content.slice(0, MAX_BLOCKS), rest]).map(({ block, index, offset }) => {
        const { type, text, url, name, width, height } = block;
        if (type === RichTextBlockType.file) return <FileBlock key={index} {...block} />;
        if (type === RichTextBlockType.image) {
          const onPreview = onImagePreview && (() => onImagePreview(index));
          return url && <MarkdownImage key={index} src={url} alt={name} {...{ width, height, onPreview }} />;
        }
        if (!text) return null;
        const mentions = getTextBlockMentions(mention, text, offset);
        const drawn = <MarkdownContent content={text} enableMarkdown={false} {...{ mentions, onMentionClick }} />;
        if (!isLong) return <Fragment key={index}>{drawn}</Fragment>;
        return (
          <TextBlock key={index} lines={text.split('\n').length} length={text.length}>
            {drawn}
          </TextBlock>
        );
      })}
    </div>
  );
}

function FileBlock({ name = '', extension, size, url, caption }: RichTextBlock) {
  const address = resolveFileUrl(url);
  return (
    <figure className="vz-msg-mixed__file">
      <FileCard name={name} extension={getExtension(extension, name)} size={size}>
        {address && <DownloadButton url={address} name={name} />}
      </FileCard>
      {caption && <figcaption>{linkedText(caption)}</figcaption>}
    </figure>
  );
}
