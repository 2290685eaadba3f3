import type { Bytes } from '@/framework/rest/readBounded';
import type { Recording } from './voicePlayer';

/** How a format begins, and where. Safari goes by the type, and a store's word for it is often wrong. */
const HEADS: [start: number, head: string, type: string][] = [
  [0, 'RIFF', 'audio/wav'],
  [0, 'OggS', 'audio/ogg'],
  [0, 'fLaC', 'audio/flac'],
  [0, '\x1aE', 'audio/webm'],
  [4, 'ftyp', 'audio/mp4'],
  [0, '\xff\xf1', 'audio/aac'],
];

function typeOf(bytes: Bytes): string {
  const text = String.fromCharCode(...bytes.subarray(0, 8));
  return HEADS.find(([start, head]) => text.startsWith(head, start))?.[2] ?? 'audio/mpeg';
}

/**
 * The browser itself plays a recording, and unpacks it as it goes: a small file may hold hours. Fails when it is no
 * audio.
 */
export async function openAudio(source: Bytes | string, signal: AbortSignal): Promise<Recording> {
  const isAddress = typeof source === 'string';
  const address = isAddress ? source : URL.createObjectURL(new Blob([source], { type: typeOf(source) }));
  signal.addEventListener('abort', () => URL.revokeObjectURL(address));
  const audio = new Audio(address);
  await new Promise((resolve, reject) => {
    audio.onloadedmetadata = resolve;
    audio.onerror = () => reject(audio.error);
  });
  return {
    get duration() {
      return audio.duration;
    },
    position: () => audio.currentTime,
    play(onEnd) {
      // It pauses at its end, and when a key of the keyboard or the system stops it.
      audio.onpause = onEnd;
      audio.onerror = onEnd;
      audio.play().catch(onEnd);
    },
    stop: () => audio.pause(),
  };
}
