import { lateCode } from '@/framework/late/lateCode';
import { type Bytes, readBounded, TooLargeError } from '@/framework/rest/readBounded';
import { openAudio } from './audioPlayer';

const TICK_MS = 200;
/** Almost an hour of speech in the AMR format. */
const MAX_HELD_BYTES = 5 * 1024 * 1024;

/** Audio that can be played. Times are in seconds. */
export interface Recording {
  duration: number;
  position(): number;
  play(onEnd: () => void): void;
  stop(): void;
}

export type VoiceStatus = 'waiting' | 'downloading' | 'playing';

/** The cell of one voice message. */
export interface VoiceOwner {
  onStatus(status: VoiceStatus): void;
  onProgress(position: number, duration: number): void;
}

interface VoiceTools {
  /** The bytes, or the address itself where they are too many to be held. */
  download(url: string, signal: AbortSignal): Promise<Bytes | string>;
  /** The signal comes when nobody needs the recording any more. */
  decode(source: Bytes | string, signal: AbortSignal): Promise<Recording>;
}

/** Plays one voice message at a time: each start ends whatever plays or downloads. */
export class VoicePlayerManager {
  readonly #tools: VoiceTools;
  /** Audio that has proved playable, for as long as its message lives. */
  readonly #held = new WeakMap<object, Bytes | string>();
  #turn?: { owner: VoiceOwner; end: AbortController };

  constructor(tools: VoiceTools) {
    this.#tools = tools;
  }

  /** Never rejects: after a failure the owner is back to waiting, and the next press tries anew. */
  async play(owner: VoiceOwner, message: object, url: string): Promise<void> {
    this.stop();
    const end = new AbortController();
    this.#turn = { owner, end };
    try {
      const held = this.#held.get(message);
      if (!held) owner.onStatus('downloading');
      const source = held ?? (await this.#tools.download(url, end.signal));
      end.signal.throwIfAborted();
      const recording = await this.#tools.decode(source, end.signal);
      this.#held.set(message, source);
      if (!end.signal.aborted) this.#start(recording, owner, end.signal);
    } catch (error) {
      if (end.signal.aborted) return;
      console.error('Failed to decode AMR audio:', error);
      this.stop();
    }
  }

  /** With an owner, only that one's sound. */
  stop(owner?: VoiceOwner): void {
    const turn = this.#turn;
    if (!turn || (owner && turn.owner !== owner)) return;
    this.#turn = undefined;
    turn.end.abort();
    turn.owner.onStatus('waiting');
  }

  #start(recording: Recording, owner: VoiceOwner, ended: AbortSignal): void {
    const timer = setInterval(() => owner.onProgress(recording.position(), recording.duration), TICK_MS);
    ended.addEventListener('abort', () => {
      clearInterval(timer);
      try {
        recording.stop();
      } catch {
        // It was silent already.
      }
    });
    owner.onStatus('playing');
    recording.play(() => {
      if (ended.aborted) return;
      this.stop();
      owner.onProgress(0, recording.duration);
    });
  }
}

function isAmr(source: Bytes | string): source is Bytes {
  return typeof source !== 'string' && String.fromCharCode(...source.subarray(0, 6)) === '#!AMR\n';
}

const decoderCode = lateCode(() => import('./amrPlayer'));

export const voicePlayerManager = new VoicePlayerManager({
  async download(url, signal) {
    if (!url) throw new Error('The message has no address');
    // The decoder's download runs beside that of the audio.
    decoderCode.retry();
    return readBounded(url, MAX_HELD_BYTES, { signal }).catch((failure) => {
      if (failure instanceof TooLargeError) return url;
      throw failure;
    });
  },
  // No browser plays AMR, whose decoder holds a whole recording at once.
  decode: async (source, signal) =>
    isAmr(source) ? (await decoderCode.load()).decodeAmr(source) : openAudio(source, signal),
});
