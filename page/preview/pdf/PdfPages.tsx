import { memo, useCallback, useLayoutEffect, useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import { Page } from 'react-pdf';
import StructTree from 'react-pdf/dist/StructTree.js';
import { useOutcome } from '@/framework/requests/useOutcome';
import { TooLargeError } from '@/framework/rest/readBounded';
import { debounce } from '@/framework/timing/debounce';
import type { PreviewFile } from '@/messages/files/previewFile';
import { FileTooLarge } from '../states/FileTooLarge';
import { RendererState } from '../states/RendererState';
import { PagePicture } from './PagePicture';
import type { PdfVM } from './PdfVM';
import { PAGE_GAP, type Size } from './pageLayout';
import { useStay } from './useStay';

/** Every new width draws all pages anew, so a drag of the panel's edge is waited out. */
const RESIZE_PAUSE_MS = 100;
/** Of one picture, each taking four bytes. */
const MAX_PIXELS = 4096 ** 2;
const MAX_SIDE = 16_384;

export function PdfPages({ vm, file }: { vm: PdfVM; file: PreviewFile }) {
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
          <div
            key={page}
            className="vz-pdf__row"
            style={{ top: (vm.tops[page] ?? 0) + PAGE_GAP, insetInline: PAGE_GAP }}
          >
            <Sheet vm={vm} file={file} page={page} size={vm.sizes[page] as Size} scale={vm.scale} />
          </div>
        ))}
      </div>
    </div>
  );
}

interface SheetProps {
  vm: PdfVM;
  file: PreviewFile;
  page: number;
  size: Size;
  scale: number;
}

const Sheet = memo(function Sheet({ vm, file, page, size, scale }: SheetProps) {
  const stays = useStay(page === vm.currentPage);
  const [width, height] = [Math.floor(size.width * scale), Math.floor(size.height * scale)];
  const sharpness = Math.min(
    devicePixelRatio,
    Math.sqrt(MAX_PIXELS / (width * height)),
    MAX_SIDE / width,
    MAX_SIDE / height,
  );
  // The middle of the view. A page that is wider moves for as long as there is more of it to see.
  const left = `min(50% - ${width / 2}px, 100% - ${width + PAGE_GAP}px)`;
  return (
    <div className="vz-pdf__sheet" data-theme="light" style={{ left, width, height }}>
      {stays && (
        <>
          <PagePicture
            vm={vm}
            page={page}
            scale={scale * sharpness}
            onFailure={(failure) =>
              failure instanceof TooLargeError ? <FileTooLarge file={file} size={0} /> : <RendererState type="error" />
            }
          />
          <Layers vm={vm} page={page} scale={scale} />
        </>
      )}
    </div>
  );
});

/**
 * What lies over the picture: text to select, links, and what is read aloud. It comes into the document when it is whole,
 * since the browser looks through the whole document for each text that is added.
 */
function Layers({ vm, page, scale }: { vm: PdfVM; page: number; scale: number }) {
  const place = useRef<HTMLDivElement>(null);
  const [layers] = useState(() => document.createElement('div'));
  const ask = useCallback((signal: AbortSignal) => vm.drawer.ask<boolean>({ ask: 'layers', page }, signal), [vm, page]);
  const { value: isLight = false } = useOutcome(ask);
  const show = () => place.current?.append(layers);

  // biome-ignore lint/correctness/useExhaustiveDependencies: each scale makes them anew
  useLayoutEffect(() => () => layers.remove(), [layers, scale]);

  return (
    <div ref={place}>
      {createPortal(
        <Page
          pageIndex={page}
          scale={scale}
          renderMode="none"
          canvasBackground="transparent"
          renderTextLayer={isLight}
          renderAnnotationLayer={isLight}
          loading={null}
          error={null}
          onLoadSuccess={(loaded) => {
            const viewport = loaded.getViewport({ scale: 1 });
            vm.learnSize(page, { width: viewport.width, height: viewport.height });
          }}
          onRenderTextLayerSuccess={show}
          onRenderTextLayerError={show}
        >
          {isLight && <StructTree />}
        </Page>,
        layers,
      )}
    </div>
  );
}
