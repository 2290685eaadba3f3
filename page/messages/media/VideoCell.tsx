/*
 * Draws a video message as a player with its poster and duration, and loads it again after a
 * failure. The error handler finds out why, remembers the address unless its host is merely away,
 * and reports to useBrokenAddress. The tries counted there run the effect that sets the source
 * again. The remembered addresses are shared by all cells, so they outlast a single one.
 */
import { type MouseEvent, useEffect, useRef } from 'react';
import { useBrokenAddress } from '@/framework/im/useBrokenAddress';
import { whyNotLoaded } from '@/framework/pictures/awayHost';
import { usePosterAddress } from '@/framework/pictures/usePicture';
import type { CellProps } from '../contracts';
import { resolveFileUrl } from '../files/fileUrls';
import { MessageBase } from '../frame/MessageBase';
import { useMediaBox } from '../images/fitSize';
import { formatDuration } from './durations';
import type { VideoContent } from './videoContent';
import './media.css';

const LARGEST = { width: 660, height: 224 };
/** By their addresses, which answer all the same. They load only when the user plays them. */
const unplayable = new Set<string>();

export function VideoCell({ message, context }: CellProps) {
  const content = message.content as VideoContent;
  const box = useMediaBox(content, LARGEST);
  const poster = usePosterAddress(resolveFileUrl(content.cover));
  const url = resolveFileUrl(content.url);
  const player = useRef<HTMLVideoElement>(null);
  const [, setBroken, tries] = useBrokenAddress();
  // React leaves an unchanged attribute alone, so the same address is written by hand to make the
  // browser load it again. At 0 tries the first drawing has just set it.
  useEffect(() => {
    // Unlike `load`, this heeds `preload`.
    if (tries > 0) player.current?.setAttribute('src', player.current.src);
  }, [tries]);
  return (
    <MessageBase message={message} context={context} hiddeBubble>
      <div className="vz-video" style={box.style}>
        {/* biome-ignore lint/a11y/useMediaCaption: a message brings no subtitles */}
        <video
          ref={player}
          className="vz-video__player"
          aria-label={content.conversationDigest}
          src={url || undefined}
          poster={poster || undefined}
          preload={unplayable.has(url) || (poster && box.isKnown) ? 'none' : 'metadata'}
          controls
          playsInline
          onLoadedMetadata={({ currentTarget: { videoWidth, videoHeight } }) => {
            if (!box.isKnown) box.onMeasured({ width: videoWidth, height: videoHeight });
          }}
          onError={async ({ currentTarget: { error } }) => {
            // A decoding error means that data did arrive, so the host needn't be asked. Other
            // codes don't tell whether it can be reached.
            const why = error?.code === MediaError.MEDIA_ERR_DECODE ? 'broken' : await whyNotLoaded(url);
            // Adding to a Set draws nothing, so this comes before setBroken, whose drawing reads
            // it for preload.
            if (why !== 'away') unplayable.add(url);
            setBroken(url, why);
          }}
          onDoubleClick={toggleFullScreen}
        />
        <span className="vz-video__duration">{formatDuration(content.second)}</span>
      </div>
    </MessageBase>
  );
}

function toggleFullScreen(event: MouseEvent<HTMLVideoElement>): void {
  event.preventDefault();
  const change = document.fullscreenElement ? document.exitFullscreen() : event.currentTarget.requestFullscreen();
  // A browser may refuse the change, and the rejection would otherwise go unhandled.
  change.catch(() => undefined);
}
