import { type MouseEvent, useState } from 'react';
import { ZERuv } from '@/framework/app/ZERuv';
import { isSafeUrl } from '@/framework/format/security';
import { Picture, type Refusal } from '@/framework/pictures/Picture';
import { useI18n } from '@/framework/text/I18nProvider';
import { ImagePreviewLightbox } from '../images/gallery';
import { PictureFileLink } from '../images/PictureFile';

interface MarkdownImageProps {
  src?: string;
  alt?: string;
  title?: string;
  /** Where they are known, the picture's place is kept while it loads. */
  width?: number;
  height?: number;
  /** Answers whether it has shown the picture; if not, a viewer for this one alone opens. */
  onPreview?: () => boolean;
}

/** A picture inside a text. */
export function MarkdownImage({ src = '', alt = '', title, width, height, onPreview }: MarkdownImageProps) {
  const { t } = useI18n();
  const [viewing, setViewing] = useState(false);
  const [refusal, setRefusal] = useState<{ address: string; reason: Refusal }>();
  const address = src && (ZERuv.dataSource.commonDataSource.getImageURL(src) || src);
  const name = alt || t('base.message.digest.image');
  if (!isSafeUrl(address)) return <span className="vz-markdown__unsafe-image">{name}</span>;

  if (refusal?.address === address) return <PictureFileLink src={address} name={name} refusal={refusal.reason} />;

  function open(event: MouseEvent) {
    // The picture may be the text of a link, which then has the say.
    if (!event.currentTarget.closest('a') && !onPreview?.()) setViewing(true);
  }

  const size = width && height && width > 0 && height > 0 ? { '--width': width, '--ratio': width / height } : undefined;
  return (
    <>
      <button type="button" className="vz-markdown__image" aria-label={name} title={title} onClick={open}>
        <Picture
          src={address}
          alt={alt}
          lazy
          data-sized={size && ''}
          style={size as object}
          onError={(reason) => reason && setRefusal({ address, reason })}
        />
      </button>
      {viewing && (
        <ImagePreviewLightbox
          onClose={() => setViewing(false)}
          slides={[{ src: address, alt, filename: alt || 'image.png' }]}
        />
      )}
    </>
  );
}
