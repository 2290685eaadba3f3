import { ChevronLeft, ChevronRight, ImageOff, X } from 'lucide-react';
import { type CSSProperties, type KeyboardEvent, type SyntheticEvent, useRef, useState } from 'react';
import Carousel, { useLightboxState } from 'yet-another-react-lightbox';
import Zoom from 'yet-another-react-lightbox/plugins/zoom';
import { DialogLayer } from '@/framework/controls/DialogLayer';
import { IconButton } from '@/framework/controls/IconButton';
import { Spinner } from '@/framework/controls/Spinner';
import { useI18n } from '@/framework/text/I18nProvider';
import type { ImageSlide } from './galleryImages';
import { ImagePreviewToolbar } from './ImagePreviewToolbar';
import 'yet-another-react-lightbox/styles.css';
import './Lightbox.css';

export interface LightboxProps {
  slides: ImageSlide[];
  index?: number;
  /** For the download of a slide that has no name of its own. */
  filename?: string;
  showCounter?: boolean;
  close(): void;
  onView?(index: number): void;
}

const UPRIGHT = { src: '', degrees: 0 };
const PLUGINS = [Zoom];
const ZOOM = { minZoom: 0.25, maxZoomPixelRatio: 4, zoomInMultiplier: 1.25, scrollToZoom: true };
/** Our dialog is the modal one, and brings the focus back; the library's element only lays out. */
const PLAIN_CONTAINER = { role: undefined, 'aria-modal': undefined, 'aria-label': undefined };

const keepInside = (event: SyntheticEvent) => event.stopPropagation();

export function Lightbox({ slides, index = 0, filename, showCounter, close, onView }: LightboxProps) {
  const { t } = useI18n();
  const stage = useRef<HTMLDivElement>(null);
  const [turn, setTurn] = useState(UPRIGHT);
  const single = slides.length < 2 ? () => null : undefined;

  function onKeyDown(event: KeyboardEvent) {
    keepInside(event);
    if (event.key === 'Escape') close();
  }

  return (
    <DialogLayer label={t('base.message.imagePreview.title')} onEscape={close}>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: it keeps the viewer's events from the message around it */}
      <div
        ref={stage}
        className="vz-image-preview"
        data-theme="dark"
        onKeyDown={onKeyDown}
        onClick={keepInside}
        onContextMenu={keepInside}
      >
        <Carousel
          open
          close={close}
          slides={slides}
          index={index}
          plugins={PLUGINS}
          zoom={ZOOM}
          portal={{ root: () => stage.current, container: PLAIN_CONTAINER }}
          noScroll={{ disabled: true }}
          animation={{ fade: 0, swipe: 180 }}
          controller={{ closeOnBackdropClick: true, closeOnEscape: false }}
          carousel={{
            finite: true,
            padding: 0,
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
            buttonZoom: (zoom) => (
              <ImagePreviewToolbar
                zoom={zoom}
                filename={filename}
                onReset={() => setTurn(UPRIGHT)}
                onRotate={(src) => setTurn({ src, degrees: (turn.degrees + 90) % 360 })}
              />
            ),
            buttonClose: () => (
              <IconButton key="close" icon={<X />} label={t('base.common.close')} tooltip={false} onClick={close} />
            ),
            buttonPrev: single,
            buttonNext: single,
            iconPrev: () => <ChevronLeft size={20} />,
            iconNext: () => <ChevronRight size={20} />,
            iconLoading: () => <Spinner size="lg" />,
            iconError: () => <ImageOff size={32} />,
          }}
        />
      </div>
    </DialogLayer>
  );
}

/** A picture on its side is as wide as it was high, so the slide's two limits change places. */
function turned(degrees: number): CSSProperties {
  return { rotate: `${degrees}deg`, ...(degrees % 180 !== 0 && { maxWidth: '100cqh', maxHeight: '100cqw' }) };
}

function ImagePreviewCounter() {
  const { t } = useI18n();
  const { currentIndex, slides } = useLightboxState();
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
