/*
 * Exercises a connector draft from its first edit to its publication. The first group calls pure
 * rule functions and compares their results. The second drives `ConnectorFormVM` over an api of
 * mock functions, so that calls can be counted and answers chosen, mostly through `open`, which
 * fills in enough for a save to pass the checks. Several tests there build a second form after the
 * first was kept or saved: what that new form starts with shows what was remembered. Order matters
 * in those, since a form reads what was kept when it is constructed.
 */
import { screen } from '@testing-library/react';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { applyImSpaceContext } from '@/chat/store/spaceContext';
import { CHOICE, keptDraftKeys } from '@/framework/leaving/kept/keptDrafts';
import { resetApp, signInApp } from '@/framework/testing/testApp';
import type { publishPlugin } from '../../client/reviewApi';
import { ListingActions } from '../../parts/ListingActions';
import { offersPublication } from '../../rules/publication';
import type { McpDetail, McpTool } from '../records';
import { ConnectorFormVM } from './ConnectorFormVM';
import {
  draftOf,
  findProblem,
  planImport,
  takeProbedTools,
  toInput,
  withName,
  withoutConnection,
  withSlug,
} from './connectorDraft';
import { BLANK_ENTRY, entriesToWire, renameEntry, sharedSecretKeys } from './kvEntries';
import { addTags } from './tagRules';

// The uid is the one under which kept drafts are looked up further down, in
// `keptDraftKeys('ann')`.
beforeEach(() => signInApp({ uid: 'ann', token: 't' }));
afterEach(() => resetApp());

describe('the rules', () => {
  it('makes the slug follow the name until one is typed', () => {
    const named = withName(draftOf(), 'GitHub Server');
    // While the user types, hyphens at the ends stay, or the next word could never be begun. The
    // two spaces become one hyphen, and so does `!-`.
    const typed = withSlug(named, '-My  Slug!-');
    expect([named.slug, typed.slug, withName(typed, 'Other').slug]).toEqual([
      'github-server',
      '-my-slug-',
      '-my-slug-',
    ]);
    // Only the request gets the trimmed slug: `-my-slug-` goes out as `my-slug`.
    expect(toInput(typed, undefined).slug).toBe('my-slug');
  });

  it('leaves the stored icon alone, unless there is a new one or the user has removed it', () => {
    // The three cases in order: an icon that is merely shown again, a draft whose icon is empty,
    // and a newly uploaded one given as second argument.
    const icons = [
      toInput({ ...draftOf(), icon: '📝' }, undefined),
      toInput(draftOf(), undefined),
      toInput(draftOf(), 'x'),
    ];
    // `undefined` and the empty text must stay apart: the first means no change, the second a
    // removal.
    expect(icons.map(({ icon }) => icon)).toEqual([undefined, '', 'x']);
  });

  it('sends untouched arguments as they were stored or pasted, and others line by line', () => {
    // Chosen so that one line for each argument can't hold them: a line break inside one, an empty
    // one, and one with spaces around it.
    const args = ['-c', 'import sys\nrun( 1 )', '', ' x '];
    const stored = draftOf({ tools: [] as McpTool[], quickStart: { transport: 'stdio', args } } as McpDetail);
    const pasted = { ...draftOf(), ...planImport(draftOf(), { args }).patch };
    // One more line break is enough to make the text differ from what was stored, so the arguments
    // are then read from the text.
    const retyped = { ...stored, argsText: `${stored.argsText}\n` };
    // Read by lines, the script falls into two arguments, the empty one is dropped and ` x ` is
    // trimmed.
    expect([stored, pasted, retyped].map((draft) => toInput(draft, undefined).args)).toEqual([
      args,
      args,
      ['-c', 'import sys', 'run( 1 )', 'x'],
    ]);
    // Looks through the whole draft, because the untouched arguments survive beside `argsText` and
    // would have to go as well.
    expect(JSON.stringify(withoutConnection(stored, stored))).not.toContain('import sys');
  });

  it('publishes each name once, and never what a user is to supply without being asked', () => {
    // Trimmed, ` X ` and `X` are one name, so these four rows make two entries; the blank row has
    // no name and drops out.
    const rows = [
      { key: ' X ', value: '1', userSupplied: true },
      { key: 'X', value: '2', userSupplied: false },
      { key: '__proto__', value: 'data', userSupplied: false },
      BLANK_ENTRY,
    ];
    // Compared as pairs, since `__proto__` written in an object literal would set the prototype
    // instead of making a member. `X` keeps its first place but takes the later value, `2`.
    expect(Object.entries(entriesToWire(rows).values)).toEqual([
      ['X', '2'],
      ['__proto__', 'data'],
    ]);
    // One marked row is enough to list the name, even though the later row of that name has no
    // mark.
    expect(entriesToWire(rows).userSupplied).toEqual(['X']);
    // The same new name gives two results: with an empty value the row is left to the users, with
    // a value already there it stays as it was.
    expect(renameEntry(BLANK_ENTRY, 'TOKEN').userSupplied).toBe(true);
    expect(renameEntry({ ...BLANK_ENTRY, value: 'v' }, 'TOKEN').userSupplied).toBe(false);
    // The name is reported trimmed, as it would be sent.
    expect(sharedSecretKeys([{ key: ' API_KEY ', value: 'v', userSupplied: false }])).toEqual(['API_KEY']);
  });

  it('fills only what is still empty from a pasted configuration', () => {
    const fields = {
      name: 'db',
      slug: 'db',
      transport: 'stdio',
      command: 'npx',
      args: ['-y'],
      envKeys: ['A', 'KEY'],
    } as const;
    // `as const` makes the lists in `fields` readonly, so both are given again as ordinary arrays.
    const { count, patch } = planImport(draftOf(), { ...fields, args: ['-y'], envKeys: ['A', 'KEY'] });
    // Six fields were empty and are filled. Of the two variables only `KEY` looks like a secret's
    // name, so only its row is left to the users.
    expect([count, patch.envRows?.map((row) => row.userSupplied)]).toEqual([6, [false, true]]);
    const filled = { ...draftOf(), ...patch };
    // A second import must not replace the command or the name that is there. The header name adds
    // nothing either, though the first import brought no headers.
    expect(planImport(filled, { name: 'other', command: 'rm', headerKeys: ['H'] }).count).toBe(0);
  });

  it.each([
    [{}, 'Name is required', 'basics'],
    [{ name: 'n' }, 'Please select a category', 'basics'],
    [{ name: 'n', category: 'c' }, 'Service URL is required', 'connection'],
    [{ name: 'n', category: 'c', transport: 'stdio' as const }, 'Start command is required', 'connection'],
    [
      { name: 'n', category: 'c', url: 'u', headerRows: [{ ...BLANK_ENTRY, key: 'k'.repeat(129) }] },
      'Each header name must be at most 128 characters',
      'connection',
    ],
    [{ tags: ['!'] }, 'Tags can only contain letters, digits, spaces, and - _ . / # +', 'basics'],
  ])('finds the first problem of %j', (change, text, step) => {
    // The first rows add one field at a time and so pin the order of the checks: name, category,
    // then the connection. The last row has no name either, yet its tag is reported, so tags are
    // checked before the name is asked for. The header name is one character over its limit of
    // 128.
    expect(findProblem({ ...draftOf(), ...change })).toEqual({ text, step });
  });

  it('lets a new version go without a category, which can’t be chosen there', () => {
    // The second argument stands for a new version; the same draft without it would be stopped for
    // its missing category.
    expect(findProblem({ ...draftOf(), name: 'n', url: 'u' }, true)).toBeUndefined();
  });

  it('adds pasted tags up to the first that is there already', () => {
    // `b` and `c` are added, then the second `b` ends the run without a problem, so `d` is never
    // reached. The first comma is a full-width one.
    expect(addTags(['a'], 'b，c, b,d').tags).toEqual(['a', 'b', 'c']);
    expect(addTags([], '好'.repeat(25)).problem).toBe('A tag can have at most 24 characters');
  });

  it('shortens what a server says of its tools', () => {
    const answered = [{ name: 'a', description: 'x'.repeat(600) }, { name: 'b' }, { name: 'c', description: null }];
    const { tools, cut } = takeProbedTools(answered as never);
    // 600 characters are cut to 500, and a description that is absent or null becomes an empty
    // text. `cut` is 1 because one tool was shortened.
    expect([tools.map(({ description }) => description.length), cut]).toEqual([[500, 0, 0], 1]);
  });

  it.each([
    ['published', 'private', 'private', false],
    ['published', 'private', 'space', true],
    ['published', 'system', undefined, false],
    ['draft', 'private', 'private', true],
  ] as const)(
    'a %s connector for %s that goes to %s offers publication: %s',
    (listingState, visibility, next, offered) => {
      // A published connector is offered publication only where it goes from private to the space;
      // a draft is offered it even when it stays private.
      expect(offersPublication({ listingState, visibility }, next)).toBe(offered);
    },
  );
});

describe('saving', () => {
  const detail = { id: 'p1', version: '1.0.0', listingState: 'draft', visibility: 'private' } as McpDetail;

  // Members of `change` replace the api's default answers, so a test names only the call that it
  // cares about.
  function open(change: object = {}) {
    const api = {
      listConnectorCategories: vi.fn(async () => ['Data']),
      probeMcpTools: vi.fn(),
      uploadMcpIcon: vi.fn(),
      createMcp: vi.fn(async () => ({ id: 'p1' })),
      updateMcp: vi.fn(async () => detail),
      buildConnectorReviewContent: vi.fn(),
      createReviewRequest: vi.fn(),
      publishPlugin: vi.fn(async () => ({ displayStatus: 'published' })),
      ...change,
    };
    // No connector is passed, so the form is for a new one, and its first save has to create it.
    const vm = new ConnectorFormVM(undefined, false, api as never);
    vm.didMount();
    vm.edit({ name: 'n', category: 'Data', url: 'https://x.test' });
    return { vm, api };
  }

  it('makes no second connector when the publication is tried again', async () => {
    const publishPlugin = vi
      .fn()
      .mockRejectedValueOnce(new Error('Down'))
      .mockResolvedValue({ displayStatus: 'published' });
    // The first publication fails and later ones succeed, while the upload and the creation work
    // from the start.
    const { vm, api } = open({ publishPlugin, uploadMcpIcon: vi.fn(async () => 'https://x.test/i.png') });
    vm.icon.pick(new File(['png'], 'i.png', { type: 'image/png' }));
    // The connector exists although publishing failed, so the result says it is stored and has no
    // notice.
    expect(await vm.save(true)).toEqual({ isStored: true });
    const failure = await screen.findByRole('alert');
    expect(failure.textContent).toContain('Down Draft saved — retrying will not create a duplicate plugin.');

    // If the session ends now, the next form is for another connector.
    vm.keep('page');
    expect(new ConnectorFormVM(undefined, false, api as never).draft.name).toBe('');
    // The same form goes on with the id from its first save: it updates `p1` and then publishes.
    expect(await vm.save(true)).toEqual({ isStored: true, notice: 'Published' });
    expect(api.createMcp).toHaveBeenCalledOnce();
    // The picked icon went along with the creation, so the retry must not send it again.
    const withSameIcon = expect.objectContaining({ icon: undefined });
    expect(api.updateMcp).toHaveBeenCalledExactlyOnceWith('p1', withSameIcon, expect.anything());
  });

  it('sends the changelog of a saved draft from its row, until it is listed', async () => {
    const { vm } = open();
    vm.edit({ visibility: 'space' });
    vm.setChangelog(' First release ');
    await vm.save(false);
    // Once saved, the form's own draft is gone from the kept ones; keys that begin with `CHOICE`
    // may remain.
    expect(keptDraftKeys('ann').filter((key) => !key.startsWith(CHOICE))).toEqual([]);
    const publish = vi.fn<typeof publishPlugin>();
    const actions = new ListingActions({ reload: vi.fn(), publish });
    // A pending review keeps the changelog for another try, so the second call sends it again. The
    // first `published` uses it up, and the third call has none.
    for (const displayStatus of ['pending_review', 'published', 'published']) {
      publish.mockResolvedValueOnce({ displayStatus } as never);
      await actions.publish('p1', '1.0.0');
    }
    expect(publish.mock.calls.map(([{ changelog }]) => changelog)).toEqual([
      'First release',
      'First release',
      undefined,
    ]);
  });

  describe('of a listed connector', () => {
    const listed = {
      ...detail,
      listingState: 'published',
      visibility: 'space',
      name: 'Trails',
      tags: [],
      tools: [],
      quickStart: { transport: 'stdio', command: 'npx', args: ['-y'], env: { TOKEN: 'old' } },
    } as unknown as McpDetail;
    const change = {
      slogan: 'Faster',
      argsText: '-x',
      envRows: [{ key: 'TOKEN', value: 'new secret', userSupplied: false }],
    };
    // The connection comes back empty, even the command, which `change` doesn't touch. The
    // variable keeps its name but loses its value, and the slogan survives.
    const comesBack = { slogan: 'Faster', command: '', argsText: '', envRows: [{ key: 'TOKEN', value: '' }] };

    it('leaves out what was changed of the connection when an expired session brings the form back', () => {
      const vm = new ConnectorFormVM(listed);
      vm.edit(change);
      vm.keep('page');
      expect(JSON.stringify({ ...sessionStorage })).not.toContain('new secret');
      const { draft } = new ConnectorFormVM(listed);
      // With its connection emptied, the draft can't pass the check until the user has entered the
      // command again.
      expect([draft, findProblem(draft, true)?.text]).toMatchObject([comesBack, 'Start command is required']);

      // The chosen transport is kept although the address is not, so the form now asks for a URL
      // instead of a command.
      vm.edit({ transport: 'sse', url: 'https://x.test' });
      vm.keep('page');
      expect(findProblem(new ConnectorFormVM(listed).draft, true)?.text).toBe('Service URL is required');
    });

    it('begins the next version with the one that the reviewers had, until another is listed', async () => {
      const createReviewRequest = vi.fn(async () => ({ status: 'pending', pluginId: 'p1' }));
      const api = { buildConnectorReviewContent: vi.fn(), createReviewRequest };
      const vm = new ConnectorFormVM(listed, true, api as never);
      vm.edit(change);
      vm.setVersion('2.0.0');
      vm.setChangelog('Rewritten');
      expect((await vm.save(true)).notice).toContain('Submitted');

      // Built after the submission, this form starts from what was sent for review, again without
      // its connection.
      const next = new ConnectorFormVM(listed, true);
      expect(next).toMatchObject({ version: '2.0.0', changelog: 'Rewritten', draft: comesBack });
      // What the form filled in by itself is not the user's unfinished work.
      expect(next.isUnfinished()).toBe(false);
      // The submitted version is now the listed one, so its kept copy no longer applies: the form
      // starts from the listed values, with the version raised from 2.0.0 to 2.0.1.
      const afterApproval = new ConnectorFormVM({ ...listed, version: '2.0.0' }, true);
      expect(afterApproval).toMatchObject({ version: '2.0.1', changelog: '', draft: { argsText: '-y' } });
    });
  });

  it('sends one request for two presses, and says nothing once the space has changed', async () => {
    const { vm, api } = open();
    // Neither save is awaited, so the space changes before either can get past its first wait.
    const saves = [vm.save(true), vm.save(true)];
    applyImSpaceContext({ space_id: 'b', name: 'B' });
    expect(await Promise.all(saves)).toEqual([{ isStored: false }, { isStored: false }]);
    // `isSaving` has to fall back to false too, or the form would stay locked after the change.
    expect([api.createMcp.mock.calls.length, api.publishPlugin.mock.calls.length, vm.isSaving]).toEqual([0, 0, false]);
  });

  it('counts only what the user has filled in as worth keeping', async () => {
    const { vm } = open();
    const fresh = new ConnectorFormVM(undefined, false, { listConnectorCategories: async () => ['Data'] } as never);
    // Loading fills in the category without the user, so it must not make the form count as
    // unfinished.
    await fresh.loadCategories();
    expect([fresh.draft.category, fresh.isUnfinished(), vm.isUnfinished()]).toEqual(['Data', false, true]);
  });

  it('lets the tools of a closed form’s server go', async () => {
    const { vm } = open({ probeMcpTools: async () => ({ ok: true, tools: [{ name: 'late', description: '' }] }) });
    const probe = vm.probe();
    // The form closes while the probe is still under way; its late answer must not reach the
    // draft.
    vm.didUnMount();
    await probe;
    expect(vm.draft.tools).toEqual([]);
  });
});
