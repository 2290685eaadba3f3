import { type CSSProperties, useEffect, useEffectEvent, useState } from 'react';
import { classNames } from '../controls/classNames';
import { SandboxedFrame } from '../frames/SandboxedFrame';
import type { Refusal } from './Picture';
import { MAX_PIXELS } from './pictureLimits';
import './FramedPicture.css';

/** A frame that draws without end can't say so, but falls silent. Its memory grows all the while. */
const LONGEST_SILENCE_MS = 4000;
const LONGEST_START_MS = 20_000;

interface FramedPictureProps {
  src: string;
  alt: string;
  className?: string;
  style?: CSSProperties;
  onError(refusal?: Refusal): void;
  /** Whoever hears its size lays it out. */
  onMeasured?(size: { width: number; height: number }): void;
}

/** A picture that may take any time to draw, in a frame that is taken away when it does. */
export function FramedPicture({ src, alt, className, style, onError, onMeasured }: FramedPictureProps) {
  const [words, setWords] = useState(0);
  const [size, setSize] = useState<{ width: number; height: number }>();
  // One that never began to speak hasn't loaded.
  const refuse = useEffectEvent(() => onError(words > 0 ? 'too-large' : undefined));

  useEffect(() => {
    if (size) return;
    const timer = setTimeout(refuse, words > 0 ? LONGEST_SILENCE_MS : LONGEST_START_MS);
    return () => clearTimeout(timer);
  }, [words, size]);

  return (
    <SandboxedFrame
      title={alt}
      className={classNames('vz-framed-picture', className)}
      style={{
        ...(size && !onMeasured && { width: size.width, aspectRatio: `${size.width} / ${size.height}` }),
        ...style,
      }}
      html={documentOf(src)}
      onMessage={({ state, width, height }) => {
        setWords(words + 1);
        if (state === 'failed') onError();
        if (state !== 'drawn' || typeof width !== 'number' || typeof height !== 'number') return;
        if (width * height > MAX_PIXELS) onError('too-large');
        else {
          setSize({ width, height });
          onMeasured?.({ width, height });
        }
      }}
    />
  );
}

function documentOf(src: string): string {
  const address = src.replaceAll('&', '&amp;').replaceAll('"', '&quot;');
  return `<!doctype html><style>html,body{height:100%;margin:0;overflow:hidden}img{width:100%;height:100%;object-fit:contain}</style>
<script>
const say = (state, more) => parent.postMessage({ state, ...more }, '*');
const beat = setInterval(say, 500, 'drawing');
function end(image) {
  // The first drawing may be what takes long.
  setTimeout(() => {
    clearInterval(beat);
    say('drawn', { width: image.naturalWidth || 300, height: image.naturalHeight || 150 });
  }, 600);
}
say('drawing');
</script>
<img src="${address}" alt="" onload="end(this)" onerror="say('failed')">`;
}
