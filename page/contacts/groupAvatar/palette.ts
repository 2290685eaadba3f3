import { FALLBACK_PALETTE, type GroupAvatarColor } from '@shared/groupAvatar';
import { useEffect, useState } from 'react';
import { ZERuv } from '@/framework/app/ZERuv';

type Palette = readonly GroupAvatarColor[];

interface PaletteReply {
  colors?: { index: number; main: string; fill: string; icon_back: string }[];
}

let known: Palette | undefined;
let request: Promise<Palette> | undefined;

/** Never rejects. After a failure or an empty answer the next call asks again. */
async function fetchGroupAvatarPalette(): Promise<Palette> {
  if (known) return known;
  request ??= ZERuv.apiClient
    .get<PaletteReply | undefined>('group/avatar_palette')
    .then((reply) => {
      if (reply?.colors?.length)
        known = reply.colors.map(({ icon_back, ...color }) => ({ ...color, iconBack: icon_back }));
      return known ?? FALLBACK_PALETTE;
    })
    .catch(() => FALLBACK_PALETTE)
    .finally(() => {
      request = undefined;
    });
  return request;
}

/** The service's colours for group avatars, and the built-in ones until those are there. */
export function useGroupAvatarPalette(): Palette {
  const [palette, setPalette] = useState(known ?? FALLBACK_PALETTE);
  useEffect(() => void fetchGroupAvatarPalette().then(setPalette), []);
  return palette;
}
