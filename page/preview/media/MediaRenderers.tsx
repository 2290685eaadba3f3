/*
 * Shows a picture or a video from its address, with a loading, error or size notice in its place
 * where needed. Each outer component keys an inner one by the file's address, and the inner one
 * holds the state of that one attempt. A failure is reported through onError and offers a retry,
 * which also runs by itself through whenBack.
 */
import { ImageOff, VideoOff } from 'lucide-react';
import { useCallback, useEffect, useState } from 'react';
import { classNames } from '@/framework/controls/classNames';
import { whenBack } from '@/framework/im/whenBack';
import { lookAgain } from '@/framework/pictures/examinePicture';
import { FramedPicture } from '@/framework/pictures/FramedPicture';
import { Picture, type Refusal } from '@/framework/pictures/Picture';
import { usePosterAddress } from '@/framework/pictures/usePicture';
import { useI18n } from '@/framework/text/I18nProvider';
import { usePictureGround } from '@/messages/images/pictureGround';
import type { RendererProps } from '../renderer';
import { FILE_SIZE_THRESHOLD, isFileTooLarge } from '../sizeRules';
import { FileTooLarge } from '../states/FileTooLarge';
import { RendererState } from '../states/RendererState';
import { useReport } from '../useReport';
import './media.css';

type ImageProps = RendererProps & { mode?: 'auto' | 'cover' | 'contain' };

// Both are keyed by the address, so that a failure never sticks to the next file.

export function ImageRenderer(props: ImageProps) {
  // Tested before the picture is mounted, so a file that is known to be too large is never handed
  // to it.
  if (isFileTooLarge(props.file.size, FILE_SIZE_THRESHOLD.MEDIA)) return <FileTooLarge file={props.file} />;
  return <StrangersPicture key={props.file.url} {...props} />;
}

export function VideoRenderer(props: RendererProps) {
  return <Video key={props.file.url} {...props} />;
}

/** What the page doesn't draw itself is drawn in a frame, which can be taken away. */
function StrangersPicture({ file, mode = 'auto', onError }: ImageProps) {
  const { t } = useI18n();
  // Starts at "loading" and ends at "loaded", "failed" or the reason for which Picture refused the
  // file. The reason "vector" is no failure but a change of component.
  const [state, setState] = useState<'loading' | 'loaded' | 'failed' | Refusal>('loading');
  const { ground, measureGround } = usePictureGround();
  const error = state === 'failed' ? t('base.filePreview.image.loadFailed') : undefined;
  useReport(error, onError);
  const retry = useCallback(() => {
    // Its small picture in the chat holds what was found before.
    lookAgain(file.url);
    setState('loading');
  }, [file.url]);
  // What whenBack returns becomes the cleanup, so a retry by hand, which leaves "failed", also
  // ends the wait.
  useEffect(() => (state === 'failed' ? whenBack(retry) : undefined), [state, retry]);

  // Comes without a retry, since the same file would be too large again.
  if (state === 'too-large') return <FileTooLarge file={file} />;
  if (error) return <RendererState type="error" icon={<ImageOff />} message={error} onRetry={retry} />;
  // Shared by both components, so a picture that moves into the frame keeps its ground, class,
  // address and error handling.
  const drawn = {
    ...ground,
    className: classNames('vz-media-preview__picture', `vz-media-preview__picture--${mode}`, ground?.className),
    src: file.url,
    alt: file.name,
    // An error without a reason is a plain failure. With "vector" the next render puts
    // FramedPicture in place of Picture, and an error there without a reason ends at "failed" as
    // well.
    onError: (reason?: Refusal) => setState(reason ?? 'failed'),
  };
  return (
    <div className="vz-renderer vz-media-preview">
      {state === 'vector' ? (
        <FramedPicture {...drawn} onMeasured={measureGround} />
      ) : (
        <Picture
          {...drawn}
          decoding="async"
          data-state={state}
          onMeasured={(size) => {
            // The size serves to work out the ground, and having one at all is the sign that the
            // picture has loaded, which takes the loading notice away.
            measureGround(size);
            setState('loaded');
          }}
        />
      )}
      {state === 'loading' && <RendererState type="loading" />}
    </div>
  );
}

function Video({ file, onError }: RendererProps) {
  const { t } = useI18n();
  // While this is true the video element is gone. Setting it back mounts a new one, which loads
  // the address afresh.
  const [failed, setFailed] = useState(false);
  const poster = usePosterAddress(file.posterUrl);
  const error = failed ? t('base.filePreview.video.loadFailed') : undefined;
  useReport(error, onError);
  useEffect(() => (failed ? whenBack(() => setFailed(false)) : undefined), [failed]);

  if (error) return <RendererState type="error" icon={<VideoOff />} message={error} onRetry={() => setFailed(false)} />;
  return (
    <div className="vz-renderer vz-media-preview">
      {/* biome-ignore lint/a11y/useMediaCaption: a chat's videos come without captions */}
      <video
        className="vz-media-preview__video"
        src={file.url}
        poster={poster}
        aria-label={file.name}
        controls
        playsInline
        onError={() => setFailed(true)}
      />
    </div>
  );
}
