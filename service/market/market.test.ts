/*
 * Runs the market's HTTP interface from end to end against a service with sample data. visit signs
 * a user in to a space and returns short calls bound to that session, so a test can set an owner,
 * an admin and an ordinary member side by side. Most checks follow a plugin through its life:
 * publishing, review, upgrade, delisting and deletion, and who sees what at each stage. The steps
 * within a test build on one another, so their order matters. Counts and names come from the
 * sample data and change with it.
 */
import { strFromU8, strToU8, unzipSync, type Zippable, zipSync } from 'fflate';
import { expect, it } from 'vitest';
import type { JsonObject } from '@/imClient/frames';
import type { MarketPlugin, PluginDetail, WireCategory } from '@/market/records/plugins';
import type { WireListingResult, WireReviewRequest } from '@/market/records/reviews';
import type { WireParseTask, WireVersion } from '@/market/records/skills';
import { SAMPLE_SPACES } from '../sample/sampleIds';
import { serveSampleData } from '../testing/sampleService';

const { acme, blueLab } = SAMPLE_SPACES;
const { service } = serveSampleData();

async function visit(uid: string, spaceId: string = acme) {
  // The space is part of the session, so one person visiting two spaces needs two visits.
  const session = { ...(await service().signIn(uid)), spaceId };
  // Unwraps the data field of the answer. A refusal arrives as a rejected promise with a status
  // and a code, which the tests match on.
  async function call<T>(method: string, path: string, body?: unknown): Promise<T> {
    const answer = await service().callAt<{ data: T }>(session, method, `/market/api/v1/${path}`, body);
    return answer.data;
  }
  const get = <T>(path: string) => call<T>('GET', path);
  const post = <T = null>(path: string, body: unknown = {}) => call<T>('POST', path, body);
  const detail = (id: string) => get<PluginDetail>(`plugins/detail?plugin_id=${id}`);

  return {
    session,
    get,
    post,
    patch: (path: string, body: unknown) => call<JsonObject>('PATCH', path, body),
    plugin: async (id: string) => (await detail(id)).plugin,
    names: async (query: string) =>
      (await get<MarketPlugin[]>(`plugins?${query}`)).map(({ plugin_name }) => plugin_name),
    reviews: (query: string) => get<WireReviewRequest[]>(`plugins/review_requests?${query}`),
    publish: (plugin_id: string, more?: JsonObject) =>
      post<WireListingResult>('plugins/publish', { plugin_id, ...more }),
    /** Writes the stored plugin back with some fields changed. */
    async edit(id: string, changes: JsonObject) {
      return post('plugins/upsert', { plugin: { ...(await detail(id)).plugin, ...changes }, relations: [] });
    },
    /** Uploads a package and answers its parse task. */
    async upload(files: Zippable) {
      const zip = zipSync(files);
      const ticket = await post<{ skill_upload_id: string; presigned_url: string; headers: Record<string, string> }>(
        'skill_uploads',
        { file_name: 'skill.zip', file_size: zip.length },
      );
      const { presigned_url, headers } = ticket;
      expect(await fetch(presigned_url, { method: 'PUT', headers, body: new Uint8Array(zip) })).toMatchObject({
        ok: true,
      });
      const { skill_parse_task_id: id } = await post<{ skill_parse_task_id: string }>(
        `skill_uploads/${ticket.skill_upload_id}/parse`,
      );
      return { id, ...(await get<WireParseTask>(`skill_parse_tasks/${id}`)) };
    },
  };
}

/**
 * The reason is looked for inside the message, so the wording around it may change without
 * breaking a test.
 */
const conflict = (reason: string) => expect.objectContaining({ status: 409, message: expect.stringContaining(reason) });

/**
 * The text is both the description and the body, so a test can recognise a package by it in either
 * place.
 */
const skillMd = (name: string, text: string) => strToU8(`---\nname: ${name}\ndescription: ${text}\n---\n\n${text}\n`);

it('offers each caller what is listed for them, and answers 404 for all else', async () => {
  const [ann, chen, chenInBlueLab] = await Promise.all([visit('ann'), visit('chen'), visit('chen', blueLab)]);
  // The default page of 20 would cut these lists short.
  const skills = 'plugin_type=skill&page_size=100';
  expect(await ann.names(skills)).toHaveLength(46);
  expect(await chen.names(skills)).toHaveLength(45);
  expect(await chenInBlueLab.names('plugin_type=connector')).toEqual(['Map Tiles']);
  const counts = (await chen.get<WireCategory[]>('plugin_categories?plugin_type=skill')).map(
    ({ plugin_count = 0 }) => plugin_count,
  );
  // The counts add up to the same 45 that Chen's list holds, so each listed skill lies in one of
  // the categories shown. The 0 proves that empty categories are not dropped.
  expect(counts.reduce((sum, count) => sum + count)).toBe(45);
  expect(counts).toContain(0);

  // A plugin that the caller may not see is answered like one that does not exist, so the answer
  // does not give away that it is there.
  for (const [visitor, id] of [
    [chen, 'my-snippets'],
    [chen, 'meeting-notes'],
    [chenInBlueLab, 'release-notes'],
    [await visit('ann', blueLab), 'meeting-notes'],
  ] as const)
    await expect(visitor.plugin(id)).rejects.toMatchObject({ status: 404, code: 'NOT_FOUND' });
  // Here the space itself is closed to the caller, so the whole list is refused with 403 instead
  // of coming back empty.
  await expect((await visit('bo', blueLab)).names(skills)).rejects.toMatchObject({ status: 403, code: 'FORBIDDEN' });
  // Chen can see this plugin but does not own it, so the refusal is 403 and not 404.
  await expect(chen.post('plugins/delete', { plugin_id: 'release-notes' })).rejects.toMatchObject({ status: 403 });
});

it('finds by words and by all tags, and pages without repeating ties', async () => {
  const chen = await visit('chen');
  // The plus sign stands for a space in a query, and the match ignores case.
  expect(await chen.names('plugin_type=connector&q=TRAIL+notes')).toEqual(['Trail Notes']);
  expect(await chen.names('tag=maps&tag=notes')).toEqual(['Trail Notes']);
  expect((await chen.names('plugin_type=skill&sort=downloads'))[0]).toBe('Release notes');

  await service().fillMarket({ type: 'expert', count: 25, owner: 'bo' });
  const pages = [1, 2].map((page) => chen.names(`plugin_type=expert&tag=filled&page_size=20&page=${page}`));
  // Twenty names from the first page and five from the second must all differ. If ties fell
  // differently between the two requests, one name would come twice and the set would be smaller
  // than 25.
  expect(new Set((await Promise.all(pages)).flat()).size).toBe(25);
});

it('puts a plugin on the space’s market only with an admin’s approval', async () => {
  const [ann, bo, chen] = await Promise.all([visit('ann'), visit('bo'), visit('chen')]);
  const first = await ann.publish('meeting-notes');
  // Until the approval the listing is still a draft; only the display status tells that a request
  // is waiting.
  expect(first).toMatchObject({ listing_state: 'draft', display_status: 'pending_review' });
  const requestPath = `plugins/review_requests/${first.review_id}`;

  // While a request is pending the plugin is frozen, so that what the admin approves is what was
  // submitted.
  await expect(ann.edit('meeting-notes', { plugin_name: 'Other' })).rejects.toEqual(conflict('review_pending'));
  await expect(ann.publish('meeting-notes')).rejects.toEqual(conflict('review_pending'));
  await expect(chen.reviews('mode=space')).rejects.toThrow('"required_role":"admin"');
  for (const decision of ['approve', 'reject', 'cancel'])
    await expect(chen.post(`${requestPath}/${decision}`, { reason: 'no' })).rejects.toMatchObject({ status: 403 });
  // A reason made of blanks is refused and leaves the request undecided, or the proper rejection
  // that follows would fail.
  await expect(bo.post(`${requestPath}/reject`, { reason: ' ' })).rejects.toMatchObject({ code: 'VALIDATION_ERROR' });

  await bo.post(`${requestPath}/reject`, { reason: 'Too vague' });
  // A request is decided once; after a rejection the way on is a new request, as Ann makes below.
  await expect(bo.post(`${requestPath}/approve`)).rejects.toMatchObject({ status: 409 });
  expect(await ann.plugin('meeting-notes')).toMatchObject({ display_status: 'rejected' });
  expect((await ann.reviews('mode=mine'))[0]).toMatchObject({ reason: 'Too vague', reviewer_name: 'Bo Berg' });

  const { review_id } = await ann.publish('meeting-notes');
  // The rejected attempt never listed anything, so the second request still counts as the first.
  expect((await bo.reviews('mode=space&status=pending'))[0]).toMatchObject({ review_id, kind: 'first' });
  await bo.post(`plugins/review_requests/${review_id}/approve`);
  expect(await chen.plugin('meeting-notes')).toMatchObject({ display_status: 'published' });
  // Even an edit that changes nothing is refused once the plugin is listed. The next version has
  // to go through a review request, as the next test does.
  await expect(ann.edit('meeting-notes', {})).rejects.toEqual(conflict('already_published'));

  await expect(ann.publish('meeting-notes')).rejects.toEqual(conflict('already_published'));
  await expect(chen.post('plugins/delist', { plugin_id: 'meeting-notes' })).rejects.toMatchObject({ status: 403 });
  await bo.post('plugins/delist', { plugin_id: 'meeting-notes', reason: 'Outdated' });
  // Delisting hides the plugin from others, while its owner still sees it together with the
  // reason.
  await expect(chen.plugin('meeting-notes')).rejects.toMatchObject({ status: 404 });
  expect(await ann.plugin('meeting-notes')).toMatchObject({ display_status: 'delisted', delist_reason: 'Outdated' });
  await expect(bo.post('plugins/delist', { plugin_id: 'meeting-notes' })).rejects.toEqual(conflict('not_published'));
});

it('keeps showing the listed version until the next is approved', async () => {
  const [ann, bo, chen] = await Promise.all([visit('ann'), visit('bo'), visit('chen')]);
  const other = await ann.upload({ 'SKILL.md': skillMd('other', 'Something else') });
  const next = await ann.upload({ 'SKILL.md': skillMd('release-notes', 'Better notes') });
  const submit = (more: JsonObject) =>
    ann.post<WireReviewRequest>('plugins/review_requests', {
      plugin_id: 'release-notes',
      version: '1.2.10',
      changelog: 'Rewritten',
      parse_task_id: next.id,
      ...more,
    });
  // The package must keep the name it was listed under. Neither refusal uses up the parse task,
  // which is submitted again below.
  await expect(submit({ parse_task_id: other.id })).rejects.toThrow('must remain release-notes');
  await expect(submit({ version: '1.2.8' })).rejects.toThrow('never goes down');

  const turnedDown = await submit({});
  await bo.post(`plugins/review_requests/${turnedDown.review_id}/reject`, { reason: 'Too long' });
  // The two states are separate: the upgrade was rejected, but the version listed before it stays
  // published.
  expect(await ann.plugin('release-notes')).toMatchObject({ listing_state: 'published', display_status: 'rejected' });

  const { review_id } = await submit({});
  const textFor = async (visitor: typeof ann) =>
    (await visitor.get<{ content: string }>('plugins/skill_md?plugin_id=release-notes')).content;
  // With the upgrade pending, others still get the old version and the old text, while the
  // reviewer reads the new text in the request.
  expect(await chen.plugin('release-notes')).toMatchObject({ current_version: '1.2.9', listing_state: 'published' });
  expect(await textFor(chen)).not.toContain('Better notes');
  expect(await bo.get(`plugins/review_requests/${review_id}`)).toMatchObject({
    kind: 'upgrade',
    current_version: '1.2.9',
    version: '1.2.10',
    readme_content: expect.stringContaining('Better notes'),
  });

  await bo.post(`plugins/review_requests/${review_id}/approve`);
  expect(await textFor(chen)).toContain('Better notes');
  // The approval replaces the content but not the plugin's own name and tags: the package calls
  // itself "release-notes", and the title stays "Release notes".
  expect(await chen.plugin('release-notes')).toMatchObject({
    plugin_name: 'Release notes',
    tags: ['docs', 'git'],
    display_status: 'published',
  });
  const versions = await chen.get<WireVersion[]>('plugins/versions?plugin_id=release-notes');
  expect(versions.map(({ version }) => version)).toEqual(['1.2.10', '1.2.9', '1.2.0', '1.0.0']);
});

it('lists a private plugin at once, and makes it a draft when its audience changes', async () => {
  const ann = await visit('ann');
  expect(await ann.publish('route-planner')).toMatchObject({ listing_state: 'published' });
  // Saving accepts a free version such as "2024-beta", but publishing to the space demands three
  // numbers, hence the refusal two lines on. The wider audience also takes the plugin back to a
  // draft, because nobody has reviewed it for that audience.
  await ann.edit('route-planner', { visibility: 'space', version: '2024-beta' });
  expect(await ann.plugin('route-planner')).toMatchObject({ listing_state: 'draft', current_version: '2024-beta' });
  await expect(ann.publish('route-planner')).rejects.toThrow('looks like 1.0.1');
  await expect(ann.edit('route-planner', { visibility: 'system' })).rejects.toMatchObject({ status: 400 });
  await expect(ann.edit('route-planner', { plugin_name: 'My snippets' })).rejects.toMatchObject({ code: 'DUPLICATE' });
  // The path begins harmlessly and climbs out only in the middle, so a look at its start would not
  // catch it.
  const pluginJson = { attachments: [{ path: 'a/../../b', content_type: 'raw', raw_content: '' }] };
  await expect(ann.edit('route-planner', { plugin_json: pluginJson })).rejects.toThrow('unsafe path');
});

it('approves by itself where the space says so, and closes a request with its plugin', async () => {
  const [ann, chen] = await Promise.all([visit('ann'), visit('chen')]);
  await expect(chen.patch('plugin_review_policies', { is_auto_approve_enabled: true })).rejects.toMatchObject({
    status: 403,
  });
  await ann.patch('plugin_review_policies', { is_auto_approve_enabled: true });
  expect(await chen.publish('web-scraper')).toMatchObject({ display_status: 'published' });
  expect((await chen.reviews('mode=mine'))[0]).toMatchObject({ status: 'approved', decision_source: 'auto' });

  // Turning on automatic approval does not decide requests that were already waiting: three are
  // still pending.
  expect(await ann.reviews('mode=space&status=pending')).toHaveLength(3);
  // Deleting the plugin cancels its open request, so no reviewer is left with a request for
  // something that is gone.
  await chen.post('plugins/delete', { plugin_id: 'sql-explain' });
  expect(await ann.reviews('mode=space&status=canceled')).toMatchObject([{ plugin_name: 'SQL explain' }]);
});

it('makes one skill of a package, however often its save is sent', async () => {
  const chen = await visit('chen');
  const files = { 'demo/SKILL.md': skillMd('demo-skill', 'Shows things'), 'demo/run.sh': strToU8('echo hello') };
  const task = await chen.upload(files);
  expect(task).toMatchObject({ status: 'success', result: { name: 'demo-skill', description: 'Shows things' } });
  const save = (more?: JsonObject) =>
    chen.post<PluginDetail>('plugins/import', {
      parse_task_id: task.id,
      plugin_name: 'Demo',
      version: '0.1.0',
      ...more,
    });
  // Somebody else's parse task is answered as not found, even to a member of the same space.
  await expect(
    (await visit('ann')).post('plugins/import', { parse_task_id: task.id, plugin_name: 'Demo' }),
  ).rejects.toMatchObject({ status: 404 });

  const { plugin_id } = (await save()).plugin;
  // Sending the same parse task again with the plugin's id updates that plugin. The search below
  // finds one "Demo", so no second one was made.
  expect((await save({ plugin_id, tags: ['demo'] })).plugin).toMatchObject({ plugin_id, tags: ['demo'] });
  expect(await chen.names('mode=mine&q=demo')).toEqual(['Demo']);

  const { token } = chen.session;
  const address = `${service().origin}/market/api/v1/plugins/download?plugin_id=${plugin_id}`;
  // Fetched directly because the answer is a zip and not JSON, so the token and the space have to
  // be sent as headers by hand.
  const response = await fetch(address, { headers: { token, 'x-space-id': acme } });
  const unpacked = unzipSync(new Uint8Array(await response.arrayBuffer()));
  expect(strFromU8(unpacked['demo/run.sh'] ?? new Uint8Array())).toBe('echo hello');

  // A package without SKILL.md is accepted as an upload; the failure shows in the parse task and
  // not as a refused request.
  expect(await chen.upload({ 'readme.txt': strToU8('') })).toMatchObject({ error: { code: 'skill_md_missing' } });
  // One byte over 20 MiB, which is 20,971,520 bytes. The declared size alone is refused, before
  // anything is uploaded.
  const huge = { file_name: 'skill.zip', file_size: 20 * 1024 * 1024 + 1 };
  await expect(chen.post('skill_uploads', huge)).rejects.toMatchObject({ status: 413 });
});

it('asks only its own demo servers for their tools', async () => {
  const ann = await visit('ann');
  const { origin } = service();
  const probe = async (url: string, headers = {}) => {
    type Answer = { is_ok: boolean; tools: unknown[]; error?: { code: string } };
    const { tools, error } = await ann.post<Answer>('mcps/_probe', { transport: 'sse', url, headers });
    // Gives the error's code if there is one, or else the number of tools, so that one value tells
    // both outcomes apart.
    return error?.code ?? tools.length;
  };
  expect(await probe(`${origin}/demo-mcp/notes`)).toBe(3);
  expect(await probe(`${origin}/demo-mcp/locked`)).toBe('init_failed');
  expect(await probe(`${origin}/demo-mcp/locked`, { Authorization: 'Bearer x' })).toBe(3);
  expect(await probe(`${origin}/demo-mcp/empty`)).toBe('no_tools_capability');
  expect(await probe(`${origin}/demo-mcp/slow`)).toBe('timeout');
  // This address begins like a demo server's but resolves to /__control/reset, so a check on the
  // unresolved text would let it through.
  expect(await probe(`${origin}/demo-mcp/../__control/reset`)).toBe('init_failed');
  expect(await probe('http://elsewhere.test/demo-mcp/notes')).toBe('init_failed');
});

it('installs an expert once, and a squad with its members for admins only', async () => {
  const [ann, chen] = await Promise.all([visit('ann'), visit('chen')]);
  const place = { workspace_id: 'product', runtime_id: 'build-box' };
  const squad = { plugin_id: 'launch-crew', ...place };
  await expect(chen.post('plugins/install', squad)).rejects.toMatchObject({ code: 'FORBIDDEN' });
  // The runtime stays the same and only the workspace differs, so it is the pair that does not
  // fit.
  await expect(
    chen.post('plugins/install', { plugin_id: 'copy-editor', ...place, workspace_id: 'sandbox' }),
  ).rejects.toMatchObject({ code: 'VALIDATION_ERROR' });

  const expert = { plugin_id: 'copy-editor', ...place };
  await service().skein(false);
  await expect(chen.post('plugins/install', expert)).rejects.toMatchObject({ code: 'UPSTREAM_UNAVAILABLE' });
  await service().skein(true);
  // This succeeds after the failed try above, so an install that breaks off while the other side
  // is down leaves nothing behind that would count as installed.
  expect(await chen.post('plugins/install', expert)).toEqual({ agent_id: expect.any(String) });
  await expect(chen.post('plugins/install', expert)).rejects.toMatchObject({ code: 'CONFLICT' });
  await expect(ann.post('plugins/install', squad)).rejects.toMatchObject({ code: 'CONFLICT' });
  expect(await ann.plugin('launch-crew')).toMatchObject({ member_count: 3, install_count: 9 });
  expect(await ann.plugin('copy-editor')).toMatchObject({ install_count: 81 });
});
