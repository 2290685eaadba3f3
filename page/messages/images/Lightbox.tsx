/*
 * Shows pictures full size in a modal dialog, with paging, zoom and rotation. The slides asked for
 * are first joined with what is known of their pictures, and that result decides whether the
 * library draws a slide or `drawUnseen` does. The library owns the current position and the zoom;
 * the component owns the rotation and resets it whenever another slide comes into view. Events are
 * stopped at the stage, because React would otherwise pass them to the message that rendered the
 * viewer, even through a portal.
 */
import { ChevronLeft, ChevronRight, ImageOff, X } from 'lucide-react';
import {
  type CSSProperties,
  type KeyboardEvent,
  type ReactNode,
  type SyntheticEvent,
  useMemo,
  useRef,
  useState,
} from 'react';
import Carousel, { type ControllerRef, useLightboxState, type ZoomRef } from 'yet-another-react-lightbox';
import Zoom from 'yet-another-react-lightbox/plugins/zoom';
import { DialogLayer } from '@/framework/controls/DialogLayer';
import { IconButton } from '@/framework/controls/IconButton';
import { Spinner } from '@/framework/controls/Spinner';
import type { Examined } from '@/framework/pictures/lookAtPicture';
import { Picture } from '@/framework/pictures/Picture';
import { usePictures } from '@/framework/pictures/usePicture';
import { useI18n } from '@/framework/text/I18nProvider';
import type { DrawnSlide, ImageSlide } from './galleryImages';
import { ImagePreviewToolbar } from './ImagePreviewToolbar';
import 'yet-another-react-lightbox/styles.css';
import './Lightbox.css';

interface LightboxProps {
  slides: ImageSlide[];
  index?: number;
  /** For the download of a slide that has no name of its own. */
  filename?: string;
  showCounter?: boolean;
  onClose(): void;
  /**
   * Called with the new position when the view changes. A caller can feed it back as `index`,
   * which also moves the range of pictures that are examined.
   */
  onView?(index: number): void;
}

/** The viewer draws as many to either side. */
const IN_REACH = 2;

const UPRIGHT = { src: '', degrees: 0 };
const PLUGINS = [Zoom];
/**
 * The least zoom is below 1, so a picture can be made smaller than its fitted size: 0.25 is a
 * quarter of it.
 */
const ZOOM = { minZoom: 0.25, maxZoomPixelRatio: 4, zoomInMultiplier: 1.25, scrollToZoom: true };
/** Our dialog is the modal one, and brings the focus back; the library's element only lays out. */
const PLAIN_CONTAINER = { role: undefined, 'aria-modal': undefined, 'aria-label': undefined };

/**
 * Stops propagation only; the browser's default action, such as its context menu, still happens.
 */
const keepInside = (event: SyntheticEvent) => event.stopPropagation();

export function Lightbox({ slides: asked, index = 0, filename, showCounter, onClose, onView }: LightboxProps) {
  const { t } = useI18n();
  const slides = useExamined(asked, index);
  const stage = useRef<HTMLDivElement>(null);
  const pager = useRef<ControllerRef>(null);
  const zoom = useRef<ZoomRef>(null);
  // One rotation for the whole viewer, tied to the `src` it was made for. Each click adds 90
  // degrees and wraps, so 270 is followed by 0.
  const [turn, setTurn] = useState(UPRIGHT);
  // With fewer than two slides there is nowhere to go: rendering null removes the arrows, while
  // undefined leaves the library's own.
  const single = slides.length < 2 ? () => null : undefined;

  function onKeyDown(event: KeyboardEvent) {
    keepInside(event);
    // The library's Escape handling is switched off below and the event goes no further than here,
    // so this closes the viewer.
    if (event.key === 'Escape') onClose();
  }

  /** By the arrows, the library only moves an enlarged picture, though all of it may be in view. */
  function turnPage(event: KeyboardEvent) {
    const step = event.key === 'ArrowLeft' ? 'prev' : event.key === 'ArrowRight' && 'next';
    // Measured on screen, so the zoom is included.
    const width = stage.current?.querySelector('.yarl__slide_current img')?.getBoundingClientRect().width;
    // The library keeps the key when the picture is wider than the window and has to be moved, or
    // when it isn't enlarged and paging works anyway. A picture 800 pixels wide at zoom 1.25
    // measures 1000: in a window of 1200 the key turns the page, in one of 900 it moves the
    // picture.
    if (!step || !width || width > window.innerWidth || (zoom.current?.zoom ?? 1) <= 1) return;
    // This runs in the capture phase, so stopping the event here keeps the library from acting on
    // the same key.
    event.stopPropagation();
    pager.current?.[step]();
  }

  return (
    <DialogLayer label={t('base.message.imagePreview.title')} onEscape={onClose}>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: it keeps the viewer's events from the message around it */}
      <div
        ref={stage}
        className="vz-image-preview"
        data-theme="dark"
        onKeyDownCapture={turnPage}
        onKeyDown={onKeyDown}
        onClick={keepInside}
        onContextMenu={keepInside}
      >
        <Carousel
          open
          close={onClose}
          slides={slides}
          index={index}
          plugins={PLUGINS}
          zoom={{ ...ZOOM, ref: zoom }}
          portal={{ root: () => stage.current, container: PLAIN_CONTAINER }}
          noScroll={{ disabled: true }}
          animation={{ fade: 0, swipe: 180 }}
          controller={{ ref: pager, closeOnBackdropClick: true, closeOnEscape: false }}
          carousel={{
            finite: true,
            padding: 0,
            // Neighbouring slides are drawn too, so the style goes only to the picture that was
            // turned.
            imageProps: ({ src }) => ({ style: src === turn.src ? turned(turn.degrees) : undefined }),
          }}
          labels={{
            Previous: t('base.message.imagePreview.previous'),
            Next: t('base.message.imagePreview.next'),
            'Photo gallery': t('base.message.imagePreview.title'),
            '{index} of {total}': '{index} / {total}',
          }}
          on={{
            view: (shown) => {
              setTurn(UPRIGHT);
              onView?.(shown.index);
            },
          }}
          toolbar={{ buttons: [showCounter && <ImagePreviewCounter key="counter" />, 'zoom', 'close'] }}
          render={{
            // Undefined hands the slide back to the library, which then draws its usual image.
            slide: ({ slide }) => drawUnseen(slide),
            buttonZoom: (zoom) => (
              <ImagePreviewToolbar
                zoom={zoom}
                filename={filename}
                onReset={() => setTurn(UPRIGHT)}
                onRotate={(src) => setTurn({ src, degrees: (turn.degrees + 90) % 360 })}
              />
            ),
            buttonClose: () => (
              <IconButton key="close" icon={<X />} label={t('base.common.close')} tooltip={false} onClick={onClose} />
            ),
            buttonPrev: single,
            buttonNext: single,
            iconPrev: () => <ChevronLeft size={20} data-each-click />,
            iconNext: () => <ChevronRight size={20} data-each-click />,
            iconLoading: () => <Spinner size="lg" />,
            iconError: () => <ImageOff size={32} />,
          }}
        />
      </div>
    </DialogLayer>
  );
}

/** The slides with what is known of the pictures in reach. They stay the same list until more is known. */
function useExamined(slides: readonly ImageSlide[], index: number): DrawnSlide[] {
  // `first` turns a place among all slides into one among the examined. At index 5 the slice holds
  // slides 3 to 7, and slide 4 finds its picture at 4 - 3 = 1. Near the start it is held at 0,
  // since a negative number would make `slice` count from the end.
  const first = Math.max(0, index - IN_REACH);
  // As a string the results are compared by value, so a new array with the same content doesn't
  // rebuild the slides. What isn't known yet becomes null in JSON.
  const seen = JSON.stringify(usePictures(slides.slice(first, index + IN_REACH + 1).map(({ src }) => src)));
  return useMemo(() => {
    const pictures: (Examined | null)[] = JSON.parse(seen);
    return slides.map((slide, place) => {
      const picture = pictures[place - first] ?? undefined;
      // `address` keeps the original source, because `src` may be overwritten by the one found in
      // examination. Slides out of reach have no picture and keep their own `src`.
      return { ...slide, address: slide.src, picture, ...(picture && 'src' in picture && { src: picture.src }) };
    });
  }, [slides, first, seen]);
}

/** In place of a picture that an element can't draw, or not yet. */
function drawUnseen({ picture, src = '', alt = '' }: Partial<DrawnSlide>): ReactNode {
  if (!picture) return <Spinner size="lg" />;
  // A picture with a `src` can go into a plain image element, so the library draws it, and its
  // zoom applies.
  if ('src' in picture) return undefined;
  const className = picture.kind === 'vector' ? 'vz-image-preview__drawing' : undefined;
  return <Picture src={src} alt={alt} className={className} vectors="all" fallback={<ImageOff size={32} />} />;
}

/** A picture on its side is as wide as it was high, so the slide's two limits change places. */
function turned(degrees: number): CSSProperties {
  // At 90 and 270 degrees the limits are exchanged; at 0 and 180 the usual ones hold.
  return { rotate: `${degrees}deg`, ...(degrees % 180 !== 0 && { maxWidth: '100cqh', maxHeight: '100cqw' }) };
}

function ImagePreviewCounter() {
  const { t } = useI18n();
  const { currentIndex, slides } = useLightboxState();
  // The library counts from 0, so the first of five slides reads 1 / 5.
  const values = { current: currentIndex + 1, total: slides.length };
  return (
    <span
      className="vz-image-preview__counter"
      role="status"
      aria-label={t('base.message.imagePreview.position', { values })}
    >
      {values.current} / {values.total}
    </span>
  );
}
