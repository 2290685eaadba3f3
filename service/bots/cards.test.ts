/*
 * Checks cards from both sides: what the service does with a submission, and what the pilot sends
 * when asked for a card. postCard puts a card into the ops group and answers a function that
 * submits to it as a given user, with defaults a test can override. Results are read from the
 * message's edit in the history, since a bot answers a submission only by editing.
 */
import { expect, it, vi } from 'vitest';
import type { JsonObject } from '@/imClient/frames';
import { SAMPLE_SPACES } from '../sample/sampleIds';
import { serveSampleData } from '../testing/sampleService';
import { text } from '../testing/testSocket';
import { accessCard, formCard } from './pilotCards';

const { service, as } = serveSampleData();

const OPS = { channel_id: 'ops', channel_type: 2 };

async function postCard(from: string, payload: JsonObject) {
  const { message_id } = await service().message({ from, ...OPS, payload });
  // The client token is the same by default, so a second call by one user on one card is a replay
  // unless the test changes it.
  return async (uid: string, more: JsonObject = {}) =>
    (await as(uid)).post('message/card/action', { ...OPS, message_id, action_id: 'send', client_token: 'a', ...more });
}

const newestEdit = async () => (await (await as('ivy')).history('ops', 2)).at(-1)?.message_extra;

it('takes a submission once, with the data of the stored card, and refuses an action that is gone', async () => {
  const submit = await postCard('pilot', accessCard());
  // The data claims "approve" though the deny button is pressed. The service must ignore it and
  // use what the stored card holds.
  const deny = { action_id: 'deny', inputs: { deny_reason: 'no' }, data: { decision: 'approve' } };

  expect(await submit('tom', deny)).toEqual({ accepted: true, replay: false });
  const edit = await newestEdit();
  expect(JSON.stringify(edit?.content_edit)).toMatch(/Received.*Decision: deny.*"deny_reason","value":"no"/);
  expect(await submit('tom', deny)).toEqual({ accepted: true, replay: true });
  // The replay must not have edited the card once more.
  expect(await newestEdit()).toEqual(edit);
  // The same client token from another user is no replay, as the caller is part of the key. The
  // card has been edited by now and the action is gone, hence 409.
  await expect(submit('uma', deny)).rejects.toMatchObject({ status: 409 });
});

it('refuses a stranger, a muted member, a person’s card, an unknown action and unsound inputs', async () => {
  const [toPilot, toTom] = [await postCard('pilot', formCard()), await postCard('tom', formCard())];
  // Mutes the ordinary members. Ivy may still write, so her requests get as far as the checks on
  // the card and its inputs.
  await (await as('ivy')).put('groups/ops/setting', { forbidden: 1 });

  await expect(toPilot('ann')).rejects.toMatchObject({ status: 403 });
  await expect(toPilot('uma')).rejects.toMatchObject({ status: 403 });
  await expect(toTom('ivy')).rejects.toMatchObject({ status: 403 });
  // The long title has 1366 characters of 3 bytes each: 4098 bytes against a limit of 4096.
  for (const flaw of [{ action_id: 'title' }, { inputs: { n: 1 } }, { inputs: { title: '字'.repeat(1366) } }]) {
    await expect(toPilot('ivy', flaw)).rejects.toMatchObject({ status: 400 });
  }
});

it('sends a kind of card that is switched off as text, and reports progress by edits', async () => {
  const ivy = await as('ivy', SAMPLE_SPACES.workshop);
  await ivy.put('robot/pilot/settings', { items: [{ key: 'bot.interaction_enabled', value: false }] });
  const socket = await ivy.connect();
  // One chat answers its questions one after the other, so the three answers can be compared in
  // the order of the commands.
  for (const command of ['/form', '/table', '/progress']) await socket.send('pilot', 1, text(command));

  await vi.waitFor(
    async () => {
      const answers = (await ivy.history('pilot', 1)).filter(({ from_uid }) => from_uid === 'pilot');
      // Only the form is turned into text, as the table isn't of the kind switched off. The
      // progress card keeps its first payload, "0 of 3", and the later steps appear in the edit;
      // any step from 1 to 3 will do.
      expect(answers.slice(-3)).toMatchObject([
        { payload: text(String(formCard().plain)) },
        { payload: { type: 17 } },
        {
          payload: { plain: '⏳ Deploying: 0 of 3' },
          message_extra: { content_edit: { plain: expect.stringMatching(/[1-3] of 3/) } },
        },
      ]);
    },
    { timeout: 10_000, interval: 20 },
  );
});
