import { ImageOff } from 'lucide-react';
import { useEffect, useRef } from 'react';
import { useBrokenAddress } from '@/framework/im/useBrokenAddress';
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
  if (url === brokenUrl || !url) return <ImageOff className="vz-sticker-broken" aria-hidden />;
  if (!isBitmapStickerFormat(format)) return <Animation url={url} loop={loop} onBroken={setBrokenUrl} />;
  return <Picture className="vz-sticker-media" src={url} alt="" draggable={false} onError={() => setBrokenUrl(url)} />;
}

function Animation({ url, loop, onBroken }: { url: string; loop: boolean; onBroken(url: string): void }) {
  const canvas = useRef<HTMLCanvasElement>(null);

  useEffect(
    () => (canvas.current ? stickerPlayer.play(canvas.current, url, loop, () => onBroken(url)) : undefined),
    [url, loop, onBroken],
  );

  return <canvas ref={canvas} className="vz-sticker-media" aria-hidden />;
}
