import { openMicrophone, releaseMicrophone } from './microphone';

const OPUS = 'audio/webm;codecs=opus';

export interface Recording {
  /** Comes after `stop`, and also when the microphone goes away. By then the microphone is released. */
  audio: Promise<Blob>;
  stop(): void;
}

function getSupportedMimeType(): string {
  return MediaRecorder.isTypeSupported(OPUS) ? OPUS : 'audio/mp4';
}

/** Opens the microphone and records. The signal releases it, also when the permission comes only afterwards. */
export async function startRecorder(signal: AbortSignal): Promise<Recording> {
  const stream = await openMicrophone();
  try {
    signal.throwIfAborted();
    const recorder = new MediaRecorder(stream, { mimeType: getSupportedMimeType() });
    const { mimeType } = recorder;
    const chunks: Blob[] = [];
    const stop = () => {
      if (recorder.state !== 'inactive') recorder.stop();
      releaseMicrophone(stream);
    };
    const audio = new Promise<Blob>((resolve) => {
      recorder.addEventListener('dataavailable', ({ data }) => chunks.push(data));
      recorder.addEventListener('stop', () => {
        stop();
        resolve(new Blob(chunks, { type: mimeType }));
      });
    });
    recorder.start();
    signal.addEventListener('abort', stop);
    return { audio, stop };
  } catch (error) {
    releaseMicrophone(stream);
    throw error;
  }
}
