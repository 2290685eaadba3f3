import mitt, { type Emitter } from 'mitt';
import type { Channel } from '@/imClient/records';

/**
 * The page's events and what each carries. A higher layer adds its own beside the code that emits them:
 *
 *     declare module '@/framework/app/bus' {
 *       interface BusEvents { 'thing-changed': Thing }
 *     }
 */
export interface BusEvents {
  'vz:auth-state-changed': undefined;
  /** The user has asked to sign out. The page leaves once what listeners add here has settled. */
  'vz:signing-out': Promise<unknown>[];
  /** The session has ended by itself. The page waits in the same way. */
  'vz:session-ended': Promise<unknown>[];
  'vz:app-foreground': undefined;
  /** A chat or one of its messages was asked for. Whatever would lie over it makes way. */
  'vz:conversation-shown': undefined;
  /** Its chat is about to be asked for. */
  'vz:notification-clicked': undefined;
  'vz:sidebar-conversation-opened': Channel;
  'vz:switch-sidebar-tab': string;
  'vz:temporarily-pin-conversation': { channel: Channel; fromSearch?: boolean };
  'channel-avatar-changed': { channelID: string; channelType: number };
}

export type Bus = Emitter<{ [Name in keyof BusEvents]: BusEvents[Name] }>;

/** Synchronous, in the order of registration. Also at hand as `ZERuv.mittBus`. */
export const bus: Bus = mitt();

/** Answers how to stop listening. */
export function subscribeBus<Name extends keyof BusEvents>(
  name: Name,
  handler: (payload: BusEvents[Name]) => void,
): () => void {
  bus.on(name, handler);
  return () => bus.off(name, handler);
}
