import { ZERuv } from '@/framework/app/ZERuv';
import type { ChannelRef } from '@/imClient/channelIds';

/**
 * Under this key a conversation keeps what outlives its view. The chat with one person is another chat in each space,
 * so a view takes its key once, when it is made: by the time it closes, the space may have changed.
 */
export function composeRecoveryKey({ channelID, channelType }: ChannelRef): string {
  return `${ZERuv.loginInfo.uid}/${ZERuv.shared.currentSpaceId}/${channelID}:${channelType}`;
}
