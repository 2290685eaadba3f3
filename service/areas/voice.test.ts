/*
 * Tests speech input over HTTP: which recordings are answered or refused, what is kept of
 * feedback, and that settings stay apart by user and by space. Recordings go through a helper that
 * posts a real form, since the service reads them as multipart uploads.
 */
import { expect, it } from 'vitest';
import { SAMPLE_SPACES } from '../sample/sampleIds';
import { serveSampleData } from '../testing/sampleService';

const { as, service } = serveSampleData();

/**
 * Four bytes that pass the check for WebM, then zeros: 2052 bytes in all, shown as 2 KB and just
 * above the limit of 2000 used below.
 */
const WEBM = Buffer.concat([Buffer.from('1a45dfa3', 'hex'), Buffer.alloc(2048)]);

/**
 * Returns the text on success and the status otherwise, so that one column of the table can hold
 * both outcomes.
 */
async function upload(path: string, audio: Buffer<ArrayBuffer> | undefined, texts: Record<string, string>, token = '') {
  const body = new FormData();
  if (audio) body.append('audio', new Blob([audio]), 'recording.webm');
  for (const [name, text] of Object.entries(texts)) body.append(name, text);
  const response = await fetch(service().apiUrl + path, { method: 'POST', headers: { token }, body });
  return response.ok ? (await response.json()).text : response.status;
}

it.each([
  [WEBM, {}, {}, '[Recording, 2 KB]'],
  [WEBM, { mode: 'edit_only', context_text: ' fix  that' }, {}, 'Fix that.'],
  [WEBM, { mode: 'edit_only' }, {}, 400],
  [WEBM, {}, { enabled: false }, 400],
  [WEBM, {}, { max_file_size: 2000 }, 413],
  [Buffer.from('RIFF....WAVE'), {}, {}, 400],
  [undefined, {}, {}, 400],
])('answers or refuses recording %#', async (audio, texts, config, answer) => {
  // The settings must be in place before the upload, as the size limit is read when the request
  // arrives.
  await service().voice({ config });
  expect(await upload('voice/transcribe', audio, texts, (await as('ann')).session.token)).toBe(answer);
});

it('takes feedback without a login, and keeps no audio', async () => {
  // No token is given, so the upload goes out with an empty one. The exact comparison below would
  // fail if anything of the audio were kept beside the text.
  await upload('voice/feedback/local', WEBM, { metadata: '{"text":"hi"}' });
  expect((await service().voiceReceived()).feedback).toEqual([{ kind: 'local', text: 'hi' }]);
});

it('keeps the switches, the context and the local server for each user apart', async () => {
  const [ann, bo, nora] = [await as('ann'), await as('bo'), await as('nora')];
  const acme = `?space_id=${SAMPLE_SPACES.acme}`;
  await ann.put(`user/space/setting${acme}`, { voice_input_enabled: 1 });
  // Sent separately from the first switch, to show that a change leaves the other switches alone.
  await ann.put(`user/space/setting${acme}`, { voice_feedback_on: 1 });
  await ann.put('voice/local-config', { enabled: true });
  // A switch takes no 2, and the refused call must leave the stored 1 in place.
  await expect(ann.put(`user/space/setting${acme}`, { voice_feedback_on: 2 })).rejects.toMatchObject({ status: 400 });

  expect(Object.values(await ann.get(`user/space/setting${acme}`))).toEqual([1, 1, 0]);
  expect(Object.values(await ann.get(`user/space/setting?space_id=${SAMPLE_SPACES.blueLab}`))).toEqual([0, 0, 0]);
  expect(Object.values(await bo.get(`user/space/setting${acme}`))).toEqual([0, 0, 0]);
  // Ann set only one field, and fields left undefined vanish in JSON. Bo has stored nothing and
  // gets the default.
  expect([await ann.get('voice/local-config'), await bo.get('voice/local-config')]).toEqual([{ enabled: true }, {}]);
  for (const path of ['user/space/setting', 'voice/context'])
    await expect(nora.get(path + acme)).rejects.toMatchObject({ status: 403 });
});
