import type { Utterance } from './utterance';

/** After this long, a message is no longer the correction of a dictation. */
const EXPIRE_MS = 120_000;

export type VoiceFeedbackEntry = { utteranceId: string; modelText: string; scene: string } & (
  | { source: 'remote'; requestId?: string }
  | { source: 'local'; model: string; utterance: Utterance }
);

/**
 * Tells the makers of the recogniser what it understood and what the user sent in the end. It runs only in a space
 * where the user has agreed. Its requests carry no token, and nobody hears of their failure.
 */
export class VoiceFeedback {
  static readonly shared = new VoiceFeedback();

  readonly #pending = new Map<string, { body: object; recordedAt: number }>();
  #address = '';
  #uploads = new AbortController();

  enable(address: string): void {
    this.#address = address.replace(/\/+$/, '');
  }

  disable(): void {
    this.#address = '';
    this.#pending.clear();
    this.#uploads.abort();
    this.#uploads = new AbortController();
  }

  onTranscribeResult(entry: VoiceFeedbackEntry): void {
    if (!this.#address) return;
    const { utteranceId: utterance_id, modelText: model_text, source, scene } = entry;
    const request_id = (entry.source === 'remote' && entry.requestId) || '';
    this.#dropExpired();
    this.#pending.set(utterance_id, {
      body: { utterance_id, model_text, source, request_id, scene },
      recordedAt: Date.now(),
    });
    // The service has not heard this recording.
    if (entry.source === 'local') this.#upload('local', { body: localForm(entry) });
  }

  submitAll(userText: string): void {
    this.#dropExpired();
    for (const { body } of this.#pending.values()) {
      const json = JSON.stringify({ ...body, user_text: userText, ts: Date.now() });
      this.#upload('final', { body: json, headers: { 'Content-Type': 'application/json' } });
    }
    this.#pending.clear();
  }

  #dropExpired(): void {
    for (const [id, { recordedAt }] of this.#pending) if (Date.now() - recordedAt > EXPIRE_MS) this.#pending.delete(id);
  }

  #upload(path: string, request: RequestInit): void {
    fetch(`${this.#address}/${path}`, { ...request, method: 'POST', signal: this.#uploads.signal }).catch(() => {});
  }
}

function localForm({ utteranceId, modelText, scene, model, utterance }: VoiceFeedbackEntry & { source: 'local' }) {
  const metadata = {
    utterance_id: utteranceId,
    text: modelText,
    source: 'local',
    scene,
    context_text: utterance.contextText ?? '',
    chat_context: utterance.chatContext ?? '',
    personal_context: utterance.personalContext ?? '',
    member_context: utterance.memberContext ?? '',
    self_name: utterance.selfName ?? '',
    mode: utterance.mode,
    channel_type: utterance.channelType ?? 0,
    model,
    allow_feedback: true,
  };
  const form = new FormData();
  form.append('audio', utterance.audio, `${utteranceId}.webm`);
  form.append('metadata', JSON.stringify(metadata));
  return form;
}
