import { ZERuv } from '@/framework/app/ZERuv';
import type { MessageReactionCapability } from '@/framework/config/remoteValues';

export function messageReactionCapability(): MessageReactionCapability {
  return ZERuv.remoteConfig.messageReaction;
}

export function canReadMessageReaction({ read } = messageReactionCapability()): boolean {
  return read;
}

export function canWriteMessageReaction({ read, write } = messageReactionCapability()): boolean {
  return read && write;
}
