import { createContext, type ReactNode, useState } from 'react';
import { lateDialog } from '@/framework/late/lateDialog';
import { useLatest } from '@/framework/viewModel/useLatest';
import type { GalleryImage } from './galleryImages';

/** The image viewer. Its code comes with the first picture that is opened. */
export const ImagePreviewLightbox = lateDialog(() => import('./Lightbox').then((code) => code.Lightbox));

interface ImageGallery {
  /** Answers false for a picture that the gallery doesn't offer. */
  openImage(key: string): boolean;
}

/** Absent outside a gallery scope. */
export const ImageGalleryContext = createContext<ImageGallery | undefined>(undefined);

interface ImageGalleryProviderProps {
  /** With another key the viewer closes. */
  scopeKey: string;
  /** A function is asked only at a click and while the viewer is open. */
  images: GalleryImage[] | (() => GalleryImage[]);
  children: ReactNode;
}

interface OpenedGallery {
  scopeKey: string;
  /** As they were at the opening: a picture that arrives later doesn't move the counter. */
  slides: GalleryImage[];
  currentKey: string;
}

/** Holds the viewer for the messages inside it, so that it outlives the row that opened it. */
export function ImageGalleryProvider({ scopeKey, images, children }: ImageGalleryProviderProps) {
  const [opened, setOpened] = useState<OpenedGallery>();
  const offered = () => (typeof images === 'function' ? images() : images);
  const scope = useLatest({ scopeKey, offered });
  const [gallery] = useState<ImageGallery>(() => ({
    openImage(key) {
      const slides = scope().offered();
      if (!slides.some((slide) => slide.key === key)) return false;
      setOpened({ scopeKey: scope().scopeKey, slides, currentKey: key });
      return true;
    },
  }));

  const shown = opened?.scopeKey === scopeKey ? narrowTo(offered(), opened) : undefined;
  if (shown !== opened) setOpened(shown);

  return (
    <ImageGalleryContext value={gallery}>
      {children}
      {shown && (
        <ImagePreviewLightbox
          showCounter
          slides={shown.slides}
          index={shown.slides.findIndex(({ key }) => key === shown.currentKey)}
          onClose={() => setOpened(undefined)}
          onView={(index) => {
            const currentKey = shown.slides[index]?.key;
            if (currentKey && currentKey !== shown.currentKey) setOpened({ ...shown, currentKey });
          }}
        />
      )}
    </ImageGalleryContext>
  );
}

/** Drops the slides that are gone, and the whole gallery with its shown one. Without a change it is the same object. */
function narrowTo(offered: GalleryImage[], opened: OpenedGallery): OpenedGallery | undefined {
  const addresses = new Map(offered.map(({ key, src }) => [key, src]));
  const slides = opened.slides.filter(({ key, src }) => addresses.get(key) === src);
  if (slides.length === opened.slides.length) return opened;
  return slides.some(({ key }) => key === opened.currentKey) ? { ...opened, slides } : undefined;
}
