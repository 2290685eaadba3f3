import { lateCode } from '@/framework/late/lateCode';

const TICK_MS = 200;

/** Decoded audio. Times are in seconds. */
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
  download(url: string, signal: AbortSignal): Promise<ArrayBuffer>;
  decode(bytes: ArrayBuffer): Promise<Recording>;
}

/** Plays one voice message at a time: each start ends whatever plays or downloads. */
export class VoicePlayerManager {
  readonly #tools: VoiceTools;
  /** Audio that has proved playable, for as long as its message lives. */
  readonly #held = new WeakMap<object, ArrayBuffer>();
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
      const bytes = held ?? (await this.#tools.download(url, end.signal));
      end.signal.throwIfAborted();
      const recording = await this.#tools.decode(bytes);
      this.#held.set(message, bytes);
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

const decoderCode = lateCode(() => import('./amrPlayer'));

export const voicePlayerManager = new VoicePlayerManager({
  async download(url, signal) {
    if (!url) throw new Error('The message has no address');
    // The decoder's download runs beside that of the audio.
    decoderCode.retry();
    const answer = await fetch(url, { signal });
    if (!answer.ok) throw new Error(`The audio was answered with ${answer.status}`);
    return answer.arrayBuffer();
  },
  decode: async (bytes) => (await decoderCode.load()).decodeAmr(bytes),
});
