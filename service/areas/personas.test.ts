/*
 * Covers the bot lists and the grants and scopes that a user attaches to a bot. Ann created the
 * sample's bot and acts as its owner, bo is a fellow member who must be refused or shown nothing,
 * and nora stands outside the space. The grant test is one sequence, whose last checks rest on
 * what the earlier calls left behind.
 */
import { expect, it } from 'vitest';
import { SAMPLE_SPACES } from '../sample/sampleIds';
import { serveSampleData } from '../testing/sampleService';

const { as } = serveSampleData();

/**
 * Checks the status only. The result is a promise and has to be awaited, or the test could end
 * before the check.
 */
const refused = (call: Promise<unknown>, status: number) => expect(call).rejects.toMatchObject({ status });

it('lists the bots of a space to its members, and as their own only those they have created or added', async () => {
  const [ann, bo, nora] = [await as('ann'), await as('bo'), await as('nora')];
  const helper = { uid: 'helper', name: 'Helper', creator_uid: 'ann' };

  expect(await ann.get('robot/my_bots')).toMatchObject([helper]);
  expect(await ann.get(`robot/my_bots?space_id=${SAMPLE_SPACES.blueLab}`)).toEqual([]);
  expect(await bo.get('robot/my_bots')).toEqual([]);
  expect(await bo.get(`robot/space_bots?space_id=${SAMPLE_SPACES.acme}`)).toMatchObject([helper]);
  await refused(nora.get(`robot/space_bots?space_id=${SAMPLE_SPACES.acme}`), 403);
});

it('grants only to a bot of one’s own, once, and keeps grants and scopes from everybody else', async () => {
  const [ann, bo] = [await as('ann'), await as('bo')];
  await refused(bo.post('obo/grants', { grantee_bot_uid: 'helper' }), 403);
  // Bo is a person, so even ann cannot make him the receiver of a grant.
  await refused(ann.post('obo/grants', { grantee_bot_uid: 'bo' }), 403);
  const { id } = await ann.post('obo/grants', { grantee_bot_uid: 'helper', persona_prompt: 'Be brief.' });
  await refused(ann.post('obo/grants', { grantee_bot_uid: 'helper' }), 409);

  const design = { grant_id: id, channel_id: 'design', channel_type: 2 };
  await ann.post('obo/scopes', design);
  // Posting the same channel again changes the existing scope; the list at the end therefore holds
  // one, switched off.
  const scope = await ann.post('obo/scopes', { ...design, enabled: false });
  await refused(ann.post('obo/scopes', { ...design, channel_id: 'unknown' }), 404);
  // Sends a single setting. The prompt and `active` must keep their values, as the list below
  // confirms.
  await ann.put(`obo/grants/${id}`, { global_enabled: 1 });

  expect(await bo.get('obo/grants')).toEqual([]);
  // A foreign grant is answered with 404, not 403.
  await refused(bo.get(`obo/grants/${id}/scopes`), 404);
  await refused(bo.put(`obo/grants/${id}`, { active: false }), 404);
  await refused(bo.post('obo/scopes', design), 404);
  await refused(bo.delete(`obo/scopes/${scope.id}`), 404);
  await refused(bo.delete(`obo/grants/${id}`), 404);

  // Read after all of bo's attempts, to show that none of them changed or deleted anything.
  expect(await ann.get('obo/grants')).toMatchObject([
    { persona_prompt: 'Be brief.', active: true, global_enabled: true },
  ]);
  expect(await ann.get(`obo/grants/${id}/scopes`)).toMatchObject([{ ...design, enabled: false }]);
});
