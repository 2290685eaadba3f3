/*
 * Checks the view models behind the skill forms without rendering them: choosing a package,
 * creating, editing, adding a version and typing tags. Collaborators are handed in as fakes where
 * a constructor takes them; the saving cases replace the global `fetch` instead. Each case starts
 * signed in as the same user and ends with the app reset.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { resetApp, signInApp } from '@/framework/testing/testApp';
import type { publishPlugin } from '../../client/reviewApi';
import { keepChangelog, ListingActions } from '../../parts/ListingActions';
import type { ParseResult, Skill } from '../../records/skills';
import { CreateSkillVM } from './CreateSkillVM';
import { EditSkillVM } from './EditSkillVM';
import { NewVersionVM } from './NewVersionVM';
import { PackageUpload } from './PackageUpload';
import { TagFieldVM } from './TagFieldVM';

beforeEach(() => signInApp({ uid: 'ann', token: 't' }));
afterEach(() => {
  // The tag case installs fake timers, which would otherwise stay on for the cases after it.
  vi.useRealTimers();
  resetApp();
});

/**
 * The defaults describe a private, published skill, and a case overrides what it is about. The
 * cast covers the fields left out, which are undefined at run time.
 */
const skillOf = (change: Partial<Skill> = {}) =>
  ({
    id: 's1',
    name: 'notes',
    displayName: 'Notes',
    categoryId: 'c',
    tags: [],
    version: '2.3.4',
    visibility: 'private',
    listingState: 'published',
    ...change,
  }) as Skill;

/**
 * `size` is a read-only getter on the prototype. An own property hides it, so a file can claim
 * 20MB while holding one byte.
 */
const zip = (name = 'notes.zip', size = 10) => Object.defineProperty(new File(['x'], name), 'size', { value: size });

const result = (change: Partial<ParseResult> = {}) =>
  ({ name: 'notes', tags: [], version: '1.0.0', ...change }) as ParseResult;

describe('a package', () => {
  // The four steps of an upload succeed by default; a case replaces the one that is to fail or to
  // wait.
  function open() {
    const api = {
      initUpload: vi.fn(async () => ({ uploadId: 'u', presignedUrl: 'https://x.test', headers: {} })),
      uploadFile: vi.fn(async (_address: string, _file: File, _options: { signal: AbortSignal }) => {}),
      triggerParse: vi.fn(async () => 'task'),
      pollParse: vi.fn(async () => ({ status: 'success', result: result() })),
    };
    const form = { takePackage: vi.fn(), showError: vi.fn() };
    return { upload: new PackageUpload(form, api as never), api, form };
  }

  // The second size is one byte over the limit: 20 * 1024 * 1024 + 1 = 20971521. The message must
  // be the only call to `showError`, so a refused file doesn't clear the error first.
  it.each([
    ['a.tar.gz', 10, 'Invalid file format'],
    ['A.ZIP', 20 * 1024 * 1024 + 1, 'File exceeds 20MB'],
  ])('%s of %i bytes is refused without a request', async (name, size, text) => {
    const { upload, api, form } = open();
    await upload.choose(zip(name, size));
    expect([form.showError.mock.calls, api.initUpload.mock.calls.length]).toEqual([[[text]], 0]);
  });

  it('that fails takes the earlier one’s place, so that no save sends what was to be replaced', async () => {
    const { upload, api, form } = open();
    await upload.choose(zip());
    expect(upload.parseTaskId).toBe('task');
    // Polling is the last of the four steps, so the second package has a task of its own by then.
    // Neither that id nor the first may remain.
    api.pollParse.mockRejectedValue(new Error('No SKILL.md'));
    await upload.choose(zip());
    expect(upload).toMatchObject({ parseTaskId: undefined, stage: 'failed', file: undefined });
    // Each choice clears the error with an empty text first; the failure then adds its own, which
    // makes three calls for two choices.
    expect(form.showError.mock.calls).toEqual([[''], [''], ['No SKILL.md']]);
  });

  it('says nothing any more once its form has gone', async () => {
    const { upload, form } = open();
    const reading = upload.choose(zip());
    // `choose` has run only up to its first wait, so the stop comes before a result could be
    // handed to the form.
    upload.stop();
    await reading;
    expect(form.takePackage).not.toHaveBeenCalled();
  });

  it('stops on its way when its form goes', async () => {
    const { upload, api, form } = open();
    // This upload ends only through its signal. Were `stop` not to abort it, `await reading` would
    // hang.
    api.uploadFile.mockImplementation(
      (_address, _file, { signal }) =>
        new Promise((_resolve, reject) => signal.addEventListener('abort', () => reject(new Error('Lost')))),
    );
    const reading = upload.choose(zip());
    // The listener for the abort must be in place before the stop, because a signal doesn't repeat
    // the event for those who come later.
    await vi.waitFor(() => expect(api.uploadFile).toHaveBeenCalled());
    upload.stop();
    await reading;
    // The 'Lost' failure is not shown: the one call is the clearing at the start, and no parse was
    // asked for.
    expect([form.showError.mock.calls, api.triggerParse.mock.calls.length]).toEqual([[['']], 0]);
  });
});

it('a new version keeps the proposed number when its package names none, and the name for ever', () => {
  const vm = new NewVersionVM(skillOf({ version: '1.2.9' }));
  const take = (change: Partial<ParseResult>) => vm.takePackage(result(change));
  // The result carries '1.0.0', which must be ignored while `hasOwnVersion` is false. The proposal
  // raises the last number of 1.2.9 as a number, to 1.2.10.
  expect([take({ hasOwnVersion: false }), vm.version]).toEqual([undefined, '1.2.10']);
  expect(take({ name: 'other' })).toBe('The name in SKILL.md must remain notes. Current value: other');
  expect([take({ hasOwnVersion: true, version: '1.4.0' }), vm.version]).toEqual([undefined, '1.4.0']);
  // Also below the skill's own 1.2.9, not merely below the 1.4.0 that the package brought.
  vm.setVersion('1.2.8');
  expect(vm.versionError).toBe('Version can only stay the same or go up');
});

it.each([
  ['a new skill', () => new CreateSkillVM()],
  ['an edit', () => new EditSkillVM(skillOf())],
])('choosing the package of %s again leaves the changelog that was typed', (_, open) => {
  // Built inside the case, since the table above is evaluated before `beforeEach` signs in.
  const vm = open();
  vm.takePackage(result());
  vm.setChangelog('In verse');
  vm.takePackage(result());
  expect(vm.changelog).toBe('In verse');
});

it('an old free label can be saved, but not submitted to the organization', () => {
  const vm = new EditSkillVM(skillOf({ version: '2024-beta' }));
  expect([vm.maySave, vm.offersPublication]).toEqual([true, false]);
  vm.draft.edit({ visibility: 'space' });
  // Going from private to 'space' doesn't count as a change by itself; the changelog typed next
  // does.
  expect(vm.isChanged).toBe(false);
  vm.setChangelog('New');
  expect(vm.isChanged).toBe(true);
  // With the wider visibility, publication is offered, but the free label holds it back. Saving
  // stays possible.
  expect([vm.maySave, vm.offersPublication, vm.unlists, vm.isVersionTooFree, vm.mayPublish]).toEqual([
    true,
    true,
    true,
    true,
    false,
  ]);
});

it('an edit without a package keeps the stored description, which may be newer than the list', async () => {
  const plugin = { plugin_id: 's1', manifest_json: { description: 'New' } };
  const fetch = vi.fn(async (_address: string, _init: RequestInit) => Response.json({ data: { plugin } }));
  vi.stubGlobal('fetch', fetch);
  const vm = new EditSkillVM(skillOf({ description: 'Old' }));
  await vm.save(false);
  // The last request is the one that stores. The list handed in 'Old' and the server answered
  // 'New', so the body shows which of them was used.
  const sent = fetch.mock.calls.map(([, { body }]) => body).at(-1);
  expect(JSON.parse(String(sent)).plugin.manifest_json.description).toBe('New');
});

it('a package that was saved for oneself is published from its row with its own changelog', async () => {
  vi.stubGlobal('fetch', async () => Response.json({ data: { plugin: { plugin_id: 's1', manifest_json: {} } } }));
  // An earlier changelog is on record for the same plugin, so the save has to replace it and not
  // just fill a gap.
  keepChangelog({ pluginId: 's1', changelog: 'The package before' });
  const vm = new EditSkillVM(skillOf({ listingState: 'draft' }));
  // Brings back a package that was parsed before, so the save has a task without an upload in this
  // case.
  vm.upload.restore({ fileName: 'notes.zip', parseTaskId: 'task', parsedName: 'notes', parsedDescription: '' });
  vm.setChangelog('This one');
  await vm.save(false);
  const publish = vi.fn<typeof publishPlugin>(async () => ({ displayStatus: 'published' }) as never);
  await new ListingActions({ reload: vi.fn(), publish }).publish('s1', '2.3.4');
  expect(publish.mock.lastCall?.[0].changelog).toBe('This one');
});

it.each([
  ['stored', 200, ''],
  ['refused', 400, 'New'],
])('what is being saved when its form closes is there again only if it is refused: %s', async (_how, status, text) => {
  const plugin = { plugin_id: 's1', manifest_json: {} };
  vi.stubGlobal('fetch', async () => Response.json({ data: { plugin } }, { status }));
  // Mounts a new view model each time, as reopening the form does. Text can pass from one to the
  // next only by being kept.
  const open = () => {
    const vm = new EditSkillVM(skillOf());
    vm.didMount();
    return vm;
  };
  const vm = open();
  vm.setChangelog('New');
  const saving = vm.save(false);
  // The form closes while the save is still on its way, so at this point nobody knows whether the
  // text will be needed again.
  vm.keep('view');
  vm.didUnMount();
  expect(open().changelog).toBe('');
  await saving;
  // After a 200 the text is stored and must not come back as unsaved; after a 400 it would be lost
  // if it weren't put back.
  expect(open().changelog).toBe(text);
});

describe('the tag field', () => {
  it('asks once for a pause in typing, and offers no tag twice', async () => {
    vi.useFakeTimers();
    const search = vi.fn(async () => ['maps', 'map', 'mapping'].map((name) => ({ name })));
    const vm = new TagFieldVM(['map'], search as never);
    // Three changes without a pause, then 200 ms against the 180 ms the field waits: one search.
    // 'map' is a tag already and drops out of the answer.
    for (const text of ['m', 'ma', 'map']) vm.type(text);
    await vi.advanceTimersByTimeAsync(200);
    expect([search.mock.calls.length, vm.suggestions]).toEqual([1, ['maps', 'mapping']]);
    // One step up from the first of two suggestions wraps round to the last, 'mapping'.
    vm.move(-1);
    vm.commitByKey();
    expect([vm.tags, vm.input]).toEqual([['map', 'mapping'], '']);

    vm.type('ma');
    await vi.advanceTimersByTimeAsync(200);
    // No new answer has come yet, and 'maps' from the search for 'ma' doesn't contain 'major', so
    // Enter must take the typed text.
    vm.type('major');
    vm.commitByKey();
    expect(vm.tags).toEqual(['map', 'mapping', 'major']);
  });

  it('keeps a long tag that is stored, refuses a new one, and saves what is still being typed', () => {
    // One character over the limit of 10, which is allowed only because the tag is stored.
    const long = 'x'.repeat(11);
    const vm = new TagFieldVM([long]);
    expect(vm.error).toBeUndefined();
    vm.type(`${long}y`);
    expect(vm.error).toBe('Each tag can be up to 10 characters');
    vm.type(' data ');
    expect(vm.tagsToSave).toEqual([long, 'data']);
    // Typing the stored tag again must not add it a second time.
    vm.type(long);
    vm.commit();
    expect(vm.tags).toEqual([long]);
  });
});
