/*
 * Checks how the persona list deals with overlapping loads and which bots it offers, with the REST
 * client's methods replaced by spies. The first test holds the replies back to answer them out of
 * order; the second gives fixed replies for each path.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { APIClient } from '@/framework/rest/apiClient';
import { resetApp, signInApp } from '@/framework/testing/testApp';
import { PersonaSettingsVM } from './PersonaSettingsVM';

afterEach(() => resetApp());

const grant = (active: boolean) => ({ id: 1, grantee_bot_uid: 'granted', active });

it('shares a running load, but not after a change, and drops the answer from before the change', async () => {
  const answers: ((reply: unknown) => void)[] = [];
  vi.spyOn(APIClient.shared, 'get').mockImplementation(() => new Promise((resolve) => answers.push(resolve)));
  vi.spyOn(APIClient.shared, 'put').mockResolvedValue(undefined);
  const vm = new PersonaSettingsVM();

  const loads = [vm.loadGrants(), vm.loadGrants()];
  expect(answers).toHaveLength(1);
  const update = vm.updateGrant(1, { active: true });
  // The reload starts only after the update has succeeded, some turns later, so the second request
  // has to be waited for.
  await expect.poll(() => answers).toHaveLength(2);
  answers[1]?.({ items: [grant(true)] });
  await update;
  // The older request is answered last and still says inactive, yet the grant must stay active.
  // The two replies also cover both accepted shapes, an object with `items` and a plain array.
  answers[0]?.([grant(false)]);
  await Promise.all(loads);

  expect(vm).toMatchObject({ grants: [grant(true)], loading: false });
});

it.each([
  ['space', false, ['First', 'nameless']],
  ['space', true, ['Second', 'nameless']],
  [undefined, false, ['First']],
])('offers the own bots without a grant, each once (space: %s, own list fails: %s)', async (spaceId, fails, names) => {
  const own = (uid: string, name?: string) => ({ uid, name, creator_uid: 'ann' });
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  vi.spyOn(APIClient.shared, 'get').mockImplementation(async (path) => {
    if (path === '/robot/space_bots') return [own('twice', 'Second'), own('nameless'), { uid: 'x', creator_uid: 'bo' }];
    if (fails) throw new Error('Offline');
    // `twice` is in both lists and the own one wins, `granted` already has a grant, and the null
    // and the empty uid are dropped.
    return [own('twice', 'First'), null, own('granted'), own('')];
  });
  signInApp({ uid: 'ann', token: 't', spaceId });
  const vm = new PersonaSettingsVM();
  vm.grants = [grant(true)];

  await vm.loadMyBots();
  expect(vm.myBots.map(({ name }) => name)).toEqual(names);
});
