/*
 * Tells the page whether it may use a kind of media, after requesting camera or microphone access
 * that is not granted yet.
 */
import { IPC_MEDIA_ACCESS_STATUS } from '@shared/channels';
import type { Shell } from './shell';

export function setUpMediaAccess({ channels, platform: { desktop } }: Shell): void {
  channels.handle(
    IPC_MEDIA_ACCESS_STATUS,
    async (_window, type) => {
      if (typeof type !== 'string') return 'denied';
      console.info('[media]', type);
      const status = desktop.mediaAccess(type);
      if (status === 'granted' || (type !== 'camera' && type !== 'microphone')) return status;
      await desktop.askForMediaAccess(type);
      // Read anew, because the request may have changed it.
      return desktop.mediaAccess(type);
    },
    () => 'denied',
  );
}
