import { ZERuv } from '@/framework/app/ZERuv';
import { currentImRuntime } from '@/framework/im/currentImRuntime';
import type { ChannelRef } from '@/imClient/channelIds';
import type { ImClient } from '@/imClient/ImClient';
import { DefaultEmojiService } from '../emoji/emojiService';

/** Whose view the wrappers and space rules give. A test makes one for each of its users. */
export interface ImScope {
  readonly im: ImClient;
  readonly uid: string;
  /** Empty when no space is current. */
  readonly currentSpaceId: string;
  readonly channelSpaceMap: Map<string, string>;
  readonly channelMySourceSpaceMap: Map<string, string>;
  avatarOf(channel: ChannelRef): string;
  emojiRegExp(): RegExp;
}

/** The page's own, always as it is at the moment of reading. */
export const pageScope: ImScope = {
  get im() {
    return currentImRuntime();
  },
  get uid() {
    return ZERuv.loginInfo.uid;
  },
  get currentSpaceId() {
    return ZERuv.shared.currentSpaceId;
  },
  get channelSpaceMap() {
    return ZERuv.shared.channelSpaceMap;
  },
  get channelMySourceSpaceMap() {
    return ZERuv.shared.channelMySourceSpaceMap;
  },
  avatarOf: (channel) => ZERuv.shared.avatarChannel(channel),
  emojiRegExp: () => DefaultEmojiService.shared.emojiRegExp(),
};
