import { ZERuv } from '@/framework/app/ZERuv';
import type { MessageReactionCapability } from '@/framework/config/remoteValues';

function messageReactionCapability(): MessageReactionCapability {
  return ZERuv.remoteConfig.messageReaction;
}

export function canReadMessageReaction({ read } = messageReactionCapability()): boolean {
  return read;
}

/** Whether the service's configuration lets the user add and withdraw reactions. */
export function canWriteMessageReaction({ read, write } = messageReactionCapability()): boolean {
  return read && write;
}
