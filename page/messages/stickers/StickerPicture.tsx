import { ImageOff } from 'lucide-react';
import { useEffect, useRef } from 'react';
import { useBrokenAddress } from '@/framework/im/useBrokenAddress';
import { lateCode } from '@/framework/late/lateCode';
import { useLateCode } from '@/framework/late/useLateCode';
import { Picture } from '@/framework/pictures/Picture';
import { resolveFileUrl } from '../files/fileUrls';
import { isBitmapStickerFormat } from './stickerRules';
import './stickers.css';

const player = lateCode(() => import('./stickerPlayer').then((m) => m.playSticker));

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
  const stage = useRef<HTMLSpanElement>(null);
  const playSticker = useLateCode(player);

  useEffect(() => {
    if (!playSticker || !stage.current) return;
    const playing = new AbortController();
    playSticker(stage.current, url, loop, playing.signal).catch(() => playing.signal.aborted || onBroken(url));
    return () => playing.abort();
  }, [playSticker, url, loop, onBroken]);

  return <span ref={stage} className="vz-sticker-media" aria-hidden />;
}
