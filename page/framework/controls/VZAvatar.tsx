import { type CSSProperties, useEffect, useReducer } from 'react';
import { CHANNEL_TYPE_GROUP, CHANNEL_TYPE_PERSON, type ChannelRef } from '@/imClient/channelIds';
import { type BusEvents, subscribeBus } from '../app/bus';
import { ZERuv } from '../app/ZERuv';
import { showSamePicture } from '../people/avatarAddresses';
import { Picture } from '../pictures/Picture';
import { classNames } from './classNames';
import { isBot } from './isBot';
import './avatars.css';

/** Grey on either theme's ground: a picture cannot read the theme's colours, so it lets the ground show through. */
export const defaultAvatarSVG = `data:image/svg+xml,${encodeURIComponent(
  '<svg xmlns="http://www.w3.org/2000/svg" width="50" height="50"><rect width="50" height="50" fill="gray" opacity=".28"/></svg>',
)}`;

interface VZAvatarProps {
  channel?: ChannelRef;
  /** Wins over `channel` unless it is blank. */
  src?: string;
  /** Appended as a fragment; another value makes the picture load again. */
  random?: string;
  /** Loads only when it is scrolled near, for long lists. */
  lazy?: boolean;
  /** Pixels; 32 unless a style says otherwise. */
  size?: number;
  className?: string;
  style?: CSSProperties;
}

/** The picture of a person, group or thread. It is decoration: the name stands beside it. */
export function VZAvatar({ channel, src, random, lazy = false, size, className, style }: VZAvatarProps) {
  const channelAddress = useChannelAvatar(channel);

  const base = src?.trim() ? src : channelAddress;

  return (
    <Picture
      className={classNames('vz-avatar', channel && getAvatarClass(channel), className)}
      style={{ width: size, height: size, ...style }}
      src={base && random ? `${base}#${random}` : base}
      placeholder={defaultAvatarSVG}
      alt=""
      lazy={lazy}
      vectors
      decoding="async"
      draggable={false}
    />
  );
}

/** The channel's avatar address, looked up again when the picture was replaced, or may have been. */
function useChannelAvatar(channel: ChannelRef | undefined): string {
  const { channelID, channelType = 0 } = channel ?? {};
  const [, renew] = useReducer((count: number) => count + 1, 0);

  useEffect(() => {
    const onChanged = (changed: BusEvents['channel-avatar-changed']) => {
      if (channelID && showSamePicture(changed, { channelID, channelType })) renew();
    };
    return subscribeBus('channel-avatar-changed', onChanged);
  }, [channelID, channelType]);
  useEffect(() => subscribeBus('vz:outdated', renew), []);

  // Never kept: what is known of the channel decides it, too.
  return channelID ? ZERuv.shared.avatarChannel({ channelID, channelType }) : '';
}

function getAvatarClass({ channelID, channelType }: ChannelRef): string | undefined {
  if (channelType === CHANNEL_TYPE_GROUP) return 'vz-avatar-group';
  return channelType === CHANNEL_TYPE_PERSON && isBot(channelID) ? 'vz-avatar-ai' : undefined;
}
