/** What is said is either added to the text, or is an instruction how to rewrite it. */
export type VoiceMode = 'append_only' | 'edit_only';

/** What a conversation tells the recogniser, so that it knows the names that may be spoken. */
export interface VoiceChatContext {
  chatContext?: string;
  memberContext?: string;
  selfName?: string;
  channelType?: number;
}

/** A recording, with everything that helps to understand it. */
export interface Utterance extends VoiceChatContext {
  audio: Blob;
  mode: VoiceMode;
  /** The text to rewrite. */
  contextText?: string;
  personalContext?: string;
}

/** The form that both recognisers take. `more` is for the service; whatever is empty is left out. */
export function transcriptionForm(utterance: Utterance, more?: Record<string, number | boolean | undefined>): FormData {
  const form = new FormData();
  form.append('audio', utterance.audio, utterance.audio.type.includes('mp4') ? 'recording.mp4' : 'recording.webm');
  const fields = {
    context_text: utterance.contextText,
    chat_context: utterance.chatContext,
    personal_context: utterance.personalContext,
    member_context: utterance.memberContext,
    mode: utterance.mode,
    ...more,
    self_name: utterance.selfName,
  };
  for (const [name, value] of Object.entries(fields)) {
    if (value !== undefined && value !== '') form.append(name, String(value));
  }
  return form;
}
