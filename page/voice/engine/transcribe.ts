import { generateUUID } from '@/framework/app/deviceIdentity';
import type { Utterance } from '../clients/utterance';
import type { VoiceRuntime } from './voiceRuntime';

const SCENE = 'chat';

/** A text, which may be empty, or the reason why nobody could be asked for one. */
type Transcription = { text: string } | { failure: 'localTranscriptionFailed' | 'unavailable' };

/** Asks the local server, then the service. Rejects when the service fails or the signal fires. */
export async function transcribe(
  runtime: VoiceRuntime,
  utterance: Utterance,
  signal: AbortSignal,
): Promise<Transcription> {
  const { local, service, feedback } = runtime;
  const entry = { utteranceId: generateUUID(), scene: SCENE };

  const heard = await local.transcribe(utterance, signal);
  signal.throwIfAborted();
  if (heard) {
    feedback.onTranscribeResult({ ...entry, source: 'local', modelText: heard.text, model: heard.m, utterance });
    return { text: heard.text };
  }
  if (!runtime.config.enabled) return { failure: local.isInUse ? 'localTranscriptionFailed' : 'unavailable' };

  const { text, request_id } = await service.transcribe(utterance, runtime.allowsFeedback, signal);
  signal.throwIfAborted();
  if (text) feedback.onTranscribeResult({ ...entry, source: 'remote', modelText: text, requestId: request_id });
  return { text: text ?? '' };
}
