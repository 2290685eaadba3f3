import { type CSSProperties, useEffect, useEffectEvent, useState } from 'react';
import { classNames } from '../controls/classNames';
import { SandboxedFrame } from '../frames/SandboxedFrame';
import type { Refusal } from './Picture';
import { MAX_PIXELS } from './pictureLimits';
import './FramedPicture.css';

/** A frame that draws without end can't say so, but falls silent. Its memory grows all the while. */
const LONGEST_SILENCE_MS = 4000;
const LONGEST_START_MS = 20_000;

export interface MeasuredSize {
  width: number;
  height: number;
  /** It is only the shape of a drawing that takes whatever width there is. */
  isElastic: boolean;
}

interface FramedPictureProps {
  src: string;
  alt: string;
  /** How the picture lies in its frame, as CSS. */
  look?: string;
  className?: string;
  style?: CSSProperties;
  onError(refusal?: Refusal): void;
  /** Whoever hears its size lays it out. */
  onMeasured?(size: MeasuredSize): void;
}

/** A picture that may take any time to draw, in a frame that is taken away when it does. */
export function FramedPicture({
  src,
  alt,
  look = 'object-fit:contain',
  className,
  style,
  onError,
  onMeasured,
}: FramedPictureProps) {
  const [words, setWords] = useState(0);
  const [isDrawn, setIsDrawn] = useState(false);
  const [size, setSize] = useState<{ width: number; height: number }>();
  // One that never began to speak hasn't loaded.
  const refuse = useEffectEvent(() => onError(words > 0 ? 'too-large' : undefined));

  useEffect(() => {
    if (isDrawn) return;
    const timer = setTimeout(refuse, words > 0 ? LONGEST_SILENCE_MS : LONGEST_START_MS);
    return () => clearTimeout(timer);
  }, [words, isDrawn]);

  return (
    <SandboxedFrame
      title={alt}
      className={classNames('vz-framed-picture', className)}
      style={{
        ...(size && !onMeasured && { width: size.width, aspectRatio: `${size.width} / ${size.height}` }),
        ...style,
      }}
      html={documentOf(src, look)}
      onMessage={({ state, width, height, isElastic }) => {
        setWords(words + 1);
        if (state === 'failed') onError();
        if (state === 'drawn') setIsDrawn(true);
        if (state !== 'loaded' || typeof width !== 'number' || typeof height !== 'number') return;
        if (width * height > MAX_PIXELS) onError('too-large');
        else {
          setSize({ width, height });
          onMeasured?.({ width, height, isElastic: isElastic === true });
        }
      }}
    />
  );
}

function documentOf(src: string, look: string): string {
  const [address, css] = [src, look].map((text) => text.replaceAll('&', '&amp;').replaceAll('"', '&quot;'));
  return `<!doctype html><style>html,body{height:100%;margin:0;overflow:hidden}img{display:block;width:100%;height:100%}.free{width:auto;height:auto}</style>
<script>
const say = (state, more) => parent.postMessage({ state, ...more }, '*');
const beat = setInterval(say, 500, 'drawing');
function end(image) {
  image.className = 'free';
  const { width, naturalWidth, naturalHeight } = image;
  image.className = '';
  say('loaded', { width: naturalWidth || 300, height: naturalHeight || 150, isElastic: width !== naturalWidth });
  // The first drawing may be what takes long.
  setTimeout(() => {
    clearInterval(beat);
    say('drawn');
  }, 600);
}
say('drawing');
</script>
<img src="${address}" alt="" style="${css}" onload="end(this)" onerror="say('failed')">`;
}
