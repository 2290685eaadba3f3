/*
 * Runs webhooks end to end over HTTP against a service with sample data. Members create and change
 * webhooks through the signed-in client, push then calls the returned address without signing in,
 * and newest reads back what reached the room. The checks look at the last entry of a list or
 * history, so what the sample data put there before doesn't matter.
 */
import { expect, it, vi } from 'vitest';
import type { JsonObject } from '@/imClient/frames';
import { createUser } from '../domain/users';
import { serveSampleData } from '../testing/sampleService';

const { service, as } = serveSampleData();

const OPS = 'groups/ops/incoming-webhooks';

interface Created {
  webhook_id: string;
  token: string;
  url: string;
  urls: Record<string, string>;
}

const create = async (uid: string, fields: JsonObject = {}, list = OPS) => (await as(uid)).post<Created>(list, fields);

/**
 * Answers only the status, since the tests read the effect of a push from the room. The path comes
 * from the service's own answer, so a wrong address in it fails here too.
 */
async function push(path: string | undefined, body: unknown = { content: 'Hi' }, headers = {}): Promise<number> {
  return (await fetch(service().origin + path, { method: 'POST', body: JSON.stringify(body), headers })).status;
}

const newest = async (channel = 'ops', type = 2) => (await (await as('uma')).history(channel, type)).at(-1);

it('posts with the webhook’s name and mentions, and counts the call', async () => {
  const hook = await create('ivy', { name: 'Builds', mention_uids: ['tom'], allow_mention_all: true });
  // The push route is registered under two roots. The answer names the first, so swapping the word
  // tries the second.
  expect(await push(hook.url.replace('incoming-webhooks', 'webhooks'))).toBe(200);

  expect(await newest()).toMatchObject({
    from_uid: `iwh_${hook.webhook_id}`,
    payload: {
      content: 'Hi @Tom Hale @所有人',
      from: { kind: 'webhook', name: 'Builds' },
      mention: { uids: ['tom'], humans: 1, entities: [{ uid: 'tom', offset: 3, length: 9 }] },
    },
  });
  const { list } = await (await as('uma')).get<{ list: JsonObject[] }>(OPS);
  expect(list.at(-1)).toMatchObject({ name: 'Builds', call_count: 1 });
  // The webhook was given no avatar, so the picture is expected to show the first letter of
  // "Builds".
  expect(await (await fetch(`${service().apiUrl}users/iwh_${hook.webhook_id}/avatar`)).text()).toContain('>B<');
});

it('makes one line of each adapter’s body, in the thread that it belongs to', async () => {
  const { urls, token } = await create('tom', {}, 'groups/ops/threads/deploys/incoming-webhooks');
  // Neither sender nor pusher is named, so that part drops out of the line, and only the first
  // line of the commit message is kept.
  const commit = { repository: { full_name: 'a/b' }, ref: 'main', head_commit: { message: 'Mend\n\nAt length' } };
  const merge = { object_kind: 'merge_request', user: { name: 'Tom' }, object_attributes: { title: 'Map' } };
  const cases: [string, JsonObject, string][] = [
    ['github', commit, 'a/b · push main · Mend'],
    ['gitlab', merge, 'Tom · merge_request · Map'],
    ['wecom', { msgtype: 'text', text: { content: 'One' } }, 'One'],
    ['feishu', { msg_type: 'text', content: { text: 'Two' } }, 'Two'],
    ['multica', { event: 'issue.updated', issue: { identifier: 'T-1', status: 'done' } }, 'T-1 · issue.updated done'],
  ];
  for (const [adapter, body, line] of cases) {
    // Both headers go to every adapter; only the GitHub and GitLab ones read them.
    await push(urls[adapter], body, { 'x-github-event': 'push', 'x-gitlab-token': token });
    expect((await newest('ops____deploys', 5))?.payload?.content).toBe(line);
  }
  // In turn: GitLab without its token header, a WeCom body with no text at either path, and an
  // adapter that isn't in the map.
  expect([await push(urls.gitlab, merge), await push(urls.wecom, {}), await push(`${urls.native}/x`)]).toEqual([
    403, 400, 404,
  ]);
});

it('ends an address with a reset, a switch or a deletion, and keeps its token nowhere', async () => {
  const tom = await as('tom');
  const hook = await create('tom');
  const item = `${OPS}/${hook.webhook_id}`;
  const log = vi.spyOn(service().service, 'log').mockImplementation(() => {});
  // A GET on the push address, made while log is replaced, so that the test sees what the service
  // writes about an address with a token in it.
  await fetch(service().origin + hook.url);
  const kept = [await tom.get(OPS), [...service().service.store.table('webhooks', true)], log.mock.calls];
  // Without a logged call, the search for the token below would prove nothing about the log.
  expect(log).toHaveBeenCalled();
  expect(JSON.stringify(kept)).not.toContain(hook.token);
  log.mockRestore();

  const { url } = await tom.post<Created>(`${item}/regenerate`);
  // A new token ends the old address at once. Further down, a webhook that is switched off answers
  // 403, while a deleted one answers 404 like an unknown address.
  expect([await push(hook.url), await push(url)]).toEqual([404, 200]);
  await tom.put(item, { status: 0 });
  expect(await push(url)).toBe(403);
  await tom.delete(item);
  expect(await push(url)).toBe(404);
});

it('lets only its creator and those who run the group change a webhook', async () => {
  const [ivy, tom, uma] = [await as('ivy'), await as('tom'), await as('uma')];
  const { webhook_id } = await create('tom');
  const item = `${OPS}/${webhook_id}`;
  const avatar = 'https://example.test/a.png';
  // Functions rather than promises, so that each request starts only when the loop below awaits
  // it.
  const refusals: [() => Promise<unknown>, number][] = [
    [() => create('ann'), 403],
    [() => uma.put(item, { name: 'Mine' }), 403],
    [() => uma.post(`${item}/regenerate`), 403],
    [() => tom.put(item, { avatar }), 403],
    [() => tom.put(item, { name: 'Half', mention_uids: ['ann'] }), 400],
    [() => ivy.put(item, { avatar: 'javascript:alert(1)' }), 400],
    [() => ivy.delete(`groups/room-01/incoming-webhooks/${webhook_id}`), 404],
  ];
  for (const [call, status] of refusals) await expect(call()).rejects.toMatchObject({ status });

  await ivy.put(item, { avatar });
  const { list } = await uma.get<{ list: JsonObject[] }>(OPS);
  // The name is still the default one: the change to "Half" was refused for its mention_uids, and
  // must not have been applied in part.
  expect(list.at(-1)).toMatchObject({ avatar, name: expect.stringMatching(/^Webhook-/) });
});

// Posts of a webhook carry the uid iwh_ followed by its id, so a user with that prefix would look
// like one.
it('gives no user a name that clients would take for a webhook’s', () => {
  expect(() => createUser(service().service, { uid: 'iwh_me', name: 'Me' })).toThrow('username');
});
