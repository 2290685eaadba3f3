/*
 * Wraps the chat service's voice endpoints: recognition, its configuration, the user's context for
 * a space, the stored settings for a local recogniser, and documents. The methods hand on the API
 * client's promise, so a failure reaches the caller. Only the voice context is cached; the other
 * calls make a request each time.
 */
import { ZERuv } from '@/framework/app/ZERuv';
import { createAsyncCache } from '@/framework/requests/asyncCache';
import { apiPath } from '@/framework/rest/apiPath';
import { transcriptionForm, type Utterance } from './utterance';

/**
 * Milliseconds, so five minutes.
 */
const VOICE_CONTEXT_CACHE_TTL = 300_000;
const VOICE_CONTEXT_TIMEOUT = 3000;

export interface VoiceConfig {
  /** The service recognises speech. */
  enabled?: boolean;
  /** Bytes; 0 is no limit. */
  max_file_size?: number;
  /** Seconds. */
  max_duration?: number | null;
  feedback_url?: string;
}

export interface ServerLocalVoiceConfig {
  enabled?: boolean;
  timeout_ms?: number;
  probe_url?: string;
  transcribe_url?: string;
}

interface VoiceContextResponse {
  has_context?: boolean;
  context?: string;
}

/** The chat service's speech recognition. */
export class VoiceService {
  static readonly shared = new VoiceService();

  /** By space. */
  readonly #contexts = createAsyncCache<VoiceContextResponse>({ ttlMs: VOICE_CONTEXT_CACHE_TTL });

  getConfig(): Promise<VoiceConfig> {
    return ZERuv.apiClient.get('voice/config');
  }

  /**
   * Unlike LocalModelService, which turns a failure into undefined, this lets it through to the
   * caller.
   */
  transcribe(
    utterance: Utterance,
    allowFeedback: boolean,
    signal?: AbortSignal,
  ): Promise<{ text?: string; request_id?: string }> {
    // The form leaves out only undefined and empty strings, so a channel type of 0 and a refusal
    // of feedback are still sent, as "0" and "false".
    const form = transcriptionForm(utterance, { channel_type: utterance.channelType, allow_feedback: allowFeedback });
    return ZERuv.apiClient.post('voice/transcribe', form, { signal });
  }

  /** The user's own words and names in a space. A transcription waits for it, so it fails rather than be late. */
  getVoiceContext(spaceId: string): Promise<VoiceContextResponse> {
    const options = { param: { space_id: spaceId }, timeout: VOICE_CONTEXT_TIMEOUT };
    // The space is both the cache key and the request's parameter; the two have to agree, or one
    // space would be given the context of another.
    return this.#contexts.get(spaceId, () => ZERuv.apiClient.get('voice/context', options));
  }

  /**
   * Needed after the context has changed, since otherwise the old one may be served until its five
   * minutes are over.
   */
  clearVoiceContextCache(spaceId?: string): void {
    this.#contexts.invalidate(spaceId);
  }

  getLocalConfig(): Promise<ServerLocalVoiceConfig | undefined> {
    return ZERuv.apiClient.get('voice/local-config');
  }

  putLocalConfig(config: ServerLocalVoiceConfig): Promise<unknown> {
    return ZERuv.apiClient.put('voice/local-config', config);
  }

  deleteLocalConfig(): Promise<unknown> {
    return ZERuv.apiClient.delete('voice/local-config');
  }

  resetLocalConfig(config: ServerLocalVoiceConfig): Promise<unknown> {
    return ZERuv.apiClient.post('voice/local-config/reset', config);
  }
}

/** Its content is HTML from outside. */
export function getDocument(id: string): Promise<{ content?: string } | undefined> {
  return ZERuv.apiClient.get(apiPath`voice/document/${id}`);
}
