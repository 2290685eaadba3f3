// Compresses the video named by its first argument twice at once, with its temporary files in the home named by the
// second, and ends as soon as both encoders are at work: by itself, or killed when there is a third.
import { IPC_VIDEO_COMPRESS } from '@shared/channels';
import { createPageWindows } from '../../testing/pageWindows';
import { setUpVideoCompression } from '../setUpVideoCompression';

const [inputPath, home, signal] = process.argv.slice(2);
const shell = createPageWindows({ home });
setUpVideoCompression({ ...shell, userData: '', atExit: (step) => process.once('exit', step) });
const pages = ['first', 'second'].map((jobId) => {
  const { contents } = shell.openWindow();
  void contents.invoke(IPC_VIDEO_COMPRESS, { jobId, inputPath });
  return contents;
});
setInterval(() => {
  if (!pages.every(({ sent }) => sent.length > 0)) return;
  console.log('end in the middle');
  if (signal) process.kill(process.pid, signal);
  else process.exit();
}, 10);
