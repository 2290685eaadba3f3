import { expect, it } from 'vitest';
import { SAMPLE_SPACES } from '../sample/sampleIds';
import { serveSampleData } from '../testing/sampleService';

const { service, as } = serveSampleData();
const { acme, blueLab } = SAMPLE_SPACES;

it('answers each kind of invitation', async () => {
  const nora = await as('nora');
  const join = (invite_code: string) => nora.post('space/join', { invite_code });
  expect(await service().call(null, 'GET', 'space/invite/full-house')).toMatchObject({ member_count: 1, max_users: 1 });

  await expect(join('full-house')).rejects.toThrow('SPACE_FULL');
  await expect(join('made-up')).rejects.toMatchObject({ status: 404 });
  expect(await join('blue-ask')).toEqual({ status: 'NEED_APPROVAL', space_id: blueLab });
  expect(await join('blue-ask')).toMatchObject({ status: 'PENDING' });
  expect(await nora.get('space/my')).toEqual([]);

  await join('acme-open');
  await expect(join('acme-open')).rejects.toThrow('already');
  expect(await nora.get('space/my')).toMatchObject([{ space_id: acme, name: 'Acme', role: 0, member_count: 6 }]);
});

it('runs a space from its creation to its end', async () => {
  const [nora, bo] = [await as('nora'), await as('bo')];
  await expect(nora.post('space/create', { name: ' ' })).rejects.toMatchObject({ status: 400 });
  const path = `space/${(await nora.post('space/create', { name: 'Studio', join_mode: 0 })).space_id}`;
  const { invite_code, invite_url } = await nora.post(`${path}/invite`, {});
  expect(invite_url).toBe(`${service().origin}/join/${invite_code}`);

  await bo.post('space/join', { invite_code });
  await nora.put(`${path}/members/bo/role`, { role: 1 });
  await bo.put(path, { description: 'Ours' });
  expect(await nora.get(path)).toMatchObject({ name: 'Studio', description: 'Ours', role: 2 });
  expect(await nora.get(`${path}/members?page=2&limit=1`)).toMatchObject([{ uid: 'bo', role: 1 }]);
  await expect(nora.post(`${path}/leave`, {})).rejects.toMatchObject({ status: 400 });

  await nora.delete(path);
  expect(await bo.get('space/my')).toHaveLength(1);
  await expect(nora.post('space/join', { invite_code })).rejects.toMatchObject({ status: 404 });
});

it.each<[string, string, string, unknown?]>([
  ['nora', 'GET', '/members'],
  ['nora', 'POST', '/invite', {}],
  ['chen', 'PUT', '', { name: 'Mine' }],
  ['chen', 'POST', '/members/remove', { uids: ['liming'] }],
  ['bo', 'POST', '/members/remove', { uids: ['ann'] }],
  ['bo', 'PUT', '/members/bo/role', { role: 2 }],
  ['bo', 'DELETE', ''],
])('forbids %s to %s space/:id%s', async (uid, method, path, body) => {
  const call = service().call(await service().signIn(uid), method, `space/${acme}${path}`, body);
  await expect(call).rejects.toMatchObject({ status: 403 });
});

it("takes a removed member out of the space's groups", async () => {
  await (await as('bo')).post(`space/${acme}/members/remove`, { uids: ['liming'] });
  await expect((await as('liming')).history('design', 2)).rejects.toMatchObject({ status: 403 });
});
