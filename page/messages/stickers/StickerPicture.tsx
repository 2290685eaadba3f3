/*
 * Shows a sticker by its format: bitmaps as a picture, everything else as an animation that the
 * shared player draws on a canvas. When the player reports a failure, the address is remembered as
 * broken and an icon takes the canvas's place.
 */
import { ImageOff } from 'lucide-react';
import { useEffect, useRef } from 'react';
import { useBrokenAddress } from '@/framework/im/useBrokenAddress';
import type { Absence } from '@/framework/pictures/awayHost';
import { Picture } from '@/framework/pictures/Picture';
import { resolveFileUrl } from '../files/fileUrls';
import { stickerPlayer } from './StickerPlayer';
import { isBitmapStickerFormat } from './stickerRules';
import './stickers.css';

interface Props {
  path: string;
  format: string;
  /** An animation repeats without end. */
  loop?: boolean;
}

/** Fills its parent. It has no name of its own. */
export function StickerPicture({ path, format, loop = false }: Props) {
  const url = resolveFileUrl(path);
  const [brokenUrl, setBrokenUrl] = useBrokenAddress();
  const sign = <ImageOff className="vz-sticker-broken" aria-hidden />;
  // Compares addresses instead of keeping a flag, so a sticker that gets another path is tried
  // afresh.
  if (url === brokenUrl || !url) return sign;
  if (!isBitmapStickerFormat(format)) return <Animation url={url} loop={loop} onBroken={setBrokenUrl} />;
  return <Picture className="vz-sticker-media" src={url} alt="" fallback={sign} draggable={false} />;
}

interface AnimationProps {
  url: string;
  loop: boolean;
  onBroken(url: string, why: Absence): void;
}

function Animation({ url, loop, onBroken }: AnimationProps) {
  const canvas = useRef<HTMLCanvasElement>(null);

  // The function that play returns serves as the cleanup: a new address or loop setting ends the
  // old animation before the next one starts.
  useEffect(
    () => (canvas.current ? stickerPlayer.play(canvas.current, url, loop, (why) => onBroken(url, why)) : undefined),
    [url, loop, onBroken],
  );

  return <canvas ref={canvas} className="vz-sticker-media" aria-hidden />;
}
