/*
 * Draws the sidebar of a PDF, with small pictures of the pages or the file's outline. The owner
 * keeps the chosen tab, and the view model supplies sizes, current page and outline. A click in
 * either tab goes to the view model's jumpTo, and the current page that results comes back as the
 * marked thumbnail, which the list scrolls to. It has to stand inside react-pdf's Document, from
 * which Outline takes the file.
 */
import { Image, List } from 'lucide-react';
import { memo, useEffect, useMemo, useRef } from 'react';
import { Outline } from 'react-pdf';
import { LongList, type LongListHandle } from '@/framework/controls/LongList';
import { Segments } from '@/framework/controls/Segments';
import { useI18n } from '@/framework/text/I18nProvider';
import { PagePicture } from './PagePicture';
import type { PdfVM } from './PdfVM';
import type { Size } from './pageLayout';
import { useStay } from './useStay';

export type SidebarTab = 'thumbnails' | 'bookmarks';

/**
 * In pixels. A picture fits into width and maxHeight, and frame is what a row needs besides it,
 * such as for the page number.
 */
const THUMBNAIL = { width: 72, maxHeight: 120, frame: 36 };

interface PdfSidebarProps {
  vm: PdfVM;
  tab: SidebarTab;
  onTabChange(tab: SidebarTab): void;
}

/**
 * The tab outlives a change of file, so "bookmarks" may be chosen for a file without an outline. A
 * note stands there then, and the user can still go back to the thumbnails.
 */
export function PdfSidebar({ vm, tab, onTabChange }: PdfSidebarProps) {
  const { t } = useI18n();
  const label = (Icon: typeof List, text: string) => (
    <span className="vz-pdf__tab">
      <Icon size={16} />
      <span className="vz-pdf__tab-name">{text}</span>
    </span>
  );

  return (
    <div className={`vz-pdf__sidebar vz-pdf__sidebar--${tab}`}>
      <Segments
        ariaLabel={t('base.filePreview.pdf.sidebar')}
        value={tab}
        onChange={onTabChange}
        options={[
          {
            value: 'thumbnails',
            label: label(Image, t('base.filePreview.pdf.thumbnails')),
            title: t('base.filePreview.pdf.thumbnails'),
          },
          {
            value: 'bookmarks',
            label: label(List, t('base.filePreview.pdf.directory')),
            title: t(`base.filePreview.pdf.${vm.hasOutline ? 'bookmarkDirectory' : 'noBookmarksShort'}`),
            disabled: !vm.hasOutline,
          },
        ]}
      />
      {tab === 'thumbnails' && <Thumbnails vm={vm} />}
      {tab === 'bookmarks' && vm.hasOutline && <Bookmarks vm={vm} />}
      {tab === 'bookmarks' && !vm.hasOutline && <p className="vz-pdf__note">{t('base.filePreview.pdf.noBookmarks')}</p>}
    </div>
  );
}

/**
 * The view model stays the same object, so memo spares the outline when the sidebar is drawn again
 * for a new page or scale.
 */
const Bookmarks = memo(function Bookmarks({ vm }: { vm: PdfVM }) {
  return <Outline className="vz-pdf__outline" onItemClick={({ pageIndex }) => vm.jumpTo(pageIndex)} />;
});

function Thumbnails({ vm }: { vm: PdfVM }) {
  const { t } = useI18n();
  const list = useRef<LongListHandle>(null);
  const { sizes, currentPage } = vm;
  // Worked out again only when sizes is another array; a size changed in place would not show
  // here.
  const pages = useMemo(() => sizes.map((size, page) => ({ page, ...thumbnailOf(size) })), [sizes]);
  // Runs on mounting too, so coming back to this tab shows the current page at once.
  useEffect(() => list.current?.scrollToIndex(currentPage), [currentPage]);

  // rowHeight has to match what a row really takes up, since the list places rows by it. Pages
  // count from 0 and are shown from 1.
  return (
    <LongList
      ref={list}
      listProps={{ 'aria-label': t('base.filePreview.pdf.thumbnails') }}
      items={pages}
      keyOf={({ page }) => String(page)}
      rowHeight={({ height }) => height + THUMBNAIL.frame}
    >
      {({ page, width, height, scale }) => (
        <button
          type="button"
          className="vz-pdf__thumbnail"
          aria-current={page === currentPage ? 'page' : undefined}
          onClick={() => vm.jumpTo(page)}
        >
          <div className="vz-pdf__miniature" style={{ width, height }} aria-hidden>
            <Miniature vm={vm} page={page} scale={scale} />
          </div>
          {page + 1}
        </button>
      )}
    </LongList>
  );
}

/**
 * Its props stay equal when the current page changes, so memo keeps the pictures from being drawn
 * again with the list.
 */
const Miniature = memo(function Miniature(props: { vm: PdfVM; page: number; scale: number }) {
  // Until useStay agrees there is no picture, but the box around it has its size already, so
  // nothing moves. On a screen with a ratio of 2 the picture gets twice the pixels each way.
  return useStay(false) && <PagePicture {...props} scale={props.scale * devicePixelRatio} canWait />;
});

/**
 * The tighter limit wins. A page of 400 × 588 gets min(0.18, 0.204) = 0.18, so 72 × 105 and a row
 * of 141. One of 300 × 1200 gets 0.1, so 30 × 120.
 */
function thumbnailOf({ width, height }: Size) {
  const scale = Math.min(THUMBNAIL.width / width, THUMBNAIL.maxHeight / height);
  return { width: Math.ceil(width * scale), height: Math.floor(height * scale), scale };
}
