import { useSyncExternalStore } from 'react';
import { ZERuv } from '@/framework/app/ZERuv';

const subscribe = (onChange: () => void) => ZERuv.remoteConfig.addConfigChangeListener(onChange);

/** Whether the service lets users create spaces. That can change while a view is open. */
export function useCanCreateSpace(): boolean {
  return useSyncExternalStore(subscribe, () => !ZERuv.remoteConfig.disableUserCreateSpace);
}
