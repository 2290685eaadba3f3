import { useRemoteConfig } from '@/framework/config/useRemoteConfig';

/** Whether the service lets users create spaces. That can change while a view is open. */
export function useCanCreateSpace(): boolean {
  return useRemoteConfig((config) => !config.disableUserCreateSpace);
}
