import BenzAMRRecorder from 'benz-amr-recorder';
import type { Bytes } from '@/framework/rest/readBounded';
import type { Recording } from './voicePlayer';

export async function decodeAmr(bytes: Bytes): Promise<Recording> {
  const amr = new BenzAMRRecorder();
  // The library's declared parameter type is wrong.
  await amr.initWithArrayBuffer(bytes as never);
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
