import { memo } from 'react';
import { useI18n } from '@/framework/text/I18nProvider';
import { CardHead, MessageCard } from '@/messages/cards/MessageCard';
import { FileTypeIcon } from '@/messages/files/FileTypeIcon';
import { MixedContent } from '@/messages/text/MixedContent';
import { createRichTextContent } from '@/messages/text/richTextContent';
import type { SearchItem } from '../service/searchRecords';
import { ChannelSearchSnippetContent as Snippet } from './ChannelSearchSnippetContent';
import { compactFileSize, fileExtensionOf, fileNameOf, withoutExtension } from './fileFacts';
import { forwardLines } from './forwardLines';
import { HitRow, type ResultRowProps } from './HitRow';
import { MediaThumb } from './MediaThumb';

interface MixedResultProps extends ResultRowProps {
  onPreviewMedia?(item: SearchItem): void;
}

/** A hit of any kind, as a row of a list that mixes them. */
export const MixedResultItem = memo(function MixedResultItem(props: MixedResultProps) {
  const Content = CONTENTS[props.item.kind];
  return (
    <HitRow {...props}>
      <Content {...props} />
    </HitRow>
  );
});

const CONTENTS = {
  text: RichTextResultContent,
  quote: RichTextResultContent,
  merge_forward: ForwardResultContent,
  file: FileResultContent,
  image: MediaResultContent,
  video: MediaResultContent,
};

function RichTextResultContent({ item: { text = '', matchReason, richText }, keyword }: ResultRowProps) {
  if (!richText?.content.length) {
    return (
      <p className="vz-search-hit__text">
        <Snippet text={text} keyword={keyword} />
      </p>
    );
  }
  const content = Object.assign(createRichTextContent(richText.content), { mention: richText.mention });
  return (
    <>
      {keyword.trim() && matchReason !== richText.plain && <MatchReason text={matchReason} keyword={keyword} />}
      <MixedContent content={content} />
    </>
  );
}

function ForwardResultContent({ item: { forward = { title: '' }, matchReason }, keyword, getSender }: ResultRowProps) {
  const { t } = useI18n();
  const { lines, note } = forwardLines(forward, getSender);
  // Marked here, or the keyword would be highlighted in the sentence's own words too.
  const values = { keyword: `<mark>${keyword.trim()}</mark>` };
  const reason = keyword.trim() ? t('base.channelSearch.forward.matchReason', { values }) : matchReason;
  return (
    <>
      <MatchReason text={reason} keyword={keyword} />
      <MessageCard className="vz-search-forward">
        <b>
          <Snippet text={forward.title || t('base.channelSearch.forward.defaultTitle')} keyword={keyword} />
        </b>
        {lines.map((line, place) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: the lines never change their order
          <p key={place} className="vz-search-hit__note">
            <Snippet text={line} keyword={keyword} />
          </p>
        ))}
        {note && <p className="vz-card__note">{note}</p>}
      </MessageCard>
    </>
  );
}

function FileResultContent({ item: { file }, keyword }: ResultRowProps) {
  const { t } = useI18n();
  const name = fileNameOf(file);
  return (
    <>
      <MessageCard aria-label={name}>
        <CardHead
          icon={<FileTypeIcon extension={fileExtensionOf(file)} />}
          title={<Snippet text={file?.nameHighlight ?? withoutExtension(name)} keyword={keyword} />}
          note={compactFileSize(file?.size)}
        />
      </MessageCard>
      {file?.contentSnippet && (
        <p className="vz-search-hit__note">
          <span className="vz-search-hit__label">{t('base.channelSearch.fileContentHit')}</span>{' '}
          <Snippet text={file.contentSnippet} keyword={keyword} />
        </p>
      )}
    </>
  );
}

function MediaResultContent({ item, keyword, onPreviewMedia }: MixedResultProps) {
  return (
    <>
      <MatchReason text={item.matchReason} keyword={keyword} />
      <MediaThumb compact item={item} onPreviewMedia={onPreviewMedia} />
    </>
  );
}

function MatchReason({ text, keyword }: { text: string | undefined; keyword: string }) {
  if (!text) return null;
  return (
    <p className="vz-search-hit__note">
      <Snippet text={text} keyword={keyword} />
    </p>
  );
}
