/*
 * The tools of the image viewer: zoom, actual size, rotation, copy and download. The slide comes
 * from the lightbox's own state, so the component must be rendered inside the lightbox. Zoom is
 * changed through the library's handle, while rotation belongs to the parent and is reached by
 * `onReset` and `onRotate`.
 */
import { Copy, Download, RotateCw, ZoomIn, ZoomOut } from 'lucide-react';
import { useState } from 'react';
import { useLightboxState, type ZoomRef } from 'yet-another-react-lightbox';
import { beginDeed } from '@/framework/controls/deed';
import { IconButton } from '@/framework/controls/IconButton';
import { toast } from '@/framework/controls/toast';
import { downloadFile } from '@/framework/download/download';
import { useI18n } from '@/framework/text/I18nProvider';
import { copyImageToClipboard } from '../clipboard/copyImage';
import type { DrawnSlide } from './galleryImages';

interface ImagePreviewToolbarProps {
  zoom: ZoomRef;
  /**
   * Used for a download when the slide has no name; without either, the file is called image.png.
   */
  filename?: string;
  onReset(): void;
  onRotate(src: string): void;
}

/** A button that cannot act keeps the focus, or the arrow keys would stop working: hence `aria-disabled`. */
export function ImagePreviewToolbar({ zoom, filename, onReset, onRotate }: ImagePreviewToolbarProps) {
  const { t } = useI18n();
  const slide: Partial<DrawnSlide> = useLightboxState().currentSlide ?? {};
  // `src` is what the element draws and may have been replaced after examination, so it identifies
  // the picture to rotate. `address` is where the picture came from, and serves copy and download.
  // Both fall back to an empty string while there is no slide.
  const { src = '', address = '' } = slide;
  const [copying, setCopying] = useState(false);

  async function copy() {
    // `aria-disabled` doesn't stop clicks, so the handler has to refuse a second copy or a missing
    // address itself.
    if (copying || !address) return;
    setCopying(true);
    const complain = beginDeed('base.module.contextMenus.copyFailed');
    try {
      await copyImageToClipboard(address);
      toast.success(t('base.module.contextMenus.copyImageSuccess'));
    } catch (failure) {
      complain(failure instanceof Error && failure.message, { tone: 'warning' });
    }
    // Reached after success and failure alike, since the catch above doesn't rethrow.
    setCopying(false);
  }

  const divider = <span className="vz-image-preview__divider" />;
  return (
    <div className="vz-image-preview__tools">
      <IconButton
        icon={<ZoomOut data-each-click />}
        label={t('base.filePreview.pdf.zoomOut')}
        aria-disabled={zoom.disabled || zoom.zoom <= zoom.minZoom}
        onClick={zoom.zoomOut}
      />
      <IconButton
        icon="1:1"
        label={t('base.filePreview.pdf.actualSize')}
        onClick={() => {
          // Actual size undoes the rotation as well as the zoom.
          zoom.changeZoom(1);
          onReset();
        }}
      />
      <IconButton
        icon={<ZoomIn data-each-click />}
        label={t('base.filePreview.pdf.zoomIn')}
        aria-disabled={zoom.disabled || zoom.zoom >= zoom.maxZoom}
        onClick={zoom.zoomIn}
      />
      {divider}
      <IconButton
        icon={<RotateCw data-each-click />}
        label={t('base.message.imagePreview.rotate')}
        onClick={() => {
          // A turned picture gets other size limits, so it starts again from the unzoomed state.
          zoom.changeZoom(1);
          onRotate(src);
        }}
      />
      {divider}
      <IconButton
        icon={<Copy />}
        label={t('base.module.contextMenus.copyImage')}
        aria-disabled={copying || !address}
        onClick={copy}
      />
      {divider}
      <IconButton
        icon={<Download />}
        label={t('base.filePreview.download')}
        aria-disabled={!address}
        onClick={() => downloadFile(address, slide.filename || filename || 'image.png')}
      />
    </div>
  );
}
