// @vitest-environment node
import { SAMPLE_SPACES } from '@service/sample/sampleIds';
import { serveSampleData } from '@service/testing/sampleService';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { bus } from '@/framework/app/bus';
import { ZERuv } from '@/framework/app/ZERuv';
import { signInAgainst } from '@/framework/testing/serviceApp';
import { resetApp } from '@/framework/testing/testApp';
import { t } from '@/framework/text/i18n';
import {
  fetchSkillPackage,
  getExpert,
  getSquad,
  listExpertCategories,
  listExperts,
  listExpertTags,
  loadExpertReviewSnapshot,
  updateExpertVisibility,
} from './expertApi';
import { getSkeinRuntimes, getSkeinWorkspaces, installToSkein, isRuntimeReady, prefetchSkeinTargets } from './skein';

const { service } = serveSampleData();
const MARKET = 'market/api/v1/';

// Every test starts as ann in the acme space. The Skein tests below move on to blueLab by setting
// currentSpaceId themselves.
beforeEach(async () => {
  await signInAgainst(service(), 'ann', SAMPLE_SPACES.acme);
});
afterEach(() => {
  resetApp();
});

/**
 * The query strings of the requests made to one path. The strict comparison keeps out longer
 * paths, so that reads of plugins/detail aren't counted as lists of plugins.
 */
const queriesOf = async (path: string) =>
  (await service().requests(path)).filter((request) => request.path === path).map(({ search }) => search);

it('lists by category, tags and words, and asks for the categories once', async () => {
  // Both calls need the categories and are made at the same moment. The single request counted
  // further down shows that they share one answer, and that the filtered search after them still
  // uses it.
  const [categories, all] = await Promise.all([listExpertCategories('agent'), listExperts({ kind: 'agent' })]);
  expect(categories).toEqual([
    { name: 'Travel', count: 2 },
    { name: 'Writing', count: 1 },
  ]);
  expect(all.items.map(({ name, category }) => `${name}: ${category}`)).toContain('Copy Editor: Writing');

  const query = {
    kind: 'agent',
    category: 'Travel',
    tags: ['trail', 'maps'],
    keyword: ' plan ',
    sort: 'latest',
  } as const;
  expect((await listExperts(query)).items.map(({ id }) => id)).toEqual(['trip-planner']);
  // The first request to this path was the unfiltered one above, so it is skipped.
  const [, sent = ''] = await queriesOf(`${MARKET}plugins`);
  // The words arrive trimmed, 'latest' goes out as 'newest', and each tag has a parameter of its
  // own.
  expect(sent).toContain('&q=plan&tag=trail&tag=maps&sort=newest&page=1&page_size=100&category_id=');
  expect(await queriesOf(`${MARKET}plugin_categories`)).toHaveLength(1);

  // A category that nobody knows is answered without asking for plugins: their count stays at 2.
  expect(await listExperts({ ...query, category: 'Nowhere' })).toEqual({ items: [], total: 0 });
  expect(await queriesOf(`${MARKET}plugins`)).toHaveLength(2);
  expect(await listExpertTags({ kind: 'agent', mine: true })).toEqual(['gear']);
});

it('reads a squad with the members and skills that are left, and nothing when one fails otherwise', async () => {
  // The spy listens for vz:outdated, which reading a squad must not set off, whatever its
  // relations still point to.
  const reload = vi.fn();
  bus.on('vz:outdated', reload);
  const squad = await getSquad('launch-crew');
  expect(reload).not.toHaveBeenCalled();
  expect(squad).toMatchObject({ kind: 'squad', category: 'Projects', leader: 'Trip Planner' });
  expect(squad.strategies).toHaveLength(2);
  expect(squad.members.map(({ name, role }) => [name, role])).toEqual([
    ['Trip Planner', 'Leader'],
    ['Copy Editor', 'Texts'],
    ['Gear Advisor', 'Gear'],
  ]);
  expect(squad.members[0]?.skills.map(({ name, canDownload }) => [name, canDownload])).toEqual([
    ['GPX tools', true],
    ['Trail grades', false],
  ]);

  // The squad itself can be read.
  await service().fault({ path: `${MARKET}plugins/detail`, delayMs: 1, times: 1 });
  // Each fault is used up by one request. The delay goes to the squad itself, so the 500 meets one
  // of the reads that follow for its members. That is no missing target, so the whole squad fails
  // instead of losing a member.
  await service().fault({ path: `${MARKET}plugins/detail`, status: 500, times: 1 });
  await expect(getSquad('launch-crew')).rejects.toMatchObject({ kind: 'server' });
  // Only the targets of relations may be missing. An expert asked for directly rejects when it
  // isn't found.
  await expect(getExpert('route-scout')).rejects.toMatchObject({ kind: 'notfound' });
});

it('fetches a skill’s files with the login', async () => {
  const archive = await fetchSkillPackage('gpx-tools', new AbortController().signal);
  // A zip archive begins with the letters PK, so two bytes tell it from an error page or a JSON
  // answer.
  expect(new TextDecoder().decode(archive.subarray(0, 2))).toBe('PK');
});

it('changes nothing but the visibility', async () => {
  await updateExpertVisibility('packing-coach', 'space');
  // The snapshot holds the manifests and the relations but not the visibility, so it has to be
  // equal before and after the next change.
  const before = await loadExpertReviewSnapshot('packing-coach');
  expect(await getExpert('packing-coach')).toMatchObject({
    visibility: 'space',
    category: 'Travel',
    tags: ['gear'],
    instruction: '# Packing Coach\n\nOne bag at a time.\n',
  });
  await updateExpertVisibility('packing-coach', 'private');
  expect(await loadExpertReviewSnapshot('packing-coach')).toEqual(before);
  // A conflict has a text of its own in EXPERT_CODE_TEXTS, which speaks of the name.
  await expect(updateExpertVisibility('gear-advisor', 'private')).rejects.toThrow('This name is already taken');
});

it('installs where Skein offers a place, once, and words each refusal', async () => {
  // The prefetch and the read after it have to share one request for the workspaces, which is
  // counted below.
  await prefetchSkeinTargets();
  const [workspace] = await getSkeinWorkspaces();
  const runtimes = await getSkeinRuntimes(workspace?.id ?? '');
  // A runtime that isn't ready is listed all the same; isRuntimeReady tells the two apart.
  expect(runtimes.map((runtime) => [runtime.name, isRuntimeReady(runtime)])).toEqual([
    ['Old box', false],
    ['Build box', true],
  ]);
  expect(await queriesOf('convoy/api/v1/workspaces')).toHaveLength(1);

  const place = { workspaceId: 'product', runtimeId: 'build-box' };
  await installToSkein({ id: 'copy-editor', kind: 'agent' }, place);
  // The line above has taken the name, so the same installation is refused the second time.
  await expect(installToSkein({ id: 'copy-editor', kind: 'agent' }, place)).rejects.toThrow('An agent with this name');
  // A squad can fail over a member and then gets another text. Copy Editor, installed above,
  // belongs to this one.
  await expect(installToSkein({ id: 'launch-crew', kind: 'squad' }, place)).rejects.toThrow('A member agent or squad');
  await service().skein(false);
  await expect(installToSkein({ id: 'trip-planner', kind: 'agent' }, place)).rejects.toThrow('Skein service is unavai');

  // The workspaces read for acme must not show up once another space is current.
  ZERuv.shared.currentSpaceId = SAMPLE_SPACES.blueLab;
  expect(await getSkeinWorkspaces()).toEqual([]);
});

it('stays signed in when Skein refuses, and says when nothing answers for it', async () => {
  ZERuv.shared.currentSpaceId = SAMPLE_SPACES.blueLab;
  // A 401 from Skein fails this call only. The token of the login has to survive it.
  await service().fault({ path: 'convoy/api/v1/runtimes', status: 401, times: 1 });
  await expect(getSkeinRuntimes('x')).rejects.toThrow();
  expect(ZERuv.loginInfo.token).not.toBe('');
  // Status 200 isn't enough: a body of another shape gets the same text as a web page does.
  await service().fault({ path: 'convoy/api/v1/runtimes', status: 200, body: { list: [] }, times: 1 });
  await expect(getSkeinRuntimes('x')).rejects.toThrow('Unexpected response from the Skein service');
  // A web page in place of an answer can come with either status. The fetch is replaced for one
  // call in each round.
  for (const status of [200, 404]) {
    vi.spyOn(globalThis, 'fetch').mockResolvedValueOnce(new Response('<!doctype html><p>Chat</p>', { status }));
    await expect(getSkeinRuntimes('x')).rejects.toThrow('Unexpected response from the Skein service');
  }
  // Here no answer comes at all, so the text is the general one for the network and not the one
  // for an unexpected response.
  await service().fault({ path: 'convoy/api/v1/runtimes', drop: true });
  await expect(getSkeinRuntimes('x')).rejects.toThrow(t('base.api.error.network'));
});
