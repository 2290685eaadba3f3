/*
 * Builds a scope for tests from an optional user, space and IM client, with new maps and an emoji
 * service of its own on each call.
 */
import { ImClient } from '@/imClient/ImClient';
import { DefaultEmojiService } from '../emoji/emojiService';
import type { ImScope } from '../model/imScope';

/** A scope that shares nothing with the page or with other scopes. */
export function createTestScope({ uid = 'ann', currentSpaceId = '', im = new ImClient() } = {}) {
  const emoji = new DefaultEmojiService();
  // Written into a client that was passed in too, so that client and scope name the same user.
  im.config.uid = uid;
  return {
    im,
    uid,
    currentSpaceId,
    channelSpaceMap: new Map<string, string>(),
    channelMySourceSpaceMap: new Map<string, string>(),
    avatarOf: ({ channelID }) => `/avatars/${channelID}`,
    emojiRegExp: () => emoji.emojiRegExp(),
  } satisfies ImScope;
}
