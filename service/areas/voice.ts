/*
 * Serves speech recognition, its documents and settings, and the feedback on it. Uploads pass
 * through one reader that limits the size, checks the format and separates the audio from the
 * texts. Settings for a local server are stored for each user and fall back to the recogniser's
 * own until something is stored. The recogniser is shared state: its config steers the checks, and
 * it keeps the texts of the latest transcription.
 */
import type { JsonObject } from '@/imClient/frames';
import { invalid, notFound, Refusal } from '../domain/Refusal';
import { randomId } from '../domain/secrets';
import {
  changeSpaceSetting,
  keepFeedback,
  localVoiceConfigs,
  recognise,
  recogniserOf,
  SPACE_SWITCHES,
  spaceSettingOf,
  voiceContextOf,
  voiceDocuments,
} from '../domain/voice';
import { type Api, type Call, languageOf, type OpenCall } from '../http/api';
import { Fields } from '../http/Fields';
import { readForm, tooLarge } from '../http/requestBody';
import { rowKey } from '../store/table';

/** Room for the texts beside a recording. */
const MAX_TEXT_BYTES = 256 * 1024;
const MAX_ADDRESS_LENGTH = 2000;

/** WebM and MP4, by their first bytes as hexadecimal digits. */
const AUDIO_START = /^1a45dfa3|^.{8}66747970/;

export function voiceRoutes(api: Api): void {
  api.get('voice/config', ({ service, origin }) => ({
    ...recogniserOf(service).config,
    feedback_url: `${origin}/v1/voice/feedback`,
  }));

  api.post('voice/transcribe', async (call) => {
    const recogniser = recogniserOf(call.service);
    // The recording is read before the switch is checked, so a bad one gets its own refusal even
    // while recognition is off.
    const { audio, texts } = await recordingIn(call);
    if (!recogniser.config.enabled)
      throw new Refusal(400, 'err.server.voice.disabled', '语音识别未开启', 'Speech recognition is off.');
    // In this mode the text to edit is required. Otherwise undefined tells recognise that there is
    // only a recording to answer.
    const textToEdit = texts.optionalText('mode') === 'edit_only' ? texts.text('context_text') : undefined;
    recogniser.transcription = texts.all;
    return { text: recognise(call.service, audio.size, textToEdit), request_id: randomId() };
  });

  api.get('voice/context', ({ service, uid, query }) => {
    const context = voiceContextOf(service, uid, query.text('space_id'));
    return { has_context: context !== '', context };
  });

  api.get('voice/document/:id', ({ service, param, http }) => {
    // Documents are stored for each id and language together, so an id without a text in the
    // caller's language is not found.
    const content = voiceDocuments(service).get(rowKey(param('id'), languageOf(http)));
    if (content === undefined) throw notFound('document');
    return { content };
  });

  api.get('voice/local-config', localConfigOf);
  // The present settings fill in for whatever the body leaves out.
  api.put('voice/local-config', (call) => storeLocalConfig(call, localConfigOf(call)));
  // With nothing to fall back on, earlier values are dropped, yet an entry remains. Deleting
  // removes the entry, and the recogniser's settings apply again.
  api.post('voice/local-config/reset', (call) => storeLocalConfig(call, {}));
  api.delete('voice/local-config', ({ service, uid }) => void localVoiceConfigs(service).delete(uid));

  api.open.post('voice/feedback/local', async (call) => {
    const { texts } = await recordingIn(call);
    // The kind comes last, so metadata with a kind of its own cannot replace it.
    keepFeedback(call.service, { ...metadataIn(texts), kind: 'local' });
  });
  api.open.post('voice/feedback/final', ({ service, body }) => keepFeedback(service, { ...body.all, kind: 'final' }), {
    maxBodyBytes: MAX_TEXT_BYTES,
  });

  api.get('user/space/setting', ({ service, uid, query }) => spaceSettingOf(service, uid, query.text('space_id')));
  api.put('user/space/setting', ({ service, uid, query, body }) => {
    // Only known switches that are present in the body are passed on. Others keep their value, and
    // unknown fields are ignored.
    const changes = SPACE_SWITCHES.filter((name) => body.has(name)).map((name) => [name, body.optionalFlag(name)]);
    changeSpaceSetting(service, uid, query.text('space_id'), Object.fromEntries(changes));
  });
}

async function recordingIn({ service, http }: OpenCall) {
  // A limit of 0 or none at all means no limit, which is why this is || and not ??.
  const maxBytes = recogniserOf(service).config.max_file_size || Number.POSITIVE_INFINITY;
  // The whole form may be larger than the audio by the room for texts: a limit of 2000 admits 2000
  // + 262,144 bytes. The audio alone is measured again below, because it could have used up that
  // room.
  const form = await readForm(http, maxBytes + MAX_TEXT_BYTES);
  const audio = form.get('audio');
  // A plain text field named audio arrives as a string and is refused like a missing one.
  if (!audio || typeof audio === 'string') throw invalid('audio');
  if (audio.size > maxBytes) throw tooLarge(maxBytes);
  // Eight bytes give sixteen digits, just enough for the MP4 pattern, which skips eight digits and
  // compares the next eight.
  if (!AUDIO_START.test(Buffer.from(await audio.slice(0, 8).arrayBuffer()).toString('hex')))
    throw new Refusal(400, 'err.server.voice.bad_audio', '不支持的音频格式', 'This audio format is not supported.');
  // Files are left out of the texts. If a name occurs twice, the last value stays.
  return { audio, texts: new Fields(Object.fromEntries([...form].filter(([, value]) => typeof value === 'string'))) };
}

function metadataIn(texts: Fields): JsonObject {
  try {
    // Missing metadata, broken JSON and a value that Fields rejects all end in the same refusal.
    return new Fields(JSON.parse(texts.text('metadata'))).all;
  } catch {
    throw invalid('metadata');
  }
}

function localConfigOf({ service, uid }: Call): JsonObject {
  return localVoiceConfigs(service).get(uid) ?? recogniserOf(service).localConfig;
}

function storeLocalConfig({ service, uid, body }: Call, before: JsonObject): void {
  // Replaces the whole entry. Fields missing from both the body and the earlier settings are
  // stored as undefined.
  localVoiceConfigs(service).set(uid, {
    enabled: body.has('enabled') ? body.optionalFlag('enabled') === 1 : before.enabled,
    timeout_ms: body.optionalCount('timeout_ms') ?? before.timeout_ms,
    probe_url: body.optionalText('probe_url', MAX_ADDRESS_LENGTH) ?? before.probe_url,
    transcribe_url: body.optionalText('transcribe_url', MAX_ADDRESS_LENGTH) ?? before.transcribe_url,
  });
}
