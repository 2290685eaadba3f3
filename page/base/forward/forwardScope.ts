import { subscribeBus } from '@/framework/app/bus';
import { ZERuv } from '@/framework/app/ZERuv';
import type { Unsubscribe } from '@/imClient/listeners';

const SCOPE_EVENTS = ['space-changed', 'space-ready', 'vz:auth-state-changed', 'conversation-list-refreshed'] as const;

/** Whose candidates are listed. The login token is part of it: it is compared, and never shown or logged. */
export function readForwardScope(): string {
  const { loginInfo, shared } = ZERuv;
  return JSON.stringify([loginInfo.uid, loginInfo.token ?? '', shared.currentSpaceId, shared.deviceId]);
}

export function canCacheForwardSources(): boolean {
  return Boolean(ZERuv.loginInfo.uid && ZERuv.loginInfo.token);
}

/** Calls back whenever the scope or its conversations may have changed. */
export function watchForwardScope(listener: () => void): Unsubscribe {
  const stops = SCOPE_EVENTS.map((name) => subscribeBus(name, listener));
  return () => {
    for (const stop of stops) stop();
  };
}
