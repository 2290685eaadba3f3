import { type Bus, bus } from '@/framework/app/bus';
import { APIClient } from '@/framework/rest/apiClient';
import { type SafeStorage, safeLocalStorage } from '@/framework/session/safeStorage';
import { CHANNEL_TYPE_PERSON } from '@/imClient/channelIds';
import { type Clock, systemClock } from '@/imClient/clock';
import { type ImScope, pageScope } from '../model/imScope';
import { captureCurrentImConversationSyncContext } from '../model/syncContext';

/** One window of one user, with its way to the service. */
export interface SourceScope extends ImScope {
  readonly api: APIClient;
  readonly bus: Bus;
  readonly clock: Clock;
  readonly localStorage: SafeStorage;
  /** The check it answers holds while account, space and service stay the same. */
  captureContext(): () => boolean;
}

/** Inherits from `pageScope`, because a copy would freeze what its getters answer now. */
export const pageSourceScope: SourceScope = Object.assign(Object.create(pageScope), {
  api: APIClient.shared,
  bus,
  clock: systemClock,
  localStorage: safeLocalStorage,
  captureContext: () => captureCurrentImConversationSyncContext(),
} satisfies Omit<SourceScope, keyof ImScope>);

export function userAvatarIn(scope: ImScope): (uid: string) => string {
  return (uid) => scope.avatarOf({ channelID: uid, channelType: CHANNEL_TYPE_PERSON });
}
