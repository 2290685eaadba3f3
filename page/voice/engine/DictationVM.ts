import { subscribeBus } from '@/framework/app/bus';
import { ZERuv } from '@/framework/app/ZERuv';
import { beginDeed, type Complain } from '@/framework/controls/deed';
import { t } from '@/framework/text/i18n';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import { subscribeSpaceEntered } from '@/im/spaces/subscribeSpaceEntered';
import type { VoiceChatContext, VoiceMode } from '../clients/utterance';
import { voiceSettingsStore } from '../settings/voiceSettingsStore';
import { followComposition } from './composition';
import { type Recording, startRecorder } from './recorder';
import { transcribe } from './transcribe';
import { type VoiceRuntime, voiceRuntime } from './voiceRuntime';

const SHORTEST_SPEECH_MS = 1000;
const SHORTEST_LIMIT_S = 5;
const DEFAULT_LIMIT_S = 60;

/** "opening": the microphone has been asked for. */
export type DictationPhase = 'idle' | 'opening' | 'recording' | 'transcribing';

export const DICTATION_FAILED = 'base.voiceInput.error.genericFailure';

export interface DictationRequest {
  mode: VoiceMode;
  /** The text to rewrite. It is taken at the start, so that it goes with the recording however that ends. */
  contextText?: string;
  getChatContext?(): Promise<VoiceChatContext> | VoiceChatContext;
  onStarted?(): void;
  onTranscribed(text: string): void;
  onMicrophoneError?(error: unknown): void;
}

/** One dictation at a time, from the microphone to the text. */
export class DictationVM extends ProviderListener {
  phase: DictationPhase = 'idle';
  /** Of the latest attempt. */
  mode: VoiceMode = 'append_only';

  readonly runtime: VoiceRuntime;
  #attempt?: AbortController;
  #recording?: Recording;
  #stops: (() => void)[] = [];

  constructor(runtime = voiceRuntime) {
    super();
    this.runtime = runtime;
  }

  override didMount(): void {
    this.#stops = [
      this.runtime.addListener(() => this.notifyListener()),
      this.runtime.attach(),
      voiceSettingsStore.subscribe(({ enabled }) => (enabled ? this.notifyListener() : this.cancel())),
      subscribeSpaceEntered(() => this.cancel()),
      subscribeBus('vz:auth-state-changed', () => this.cancel()),
    ];
  }

  override didUnMount(): void {
    for (const stop of this.#stops.splice(0)) stop();
    this.cancel();
  }

  /** Ignored while an attempt runs. */
  start(request: DictationRequest): void {
    if (this.#attempt) return;
    const attempt = new AbortController();
    this.#attempt = attempt;
    const complain = beginDeed(DICTATION_FAILED);
    this.mode = request.mode;
    // Whether the recording may serve as feedback is known by its end.
    this.runtime.follow();
    this.#enter('opening');
    void this.#dictate(request, attempt.signal, complain).finally(() => this.#attempt === attempt && this.cancel());
  }

  /** Ends the recording and has it transcribed. Once that is under way, only a cancel drops it. */
  stop(): void {
    if (this.phase === 'opening') this.cancel();
    else this.#recording?.stop();
  }

  cancel(): void {
    this.#attempt?.abort();
    this.#attempt = undefined;
    this.#recording = undefined;
    this.#enter('idle');
  }

  async #dictate(request: DictationRequest, signal: AbortSignal, complain: Complain): Promise<void> {
    const whenComposed = followComposition(signal);
    const personalContext = this.#personalContext();
    const audio = await this.#record(request, signal, complain);
    if (!audio || signal.aborted) return;

    this.#enter('transcribing');
    try {
      const { mode, contextText } = request;
      const [personal, chat] = await Promise.all([personalContext, chatContextOf(request)]);
      signal.throwIfAborted();
      const utterance = { ...chat, audio, mode, contextText, personalContext: personal };
      const result = await transcribe(this.runtime, utterance, signal);
      await whenComposed();
      signal.throwIfAborted();
      if ('failure' in result) complain(t(`base.voiceInput.error.${result.failure}`));
      else if (result.text) request.onTranscribed(result.text);
    } catch {
      if (!signal.aborted) complain(t('base.voiceInput.error.transcriptionFailedRetry'));
    }
  }

  /** The recording, if it is worth sending. */
  async #record(request: DictationRequest, signal: AbortSignal, complain: Complain): Promise<Blob | undefined> {
    const recording = await startRecorder(signal).catch((error) => {
      if (!signal.aborted) request.onMicrophoneError?.(error);
    });
    if (!recording || signal.aborted) return undefined;

    const { max_duration, max_file_size } = this.runtime.config;
    const limit = setTimeout(recording.stop, Math.max(SHORTEST_LIMIT_S, max_duration ?? DEFAULT_LIMIT_S) * 1000);
    const startedAt = Date.now();
    this.#recording = recording;
    this.#enter('recording');
    request.onStarted?.();
    const audio = await recording.audio;
    clearTimeout(limit);

    if (signal.aborted) return undefined;
    if (Date.now() - startedAt < SHORTEST_SPEECH_MS) complain(t('base.voiceInput.error.noSpeech'), { tone: 'warning' });
    else if (max_file_size && audio.size > max_file_size) complain(t('base.voiceInput.error.fileTooLarge'));
    else return audio;
    return undefined;
  }

  /** Asked for at the start, so that it is there by the end of the recording. */
  async #personalContext(): Promise<string | undefined> {
    const spaceId = ZERuv.shared.currentSpaceId;
    const reply = spaceId ? await this.runtime.service.getVoiceContext(spaceId).catch(() => undefined) : undefined;
    return reply?.has_context === true ? reply.context : undefined;
  }

  #enter(phase: DictationPhase): void {
    this.phase = phase;
    this.notifyListener();
  }
}

/** It only helps with names, so what was said isn't lost over it. */
async function chatContextOf({ getChatContext }: DictationRequest): Promise<VoiceChatContext | undefined> {
  try {
    return await getChatContext?.();
  } catch {
    return undefined;
  }
}
