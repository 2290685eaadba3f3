/*
 * Draws one picture of a message in a box sized in advance, and lays the state of its transfer
 * over it. Loading reports back through two callbacks: a measurement settles the ground and, if
 * needed, the box, while an error may turn the picture into a file card. The opener and the
 * transfer overlay exclude each other, so a picture can't be opened while it is being sent or
 * after that has failed.
 */
import { CircleAlert, ImageOff } from 'lucide-react';
import { useState } from 'react';
import { classNames } from '@/framework/controls/classNames';
import { ProgressBar } from '@/framework/controls/ProgressBar';
import { Spinner } from '@/framework/controls/Spinner';
import { knownPicture } from '@/framework/pictures/examinePicture';
import { Picture, type Refusal } from '@/framework/pictures/Picture';
import { useI18n } from '@/framework/text/I18nProvider';
import { type Size, useMediaBox } from './fitSize';
import { foreignFormatOf, PictureFile } from './PictureFile';
import { usePictureGround } from './pictureGround';
import type { TransferState } from './transferState';
import './SingleImage.css';

const LARGEST: Size = { width: 660, height: 372 };

interface SingleImageProps {
  src: string;
  /** Pixels; 0 when unknown. */
  width?: number;
  height?: number;
  alt?: string;
  /**
   * Replaces the default limit of 660 by 372 pixels, for instance where several pictures share a
   * message.
   */
  limit?: Size;
  transferState?: TransferState;
  onClick?: () => void;
}

/** A picture in a message. Its box has its final size before it has loaded, so that nothing below it moves. */
export function SingleImage(props: SingleImageProps) {
  const { src, width = 0, height = 0, limit = LARGEST, transferState, onClick } = props;
  const { t } = useI18n();
  const box = useMediaBox({ width, height }, limit);
  const { ground, measureGround } = usePictureGround();
  // The refusal remembers its `src`, so a new source is tried afresh without resetting the state.
  const [refusal, setRefusal] = useState<{ src: string; reason?: Refusal }>();
  const alt = props.alt || t('base.message.digest.image');

  // During a transfer the picture's place is kept even if it was refused, because the card would
  // hide the progress and the retry button.
  if (refusal?.src === src && !transferState)
    return <PictureFile src={src} name={props.alt} refusal={refusal.reason} />;

  const sign = (
    <span className="vz-msg-image__missing" role="img" aria-label={alt}>
      <ImageOff size={20} />
    </span>
  );
  return (
    <span
      className={classNames('vz-msg-image', transferState && 'vz-msg-image--busy')}
      style={box.style}
      aria-busy={transferState && transferState.status !== 'failed'}
    >
      {src ? (
        <Picture
          src={src}
          alt={alt}
          {...ground}
          fallback={sign}
          decoding="async"
          onMeasured={(size) => {
            measureGround(size);
            // A size given with the message stands; the measured one only fills in when that was
            // unknown, so a known box doesn't change on loading.
            if (!box.isKnown) box.onMeasured(size);
          }}
          onError={(reason) => {
            // One that is away may still come, whatever its name.
            const isForeign = knownPicture(src)?.kind === 'broken' && foreignFormatOf(src, props.alt);
            // A stated reason is enough for the card. Without one, the picture must be known as
            // broken and also have a foreign format, such as heic; otherwise the fallback sign
            // remains.
            if (reason || isForeign) setRefusal({ src, reason });
          }}
        />
      ) : (
        sign
      )}
      {transferState ? (
        <Transfer state={transferState} />
      ) : (
        onClick && <button type="button" className="vz-msg-image__opener" aria-label={alt} onClick={onClick} />
      )}
    </span>
  );
}

/**
 * Shows one of three states: a failure is a button that retries, an upload has a percentage, and
 * whatever else is under way gets a spinner, since no progress is known for it.
 */
function Transfer({ state }: { state: TransferState }) {
  const { t } = useI18n();
  if (state.status === 'failed') {
    return (
      <button type="button" className="vz-msg-image__transfer" onClick={state.onRetry}>
        <CircleAlert size={20} />
        {t('base.message.uploadFailedRetry')}
      </button>
    );
  }
  return (
    <span className="vz-msg-image__transfer" role="status">
      {state.status === 'uploading' ? (
        <>
          <ProgressBar label={t('base.message.uploading')} percent={state.progress} />
          {state.progress}%
        </>
      ) : (
        <>
          <Spinner />
          {t('base.message.sending')}
        </>
      )}
    </span>
  );
}
