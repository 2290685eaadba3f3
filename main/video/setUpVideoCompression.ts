import { setMaxListeners } from 'node:events';
import { IPC_VIDEO_COMPRESS, IPC_VIDEO_COMPRESS_PROGRESS } from '@shared/channels';
import { sendToPage } from '../pageChannels';
import type { Shell } from '../shell';
import { setUpTemporaryFiles } from '../temporaryFiles';
import { runVideoJob } from './videoJob';

/** Lets the page have large videos transcoded before it uploads them. Jobs run side by side. */
export function setUpVideoCompression(shell: Pick<Shell, 'platform' | 'channels' | 'userData' | 'atExit'>): void {
  const running = new AbortController();
  setMaxListeners(0, running.signal);
  // The encoders end before their files.
  shell.atExit(() => running.abort());
  const newPath = setUpTemporaryFiles('vc', shell);
  shell.channels.handle(IPC_VIDEO_COMPRESS, (window, request) =>
    runVideoJob(request, { folder: newPath(), signal: running.signal }, (progress) =>
      sendToPage(window, IPC_VIDEO_COMPRESS_PROGRESS, progress),
    ),
  );
}
