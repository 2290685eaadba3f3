// A conversation that was opened from outside the sidebar stands at the top of "Recent" for a while, so that the user
// sees where they are.
import type { Channel } from '@/imClient/records';

export interface TemporaryConversation {
  channel: Channel;
  /** There was no conversation yet, so an empty row stands for it. */
  virtual: boolean;
  /** It was opened before the list had come. That first list doesn't end it. */
  early: boolean;
}

export type TemporaryEvent =
  | { type: 'openedOutside'; channel: Channel; listIsLoading: boolean }
  | { type: 'openedInSidebar'; channel: Channel }
  | { type: 'listRefreshed' }
  /** The user has written there, or has hidden the row. */
  | { type: 'dismissed'; channel: Channel };

export function temporaryAfter(
  held: TemporaryConversation | undefined,
  event: TemporaryEvent,
  exists: (channel: Channel) => boolean,
): TemporaryConversation | undefined {
  if (event.type === 'openedOutside' && !held?.channel.isEqual(event.channel)) {
    return { channel: event.channel, virtual: !exists(event.channel), early: event.listIsLoading };
  }
  if (!held) return undefined;
  const hasBecomeReal = held.virtual && exists(held.channel);

  switch (event.type) {
    case 'openedOutside':
      return hasBecomeReal ? undefined : held;
    case 'openedInSidebar':
      return hasBecomeReal && !held.channel.isEqual(event.channel) ? undefined : held;
    case 'listRefreshed':
      if (held.early) return { channel: held.channel, virtual: !exists(held.channel), early: false };
      return held.virtual && !hasBecomeReal ? held : undefined;
    case 'dismissed':
      return held.channel.isEqual(event.channel) ? undefined : held;
  }
}
