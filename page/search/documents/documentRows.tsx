/*
 * Renders document and drive hits as entry rows, with highlighted text where the service supplies
 * it. Both rows go through the same helpers for highlights and dates, and lines that turn out
 * empty are dropped by EntryLine.
 */
import { formatFileSize } from '@/framework/format/fileSizes';
import { useI18n } from '@/framework/text/I18nProvider';
import type { LocaleFormatter } from '@/framework/text/localeFormatter';
import { EntryLine, EntryRow, factsLine } from '../classic/EntryRow';
import { docIcon, driveIcon } from '../classic/hitIcons';
import { ChannelSearchSnippetContent } from '../results/ChannelSearchSnippetContent';
import type { HighlightTag } from '../results/highlights';
import type { DocSearchHit, DriveSearchHit } from '../service/searchRecords';

/**
 * Limits how many characters of a single highlight are parsed and rendered.
 */
const HIGHLIGHT_MAX_LEN = 2000;
const BODY_SNIPPET_MAX = 2;

interface RowProps<Hit> {
  hit: Hit;
  onOpen?(hit: Hit): void;
}

export function DocSearchResultItem({ hit, onOpen }: RowProps<DocSearchHit>) {
  const { format } = useI18n();
  // A document without a title shows its id, so the row always has something to read if the id
  // does.
  return (
    <EntryRow picture={docIcon(hit.docType)} name={hit.title || hit.docId} onClick={() => onOpen?.(hit)}>
      <EntryLine>{hit.highlight && <Highlight text={hit.highlight} tag="em" />}</EntryLine>
      <EntryLine quiet>{formatUpdatedAt(hit.updatedAt, format)}</EntryLine>
    </EntryRow>
  );
}

export function DriveSearchResultItem({ hit, onOpen }: RowProps<DriveSearchHit>) {
  const { format } = useI18n();
  const [markedName] = hit.highlights?.name ?? [];
  // Repeated snippets are dropped before the cut, as the text also serves as the React key: a, a,
  // b, c gives a and b. Without body highlights the set is empty and the facts are shown instead.
  const snippets = [...new Set(hit.highlights?.body)].slice(0, BODY_SNIPPET_MAX);
  // The type is tested rather than the value, so a size of 0 is still shown; false is left out by
  // factsLine.
  const size = typeof hit.size === 'number' && formatFileSize(hit.size);
  return (
    <EntryRow
      picture={driveIcon(hit)}
      name={markedName ? <Highlight text={markedName} /> : hit.name}
      onClick={() => onOpen?.(hit)}
    >
      <EntryLine quiet>{[hit.space_name, ...(hit.path ?? [])].filter(Boolean).join(' / ')}</EntryLine>
      {snippets.map((snippet) => (
        <EntryLine key={snippet}>
          <Highlight text={snippet} />
        </EntryLine>
      ))}
      {snippets.length === 0 && (
        <EntryLine quiet>{factsLine(hit.owner_name, formatUpdatedAt(hit.updated_at, format), size)}</EntryLine>
      )}
    </EntryRow>
  );
}

/**
 * Documents mark their matches with "em"; drive hits pass no tag and get the default.
 */
function Highlight({ text, tag }: { text: string; tag?: HighlightTag }) {
  return <ChannelSearchSnippetContent text={text.slice(0, HIGHLIGHT_MAX_LEN)} tag={tag} />;
}

function formatUpdatedAt(value: string | number | null | undefined, format: LocaleFormatter): string {
  // A missing or unreadable date gives an empty text instead of reaching the formatter.
  return value && !Number.isNaN(new Date(value).getTime()) ? format.date(value) : '';
}
