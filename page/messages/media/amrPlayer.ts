import BenzAMRRecorder from 'benz-amr-recorder';
import type { Recording } from './voicePlayer';

/** Fails when the bytes are no audio. */
export async function decodeAmr(bytes: ArrayBuffer): Promise<Recording> {
  const amr = new BenzAMRRecorder();
  // A copy, since decoding may detach the buffer. The library's declared parameter type is wrong.
  await amr.initWithArrayBuffer(bytes.slice(0) as never);
  return {
    duration: amr.getDuration(),
    position: () => amr.getCurrentPosition(),
    play(onEnd) {
      // `onEnded` would also fire after `stop`.
      amr.onAutoEnded(onEnd);
      amr.play();
    },
    stop: () => amr.stop(),
  };
}
