/*
 * Checks SkillDetailVM and introductionOf against a fake api, without rendering anything. Each
 * test starts with a new view model, while the fakes are shared and only their call records are
 * cleared. A failure queued with mockImplementationOnce therefore has to be used up by the test
 * that queues it.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { SkillMarketApiError } from '../../client/skillRequest';
import type { Skill, SkillVersion } from '../../records/skills';
import { introductionOf, SkillDetailVM } from './SkillDetailVM';

const skill = {
  id: 'a',
  name: 'demo',
  description: 'Text',
  version: '1.0.0',
  tags: ['x', 'y'],
  readmeContent: 'Old',
} as Skill;
const failing = (status: number) => () => Promise.reject(new SkillMarketApiError({ status, message: 'No luck' }));
/**
 * A timer fires after the promise callbacks that are already due, so awaiting this lets the
 * answers of the fakes arrive.
 */
const settled = () => new Promise((resolve) => setTimeout(resolve));

const api = {
  getSkill: vi.fn(async () => skill),
  getSkillMd: vi.fn(async () => '# Hi'),
  listVersions: vi.fn(async () => [{ id: '1' }] as SkillVersion[]),
  trackSkillView: vi.fn(async () => {}),
};
let vm: SkillDetailVM;

beforeEach(() => {
  for (const call of Object.values(api)) call.mockClear();
  vm = new SkillDetailVM('a', api);
});

it('counts one view, and reads the versions each time that they are shown', async () => {
  vm.didMount();
  await settled();
  for (const tab of ['versions', 'intro', 'versions'] as const) vm.showTab(tab);
  vm.load();
  await settled();
  expect(vm).toMatchObject({ skill, isLoading: false, readme: { value: '# Hi' }, versions: { value: [{ id: '1' }] } });
  // The counts follow the order of the api object. Opening reads the record and the SKILL.md, two
  // switches to the versions read those twice, and load, with that tab open, reads all three
  // again: 2, 2 and 3, with a single view.
  expect(Object.values(api).map(({ mock }) => mock.calls.length)).toEqual([2, 2, 3, 1]);
});

it('tells a missing skill from a failure, and a missing SKILL.md from a lost one', async () => {
  api.getSkill.mockImplementationOnce(failing(404)).mockImplementationOnce(failing(500));
  api.getSkillMd.mockImplementationOnce(failing(404)).mockImplementationOnce(failing(500));
  api.listVersions.mockImplementationOnce(failing(500));
  vm.load();
  await settled();
  expect([vm.error, vm.readme]).toEqual([
    'Skill does not exist or has been deleted',
    { status: 'ready', value: undefined },
  ]);
  vm.load();
  vm.showTab('versions');
  await settled();
  expect([vm.error, vm.readme.status, vm.versions.status]).toEqual(['No luck', 'failed', 'failed']);
  // Reads both failed parts again. By the next renew they are ready, so only the record is asked
  // for, and its 500 is passed over because nothing counts as loading.
  vm.renew();
  await settled();
  api.getSkill.mockImplementationOnce(failing(500));
  vm.renew();
  await settled();
  expect([vm.error, vm.readme.status, vm.versions.status]).toEqual(['', 'ready', 'ready']);
});

it('drops what arrives after it was closed', async () => {
  vm.didMount();
  vm.didUnMount();
  await settled();
  expect(vm.skill).toBeUndefined();
});

it.each([
  ['---\nname: x\n---\nBody', [['name', 'x']], 'Body'],
  ['', 'fallback', ''],
  [undefined, 'fallback', 'Old'],
])('introduces a skill whose SKILL.md is %j', (readme, rows, body) => {
  const fallback = [
    ['name', 'demo'],
    ['description', 'Text'],
    ['version', '1.0.0'],
    ['tags', 'x, y'],
  ];
  expect(introductionOf(skill, readme)).toEqual({ rows: rows === 'fallback' ? fallback : rows, body });
});
