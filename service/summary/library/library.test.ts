/*
 * Runs the library's routes against a service filled with sample data, each test through the
 * sessions of one or more sample users. The tests cover templates, shares, chat candidates and
 * documents, and lean on exact sample contents such as ids, names and totals. A change to the
 * samples can therefore break the numbers expected here. Within a test the order of calls matters,
 * because later expectations count what earlier calls stored.
 */
import { expect, it } from 'vitest';
import type { JsonObject } from '@/imClient/frames';
import { SAMPLE_SPACES } from '../../sample/sampleIds';
import { serveSampleData } from '../../testing/sampleService';

const { service, as } = serveSampleData();

/**
 * Signs the user in to a space and returns a function that puts the summary prefix before the path
 * and unwraps `data` from the answer. A refused call rejects, which the tests check by `status`.
 */
async function callAs(uid: string, spaceId: string = SAMPLE_SPACES.acme) {
  const { session } = await as(uid, spaceId);
  return async <T = JsonObject>(method: string, path: string, body?: JsonObject): Promise<T> =>
    (await service().callAt<{ data: T }>(session, method, `/summary/api/v1/${path}`, body)).data;
}

it('keeps a user’s own templates and wordings of the presets', async () => {
  const [ann, bo] = [await callAs('ann'), await callAs('bo')];
  const list = async (call: typeof ann) =>
    (await call<{ templates: JsonObject[]; custom_template_limit: number }>('GET', 'summary-templates')).templates;
  const fields = { label: 'Mine', description: 'As I like it' };
  // The eight presets and nothing of her own yet.
  expect(await list(ann)).toHaveLength(8);

  const { template: own } = await ann<{ template: JsonObject }>('POST', 'summary-templates/my', fields);
  expect(own).toMatchObject({ ...fields, is_custom: true, version: 1 });
  const preset = await ann('PUT', 'summary-templates/okr_alignment/my', fields);
  expect(preset).toMatchObject({ template: { ...fields, is_custom: false, is_overridden: true, icon: 'ListChecks' } });
  // One is her own template, the other the preset that she reworded. The reworded one replaces its
  // preset in the list instead of adding an entry.
  expect((await list(ann)).filter(({ label }) => label === 'Mine')).toHaveLength(2);
  expect(await list(bo)).toHaveLength(8);
  // Rows are keyed by user and id, so another person's template looks like one that does not
  // exist.
  await expect(bo('DELETE', `summary-templates/my/${own.id}`)).rejects.toMatchObject({ status: 404 });

  const reset = await ann('DELETE', 'summary-templates/okr_alignment/my');
  expect(reset).toMatchObject({ template: { label: 'Align OKR progress', is_overridden: false } });
  // One template is there already, so 29 more reach the limit of 30 and the next one is refused.
  // The reworded preset was reset before, and would not have counted anyway.
  for (let count = 1; count < 30; count++) await ann('POST', 'summary-templates/my', fields);
  await expect(ann('POST', 'summary-templates/my', fields)).rejects.toMatchObject({ status: 400 });
  await ann('DELETE', `summary-templates/my/${own.id}`);
  expect(await list(ann)).toHaveLength(8 + 29);
});

it('opens a share for the people of its chat, in any space, and the summary only for its own', async () => {
  const route = 'summary-shares/share-route';
  const share = await (await callAs('liming'))('GET', route);
  // Being in the chat is enough to open the snapshot, though this reader cannot open the task
  // behind it.
  expect(share).toMatchObject({ source_accessible: false, snapshot: { task_id: 1, title: 'Route card decisions' } });
  // Markers such as [3] point to sources of the task, and the shared text must come without them.
  expect(share.snapshot).not.toMatchObject({ content: expect.stringMatching(/\[\d+\]/) });
  // The session is in another space than the summary, and the share opens all the same.
  expect(await (await callAs('ann', SAMPLE_SPACES.fullHouse))('GET', route)).toMatchObject({ source_accessible: true });
  await expect((await callAs('mia'))('GET', route)).rejects.toMatchObject({ status: 403 });

  // Keeps the payloads of the wanted type and drops other messages in one pass.
  const cards = (await (await as('ann')).history('everyone', 2)).flatMap(({ payload }) =>
    payload?.type === 15 ? [payload] : [],
  );
  expect(cards).toMatchObject([
    { share_id: 'share-route', title: 'Route card decisions', preview: expect.stringContaining('“') },
    { share_id: 'share-interviews', title: 'Interview notes' },
  ]);
});

it('offers the chats of the space, archived threads only on request', async () => {
  const ann = await callAs('ann');
  const all = await ann<JsonObject[]>('GET', 'summary-chat-candidates?include_archived=true');
  expect(all).toContainEqual({ chat_id: 'design', chat_type: 'group', name: 'Design', member_count: 4 });
  expect(all).toContainEqual(expect.objectContaining({ chat_id: 'bo', chat_type: 'direct', is_bot: false }));
  // Groups and direct chats have no `is_archived`, so they fall out here along with the threads
  // still in use.
  const archived = all.filter(({ is_archived }) => is_archived);
  expect(archived).toMatchObject([{ chat_type: 'thread', parent_group_no: 'everyone' }]);
  const others = await ann<JsonObject[]>('GET', 'summary-chat-candidates');
  // Without the flag exactly the one archived thread is missing.
  expect(others).toHaveLength(all.length - 1);
  // The capitals show that the keyword ignores case, and that part of a name is enough.
  const found = await ann<JsonObject[]>('GET', 'summary-chat-candidates?keyword=LAUN');
  expect(found.map(({ name }) => name)).toEqual(['Launch']);
});

it('pages through the documents that can be read, and those of one’s own', async () => {
  // Uses the session directly, because the document routes do not lie under the summary prefix
  // that `callAs` adds.
  const ann = await as('ann', SAMPLE_SPACES.acme);
  interface Page extends JsonObject {
    items: { docId: string; docType: string }[];
    nextCursor: string;
  }
  const types = 'type[]=doc&type[]=html&pageSize=50';
  const recent = await ann.get<Page>(`docs/recent?${types}`);
  const rest = await ann.get<Page>(`docs/recent?${types}&cursor=${recent.nextCursor}`);
  const ids = [...recent.items, ...rest.items].map(({ docId }) => docId);
  // A full first page, an empty cursor after the second, and no document on both: as many distinct
  // ids as ids.
  expect([recent.items.length, rest.nextCursor, new Set(ids).size]).toEqual([50, '', ids.length]);
  expect(ids).toContain('route-card-brief');
  expect(ids).not.toContain('route-budget');

  const mine = await ann.get<Page>(`docs?owner=me&page=2&${types}`);
  // Of 60 documents the first page took 50, so 10 are left, while `total` stays the same on each
  // page.
  expect(mine).toMatchObject({ total: 60, items: { length: 10 } });
  expect((await ann.get<Page>('docs?q=note 07')).items.map(({ docId }) => docId)).toEqual(['field-note-07']);
  // Comes last, since the document lists are refused from here on.
  await service().appconfig({ docs_on: 0 });
  await expect(ann.get('docs')).rejects.toMatchObject({ status: 403 });
});
