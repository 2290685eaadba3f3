import { memo, useLayoutEffect, useRef } from 'react';
import { Page } from 'react-pdf';
import { useI18n } from '@/framework/text/I18nProvider';
import { debounce } from '@/framework/timing/debounce';
import type { PdfVM } from './PdfVM';
import { PAGE_GAP, type Size } from './pageLayout';
import { useDrawingLimit } from './useDrawingLimit';
import { useStay } from './useStay';

/** Every new width draws all pages anew, so a drag of the panel's edge is waited out. */
const RESIZE_PAUSE_MS = 100;
/** Of one canvas, each taking four bytes. */
const MAX_PIXELS = 4096 ** 2;

export function PdfPages({ vm }: { vm: PdfVM }) {
  const scroller = useRef<HTMLDivElement>(null);
  const placedAt = useRef<number>(undefined);
  const { scrollWish } = vm;

  useLayoutEffect(() => {
    const area = scroller.current;
    if (!area) return;
    const measure = () => vm.measure({ width: area.clientWidth, height: area.clientHeight });
    const measureLater = debounce(measure, RESIZE_PAUSE_MS);
    const observer = new ResizeObserver(measureLater);
    observer.observe(area);
    measure();
    return () => {
      observer.disconnect();
      measureLater.cancel();
    };
  }, [vm]);

  useLayoutEffect(() => {
    if (!scroller.current) return;
    scroller.current.scrollTop = scrollWish.top;
    placedAt.current = scroller.current.scrollTop;
  }, [scrollWish]);

  function follow(top: number) {
    if (top === placedAt.current) return;
    placedAt.current = undefined;
    vm.followScroll(top);
  }

  return (
    <div
      ref={scroller}
      className="vz-pdf__pages"
      // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard turns its pages
      tabIndex={0}
      onScroll={(event) => follow(event.currentTarget.scrollTop)}
    >
      <div className="vz-pdf__strip" style={vm.contentSize}>
        {vm.drawn.map((page) => (
          <Sheet
            key={page}
            vm={vm}
            page={page}
            size={vm.sizes[page] as Size}
            scale={vm.scale}
            top={vm.tops[page] ?? 0}
          />
        ))}
      </div>
    </div>
  );
}

interface SheetProps {
  vm: PdfVM;
  page: number;
  size: Size;
  scale: number;
  top: number;
}

const Sheet = memo(function Sheet({ vm, page, size, scale, top }: SheetProps) {
  const { t } = useI18n();
  const stays = useStay(page === vm.currentPage);
  const watch = useDrawingLimit(vm.failAsTooLarge);
  const noteShown = () => {
    watch(undefined);
    vm.notePageShown();
  };
  const [width, height] = [Math.floor(size.width * scale), Math.floor(size.height * scale)];
  return (
    <div className="vz-pdf__sheet" style={{ top: top + PAGE_GAP, width, height }}>
      {stays && (
        <Page
          pageIndex={page}
          scale={scale}
          devicePixelRatio={Math.min(devicePixelRatio, Math.sqrt(MAX_PIXELS / (width * height)))}
          loading={null}
          error={t('base.filePreview.loadFailed')}
          onRenderSuccess={noteShown}
          onRenderError={noteShown}
          onLoadSuccess={(loaded) => {
            watch(loaded);
            const viewport = loaded.getViewport({ scale: 1 });
            vm.learnSize(page, { width: viewport.width, height: viewport.height });
          }}
        />
      )}
    </div>
  );
});
