import { IPC_VIDEO_COMPRESS, IPC_VIDEO_COMPRESS_PROGRESS } from '@shared/channels';
import { sendToPage } from '../pageChannels';
import type { Shell } from '../shell';
import { runVideoJob } from './videoJob';

/** Lets the page have large videos transcoded before it uploads them. Jobs run side by side. */
export function setUpVideoCompression({ channels }: Pick<Shell, 'channels'>): void {
  channels.handle(IPC_VIDEO_COMPRESS, (window, request) =>
    runVideoJob(request, (progress) => sendToPage(window, IPC_VIDEO_COMPRESS_PROGRESS, progress)),
  );
}
