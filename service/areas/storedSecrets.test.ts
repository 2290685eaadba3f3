/*
 * Checks over HTTP that the value of a stored secret is not given back, that names are unique for
 * an owner, and that other users cannot reach it. A second test sends chat messages and looks in
 * the domain store to see when a secret counts as used. Both rely on the sample data, which
 * already holds a secret of ann's named Maps.
 */
import { expect, it } from 'vitest';
import { secretsOf } from '../domain/storedSecrets';
import { serveSampleData } from '../testing/sampleService';

const { as, service } = serveSampleData();

it('keeps a secret from everybody, its owner too, under a name of its own', async () => {
  const [ann, bo] = [await as('ann'), await as('bo')];
  const secret = { display_name: 'My  key', kind: 'llm', key: 'a-long-secret-value' };
  const created = await ann.post('manager/secrets', secret);
  const path = `manager/secrets/${created.secret_id}`;
  expect(created.last4).toBe('alue');
  // Looks at the stored records as well as the answer, so a readable value kept in the store would
  // fail too.
  expect(JSON.stringify([created, secretsOf(service().service, 'ann')])).not.toContain(secret.key);

  const duplicate = { status: 409, code: expect.stringContaining('duplicate') };
  // Trimmed, in one letter case and with the double space reduced to one, both names read "my
  // key".
  await expect(ann.post('manager/secrets', { ...secret, display_name: ' my KEY' })).rejects.toMatchObject(duplicate);
  await expect(ann.put(path, { display_name: 'maps' })).rejects.toMatchObject(duplicate);
  // Another user gets 404, the answer for an unknown id, and so does not learn that the secret
  // exists.
  await expect(bo.put(path, {})).rejects.toMatchObject({ status: 404 });
  await expect(bo.delete(path)).rejects.toMatchObject({ status: 404 });
  expect(await bo.get('manager/secrets')).toEqual({ items: [] });
  // A secret does not clash with its own name. With a value of five characters, the last four
  // would give nearly all of it away, so they are left out.
  expect(await ann.put(path, { display_name: 'my key', key: 'short' })).not.toHaveProperty('last4');
});

it('counts a secret as used when its owner names it to their own bot', async () => {
  const isUsedAfterTelling = async (channel_id: string) => {
    await service().message({
      from: 'ann',
      channel_id,
      channel_type: 1,
      payload: { type: 1, content: 'Use my maps key' },
    });
    return secretsOf(service().service, 'ann').some(({ name, lastUsedAt }) => name === 'Maps' && lastUsedAt);
  };
  // The order matters: the message to bo, a person, must leave the secret unused before the one to
  // the bot marks it. The other way round, the first mark would still be there.
  expect([await isUsedAfterTelling('bo'), await isUsedAfterTelling('helper')]).toEqual([false, true]);
});
