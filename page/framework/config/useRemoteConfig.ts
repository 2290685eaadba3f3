import { useSyncExternalStore } from 'react';
import { ZERuv } from '../app/ZERuv';
import type { VZRemoteConfig } from './VZRemoteConfig';

const subscribe = (onChange: () => void) => ZERuv.remoteConfig.addConfigChangeListener(onChange);

/** A value of the service's configuration, which may change while the client runs. */
export function useRemoteConfig<Value>(read: (config: VZRemoteConfig) => Value): Value {
  return useSyncExternalStore(subscribe, () => read(ZERuv.remoteConfig));
}
