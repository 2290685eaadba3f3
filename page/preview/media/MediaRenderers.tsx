import { ImageOff, VideoOff } from 'lucide-react';
import { useState } from 'react';
import { useI18n } from '@/framework/text/I18nProvider';
import type { RendererProps } from '../renderer';
import { FILE_SIZE_THRESHOLD, isFileTooLarge } from '../sizeRules';
import { FileTooLarge } from '../states/FileTooLarge';
import { RendererState } from '../states/RendererState';
import { useReport } from '../useReport';
import './media.css';

type ImageProps = RendererProps & { mode?: 'auto' | 'cover' | 'contain' };

// Both are keyed by the address, so that a failure never sticks to the next file.

export function ImageRenderer(props: ImageProps) {
  if (isFileTooLarge(props.file.size, FILE_SIZE_THRESHOLD.MEDIA)) return <FileTooLarge file={props.file} />;
  return <Picture key={props.file.url} {...props} />;
}

export function VideoRenderer(props: RendererProps) {
  return <Video key={props.file.url} {...props} />;
}

/** An SVG too stands in an image element, where none of its scripts runs. */
function Picture({ file, mode = 'auto', onError }: ImageProps) {
  const { t } = useI18n();
  const [state, setState] = useState<'loading' | 'loaded' | 'failed'>('loading');
  const error = state === 'failed' ? t('base.filePreview.image.loadFailed') : undefined;
  useReport(error, onError);

  if (error)
    return <RendererState type="error" icon={<ImageOff />} message={error} onRetry={() => setState('loading')} />;
  return (
    <div className="vz-renderer vz-media-preview">
      <img
        className={`vz-media-preview__picture vz-media-preview__picture--${mode}`}
        src={file.url}
        alt={file.name}
        decoding="async"
        data-state={state}
        onLoad={() => setState('loaded')}
        onError={() => setState('failed')}
      />
      {state === 'loading' && <RendererState type="loading" />}
    </div>
  );
}

function Video({ file, onError }: RendererProps) {
  const { t } = useI18n();
  const [failed, setFailed] = useState(false);
  const error = failed ? t('base.filePreview.video.loadFailed') : undefined;
  useReport(error, onError);

  if (error) return <RendererState type="error" icon={<VideoOff />} message={error} onRetry={() => setFailed(false)} />;
  return (
    <div className="vz-renderer vz-media-preview">
      {/* biome-ignore lint/a11y/useMediaCaption: a chat's videos come without captions */}
      <video
        className="vz-media-preview__video"
        src={file.url}
        poster={file.posterUrl}
        aria-label={file.name}
        controls
        playsInline
        onError={() => setFailed(true)}
      />
    </div>
  );
}
