/*
 * Checks the search for messages, documents and drive files as a client uses it. The message tests
 * mostly plant texts in the launch or design group, search as ann within one space and compare the
 * snippets, in which matches are marked. Others rely on what the sample holds, such as its
 * threads, files and 60 field notes. The last test follows a hit out of the search, to a page
 * opened with nothing but a cookie.
 */
import { describe, expect, it } from 'vitest';
import type { JsonObject } from '@/imClient/frames';
import { sha256 } from '../domain/secrets';
import { SAMPLE_SPACES } from '../sample/sampleIds';
import { serveSampleData } from '../testing/sampleService';

const { service, as } = serveSampleData();
const { acme, blueLab, showroom } = SAMPLE_SPACES;
const DESIGN = { channel_id: 'design', channel_type: 2 };
const LAUNCH = { channel_id: 'launch', channel_type: 2 };

interface Page {
  data: JsonObject[];
  pagination: { next_cursor: string; has_more: boolean };
}

/**
 * Each search runs in one space, acme unless the test names another.
 */
async function search(uid: string, route: string, body: JsonObject, spaceId: string = acme) {
  return (await as(uid, spaceId)).post<Page>(`messages/${route}`, body);
}

/**
 * Some routes wrap the hit in `message` and others return it bare; this reads the snippet from
 * either.
 */
const snippets = ({ data }: Page) => data.map((hit) => ((hit.message ?? hit) as JsonObject).snippet);

/**
 * `more` is spread last, so it can add a timestamp or replace the whole payload, in which case
 * `content` goes unused.
 */
const say = (from: string, content: string, more?: object) =>
  service().message({ from, ...LAUNCH, payload: { type: 1, content }, ...more });

describe('messages', () => {
  it('marks a literal keyword in any case, in a stretch of a long text that splits no character', async () => {
    // Each emoji takes two UTF-16 units, so a cut at an arbitrary index could leave half of one at
    // the start of the snippet.
    await say('bo', `${'😀'.repeat(100)}x A.(b <i> a.(B ${'y'.repeat(200)}`);
    // Would match if the dot in the keyword stood for any character.
    await say('bo', 'ax(b');
    const [snippet, ...others] = snippets(await search('ann', '_search', { ...LAUNCH, keyword: 'a.(b' }));
    // With the `u` flag the pattern sees whole characters, so half an emoji after the ellipsis
    // would not match.
    expect(snippet).toMatch(/^…😀+x <mark>A\.\(b<\/mark> <i> <mark>a\.\(B<\/mark> y+…$/u);
    expect(String(snippet).length).toBeLessThan(160);
    expect(others).toEqual([]);
  });

  it('finds what a message says now, and nothing that was recalled, deleted, cleared or burns', async () => {
    const [ann, bo] = [await as('ann'), await as('bo')];
    // Sent first, because clearing up to its sequence must not take the later messages along.
    const cleared = await say('bo', 'zebra cleared');
    const [recalled, deleted, edited] = [
      await say('bo', 'zebra 1'),
      await say('bo', 'zebra 2'),
      await say('bo', 'okapi'),
    ];
    await say('bo', '', { payload: { type: 1, content: 'zebra burns', flame: 1 } });
    // The answer to sending is spread into the request and supplies the `message_seq` up to which
    // ann clears.
    await ann.post('message/offset', { ...LAUNCH, ...cleared });
    await bo.post(`message/revoke?channel_id=launch&channel_type=2&message_id=${recalled.message_id}`);
    await ann.delete('message', [{ ...LAUNCH, ...deleted }]);
    // The message said `okapi` before. It must now be found by its new text and no longer by the
    // old one.
    await bo.post('message/edit', { ...LAUNCH, ...edited, content_edit: { type: 1, content: 'zebra now' } });

    const found = async (keyword: string) => snippets(await search('ann', '_search_global_messages', { keyword }));
    expect(await found('zebra')).toEqual(['<mark>zebra</mark> now']);
    expect(await found('okapi')).toEqual([]);
  });

  it('shows nobody a foreign conversation or another space', async () => {
    await say('bo', 'zebra');
    await service().message({
      from: 'ann',
      channel_id: 'chen',
      channel_type: 1,
      payload: { type: 1, content: 'zebra in the lab', space_id: blueLab },
    });
    // Names two conversations closed to this search: a group that chen is not in, and chen's own
    // chat with ann, whose message belongs to another space.
    const body = { keyword: 'zebra', filters: { channel_ids: [LAUNCH, { channel_id: 'ann', channel_type: 1 }] } };
    // Naming a foreign channel as the place to search is refused, while naming it in a filter
    // merely finds nothing.
    await expect(search('chen', '_search', { ...LAUNCH, ...body })).rejects.toMatchObject({ status: 403 });
    expect((await search('chen', '_search_global_messages', body)).data).toEqual([]);
    // The control: the message does exist, and ann finds it in the space where it was sent.
    expect(snippets(await search('ann', '_search_global_messages', { keyword: 'zebra' }, blueLab))).toHaveLength(1);
    await expect((await as('bo', blueLab)).post('search/global', {})).rejects.toMatchObject({ status: 403 });
  });

  it.each(['time_desc', 'time_asc'])('pages by %s without a repeat or a gap while messages arrive', async (sort) => {
    await service().messages({ from: 'bo', ...LAUNCH, count: 45, text: 'needle {n}' });
    const seen: unknown[] = [];
    let cursor = '';
    do {
      // 45 matches at 20 a page take three rounds. The empty cursor at the start asks for the
      // first page, and an empty one in the answer ends the loop.
      const page = await search('ann', '_search', { ...LAUNCH, keyword: 'needle', sort, page_size: 20, cursor });
      seen.push(...snippets(page));
      cursor = page.pagination.next_cursor;
      // Another match arrives after each page. Paging by a plain offset from the newest would now
      // repeat a message.
      await say('bo', 'needle late');
    } while (cursor);
    const ascending = Array.from({ length: 45 }, (_, index) => `<mark>needle</mark> ${index + 1}`);
    // In ascending order the late messages follow the 45 and may appear on the last page, so they
    // are cut off here.
    expect(seen.slice(0, 45)).toEqual(sort === 'time_asc' ? ascending : ascending.reverse());
  });

  it('counts the days of the whole space in UTC+8, both ends included', async () => {
    // In UTC+8, April 1 runs from 16:00:00 UTC on March 31 to 15:59:59 UTC on April 1. The four
    // times lie one second apart in pairs around both ends, so only the middle two belong to that
    // day.
    for (const time of ['03-31T15:59:59', '03-31T16:00:00', '04-01T15:59:59', '04-01T16:00:00'])
      await say('bo', `zebra ${time}`, { timestamp: Date.parse(`2025-${time}Z`) / 1000 });
    const filters = { sent_at_from: '2025-04-01', sent_at_to: '2025-04-01' };
    expect(snippets(await search('ann', '_search_global_messages', { filters }))).toEqual([
      'zebra 04-01T15:59:59',
      'zebra 03-31T16:00:00',
    ]);
  });

  it('looks into threads, forwarded histories and text files', async () => {
    const inThread = await search('ann', '_search', { ...LAUNCH, keyword: 'walking time' });
    // The search names the group, yet the hits carry the channel of the thread in which they were
    // said: the group's id, four underscores and the thread's short id, with type 5.
    expect(inThread.data).toMatchObject(Array(2).fill({ channel_id: 'launch____release-notes', channel_type: 5 }));
    expect((await search('sam', '_search_global_messages', { keyword: '周三' }, showroom)).data).toMatchObject([
      {
        message: {
          message_kind: 'forward',
          inner_messages: [{ search_text: '哑光纸<mark>周三</mark>能到，来得及。' }],
        },
      },
    ]);
    const [file] = (await search('ann', '_search_files', { ...DESIGN, keyword: '"pine' })).data;
    // The snippet of a file is escaped around the marks, so the quotes of the JSON text appear as
    // `&#34;`. Snippets of messages, as in the first test, keep `<i>` as written.
    expect(file?.content_snippet).toContain('<mark>&#34;pine</mark>&#34;');
    // The address from the hit can be fetched as it stands, without a token.
    expect((await fetch(String(file?.download_url))).ok).toBe(true);
  });

  it('finds a text with pictures among the pictures, too, once and by its first one', async () => {
    const media = async () => (await search('ann', '_search_media', DESIGN)).data;
    const before = await media();
    const words = { type: 'text', text: 'Boats' };
    // Only the widths differ, and so tell which of the two pictures the hit shows.
    const pictures = [70, 90].map((width) => ({ type: 'image', url: before[0]?.preview_url, width }));
    // The first message has the same type but no picture, so it must not appear among the media.
    for (const content of [[words], [words, ...pictures]])
      await service().message({ from: 'bo', ...DESIGN, payload: { type: 14, content } });
    expect(await media()).toMatchObject([{ thumb_url: before[0]?.thumb_url, width: 70 }, ...before]);

    const count = async (content_types: number[]) => {
      const filters = { content_types, channel_ids: [DESIGN] };
      // Leaves out the pictures that the sample already holds, so the result counts only the two
      // new messages.
      return (await search('ann', '_search_global_messages', { filters })).data.length - before.length;
    };
    // Type 2 finds just the message with pictures. With 14 added the one with text alone joins it,
    // and the other is still counted once.
    expect([await count([2]), await count([2, 14])]).toEqual([1, 2]);
  });

  it.each([
    [{ file_exts: ['json'], channel_ids: [DESIGN, LAUNCH] }, ['tokens.json']],
    [{ file_size_min: 150, file_size_max: 180, channel_ids: [DESIGN, LAUNCH] }, ['launch-checklist.md']],
    [{ channel_types: [1], sender_ids: ['chen'] }, ['用户访谈记录.txt']],
    [{ member_uids: ['bo', 'chen'] }, ['tokens.json', '用户访谈记录.txt']],
  ])('narrows files by %j', async (filters, names) => {
    const { data } = await search('ann', '_search_global_files', { filters });
    // Both sides are sorted, because this test is about which files are found and not about their
    // order.
    expect(data.map((hit) => hit.file_name).sort()).toEqual(names.sort());
  });

  it('sums the matches up by conversation, for at most 50', async () => {
    const overview = async (keyword: string) =>
      (await as('ann', acme)).post('messages/_search_global_groups', { keyword, sequence: 7 });
    // The counts cover all matches, while the preview stops short of them: 5 matches, 3 shown. The
    // `sequence` of the request comes back unchanged.
    expect((await overview('climb')).data).toMatchObject({
      sequence: 7,
      groups: [
        { group_name: 'Design', match_count: 5, preview: { length: 3 } },
        { group_name: '陈晨', channel_id: 'chen' },
        { group_name: 'Launch', thread_name: 'Release notes', parent_group_no: 'launch' },
      ],
    });
    // 51 people write to ann, which makes one conversation more than the overview returns. The
    // total still says 51, and `has_more` tells that the list was cut.
    await service().populate({ space_id: acme, people: 51, chat_with: 'ann' });
    expect(await overview('hello from')).toMatchObject({
      data: { total_groups: 51, groups: { length: 50 } },
      pagination: { has_more: true },
    });
  });

  // One bad value per row: a cursor that no page gave out, a keyword of 65 characters, a page size
  // of 101 and a date that is none.
  it.each([{ cursor: 'x' }, { keyword: 'x'.repeat(65) }, { page_size: 101 }, { filters: { sent_at_to: 'May' } }])(
    'refuses %j',
    (body) => expect(search('ann', '_search', { ...DESIGN, ...body })).rejects.toMatchObject({ status: 400 }),
  );

  it('answers only the classic search while it is switched off', async () => {
    // The switch closes the `_search` routes with 403, while `search/global` goes on answering.
    await service().appconfig({ messages_search_on: 0 });
    await expect(search('ann', '_search', DESIGN)).rejects.toMatchObject({ status: 403 });
    const ann = await as('ann', acme);
    expect(await ann.post('search/global', { keyword: 'tok', content_type: [8] })).toMatchObject({
      messages: [{ channel: { channel_name: 'Design' }, payload: { name: '<mark>tok</mark>ens.json' } }],
    });
    // The page number applies to the messages alone: page 99 has none left, yet the matching group
    // is still listed.
    expect(await ann.post('search/global', { keyword: 'gn', page: 99 })).toMatchObject({
      friends: [],
      groups: [{ channel_name: 'Desi<mark>gn</mark>' }],
      messages: [],
    });
  });
});

describe('documents and the drive', () => {
  it('lists what the caller may read, page by page', async () => {
    const ann = await as('ann', acme);
    expect(await ann.post('docs/search', { q: 'route' })).toMatchObject({
      items: [{ title: 'Route card brief', highlight: expect.stringContaining('<em>route</em>') }],
    });
    // A page of 59 out of 60 leaves exactly one note for the cursor, after which the empty
    // `nextCursor` marks the end.
    const { nextCursor: cursor } = await ann.post('docs/search', { q: 'field note', pageSize: 59 });
    expect(await ann.post('docs/search', { q: 'field note', cursor })).toMatchObject({
      total: 60,
      items: [{ title: 'Field note 60' }],
      nextCursor: '',
    });
    // Page indexes start at 0, so index 1 is the second page: 25 maps at 20 a page leave 5.
    expect(await ann.post('drive/search', { q: 'map', filters: { types: ['blob'] }, page_index: 1 })).toMatchObject({
      total: 25,
      items: { length: 5 },
    });
    expect(await ann.post('drive/search', { q: 'route' })).toMatchObject({ total: 1 });
    // The drive search finds documents too, and must drop this one as soon as ann may no longer
    // read it.
    await service().document({ doc_id: 'route-card-brief', readers: [] });
    expect(await ann.post('drive/search', { q: 'route' })).toMatchObject({ total: 0 });
  });

  it('shows an opened hit to the one who searched while that login lasts, and to nobody else', async () => {
    const { apiUrl, origin } = service();
    const headers = { token: (await as('ann')).session.token };
    const answer = await fetch(`${apiUrl}docs/search`, { method: 'POST', headers });
    // The answer to the search sets the cookie. Only its name and value are kept, as a browser
    // would send them back.
    const cookie = answer.headers.getSetCookie()[0]?.split(';')[0] ?? '';
    // Opens a page as a followed link would, with the cookie and no token header.
    const open = (path: string, cookie: string) => fetch(origin + path, { headers: { cookie } });

    expect(await (await open('/d/route-card-brief', cookie)).text()).toContain('Ascent first');
    expect(await (await open('/drive/f/3', cookie)).text()).toContain('Trail map 01.pdf');
    // A valid cookie opens only what ann herself may read.
    expect((await open('/d/route-budget', cookie)).status).toBe(403);
    // Puts the hash of bo's token in place of the first part of the value and leaves the rest,
    // which no longer fits it.
    const forged = cookie.replace(/=\w+/, `=${sha256((await as('bo')).session.token)}`);
    expect((await open('/d/route-budget', forged)).status).toBe(403);
    expect((await open('/d/route-card-brief', '')).status).toBe(403);
    // Ends ann's login and therefore comes last: the same cookie that opened the page above is now
    // refused.
    await service().im('kick', 'ann');
    expect((await open('/d/route-card-brief', cookie)).status).toBe(403);
  });
});
