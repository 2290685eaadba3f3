/*
 * Draws a conversation's files as a list that grows page by page, either bare or docked under a
 * header with a count. Both forms subscribe to the same `PagedList`, whose snapshot supplies the
 * entries, the request's status and whether more pages follow. Scrolling and each redraw check how
 * near the end is and ask for the next page. A click hands the entry to the parent through
 * `onSelect`; which entry counts as current comes back in only as `currentUrl`.
 */
import { Folder, X } from 'lucide-react';
import { memo, useEffect, useRef, useSyncExternalStore } from 'react';
import { CutText } from '@/framework/controls/CutText';
import { EmptyState } from '@/framework/controls/EmptyState';
import { IconButton } from '@/framework/controls/IconButton';
import { VZButton } from '@/framework/controls/VZButton';
import { formatFileSize } from '@/framework/format/fileSizes';
import { Picture } from '@/framework/pictures/Picture';
import type { PagedList } from '@/framework/requests/pagedList';
import { useI18n } from '@/framework/text/I18nProvider';
import { personName } from '@/im/channels/channelName';
import { FileTypeIcon } from '@/messages/files/FileTypeIcon';
import { type ConversationFile, formatTime, isImageType } from './conversationFiles';
import './FileList.css';

/** Pixels before the list's end at which the next page is asked for. */
const NEAR_END = 50;

export interface FileListProps {
  files: PagedList<ConversationFile>;
  /**
   * Compared with each entry's `url`, so entries that share an address are all marked as current.
   */
  currentUrl: string;
  onSelect(file: ConversationFile): void;
}

/** The docked list of a conversation's files. */
export function FileListPanel({ onClose, ...list }: FileListProps & { onClose(): void }) {
  const { t } = useI18n();
  // A subscription of its own beside the one in `FileList`, for the count. It counts the entries
  // loaded so far, so it grows as further pages arrive.
  const { items } = useSyncExternalStore(list.files.subscribe, list.files.getSnapshot);
  return (
    <section className="vz-file-panel" aria-label={t('base.filePreview.conversationFiles')}>
      <header className="vz-file-panel__head">
        <h3>{t('base.filePreview.conversationFiles')}</h3>
        <span className="vz-file-panel__count">{items.length}</span>
        <IconButton size="sm" icon={<X />} label={t('base.filePreview.close')} tooltip={false} onClick={onClose} />
      </header>
      <FileList {...list} detailed />
    </section>
  );
}

/** With `detailed` each entry has a line of its sender, size and time. */
export function FileList({ files, currentUrl, detailed = false, onSelect }: FileListProps & { detailed?: boolean }) {
  const { t } = useI18n();
  const scroller = useRef<HTMLDivElement>(null);
  const { items, status, hasMore } = useSyncExternalStore(files.subscribe, files.getSnapshot);

  // Measures the pixels left below the visible part. With a content of 1000, a view of 400 and a
  // scroll position of 560, 40 are left, which is under 50, so the next page is requested; at 550
  // exactly 50 are left and nothing happens. While the empty state is shown there is no scroller,
  // and the check ends there.
  function loadNearEnd() {
    const area = scroller.current;
    // A hidden list measures 0 throughout, and would fetch page after page.
    if (area?.clientHeight && area.scrollHeight - area.scrollTop - area.clientHeight < NEAR_END) void files.loadMore();
  }

  // A list that doesn't fill its place can't be scrolled.
  useEffect(loadNearEnd);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the address decides which entry is the current one
  useEffect(() => {
    // Scrolls only as far as needed, and not at all if the entry is already in view. Since this
    // hangs on the address alone, a page that arrives later doesn't pull the user away from where
    // they have scrolled. An entry that isn't loaded yet is simply not found.
    scroller.current?.querySelector('[aria-current]')?.scrollIntoView({ block: 'nearest' });
  }, [currentUrl]);

  // All three conditions are needed. A first page still loading or failed must reach the status
  // line below, with its retry button, and a page can come out empty after filtering although more
  // follow: then the scroller has to exist for the next one to be requested.
  if (status === 'idle' && items.length === 0 && !hasMore) {
    return <EmptyState icon={<Folder />} title={t('base.filePreview.noFiles')} />;
  }
  return (
    <div ref={scroller} className="vz-file-list" onScroll={loadNearEnd}>
      <ul aria-label={t('base.filePreview.conversationFiles')}>
        {items.map((file) => (
          <Entry key={file.id} file={file} current={file.url === currentUrl} detailed={detailed} onSelect={onSelect} />
        ))}
      </ul>
      <p className="vz-file-list__end" role="status">
        {status === 'loading' && t('base.filePreview.loading')}
        {status === 'idle' && !hasMore && t('base.filePreview.noMore')}
        {status === 'failed' && (
          <>
            {t('base.filePreview.loadFailed')}
            <VZButton size="sm" onClick={files.retry}>
              {t('base.filePreview.retry')}
            </VZButton>
          </>
        )}
      </p>
    </div>
  );
}

interface EntryProps {
  file: ConversationFile;
  current: boolean;
  detailed: boolean;
  onSelect(file: ConversationFile): void;
}

/**
 * Redraws only when a prop changes, so a new current file touches just the entries whose `current`
 * flips. That holds only while the parent passes the same `onSelect` function each time; a new
 * arrow function per render redraws every entry.
 */
const Entry = memo(function Entry({ file, current, detailed, onSelect }: EntryProps) {
  const { format } = useI18n();
  const isPicture = isImageType(file);
  const icon = <FileTypeIcon extension={file.extension} name={file.name} />;
  // False for pictures and for a size of 0, and the filter below then drops it along with an empty
  // name or time. A picture's note thus reads "Ann · 14:05", without a gap between two separators.
  const size = !isPicture && file.size > 0 && formatFileSize(file.size);
  return (
    <li>
      <button
        type="button"
        className="vz-file-entry"
        aria-current={current || undefined}
        onClick={() => onSelect(file)}
      >
        {isPicture ? <Picture className="vz-file-entry__thumbnail" src={file.url} alt="" fallback={icon} lazy /> : icon}
        <span className="vz-file-entry__words">
          <CutText>{file.name}</CutText>
          {detailed && (
            <CutText className="vz-file-entry__note">
              {[personName(file.senderUid, file.senderName), size, formatTime(file.timestamp, format)]
                .filter(Boolean)
                .join(' · ')}
            </CutText>
          )}
        </span>
      </button>
    </li>
  );
});
