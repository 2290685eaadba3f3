/*
 * Checks the view models of the edit and install dialogs without drawing anything. Their requests
 * are replaced by fakes passed to the constructor, and mounting and unmounting are called by hand.
 * The edit cases follow what is stored, published and reported, also after a failure or an early
 * close. The install cases follow the preselection, the retries and an installation that outlives
 * its dialog.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { resetApp } from '@/framework/testing/testApp';
import { type EditableExpert, ExpertEditVM } from './ExpertEditVM';
import { InstallVM } from './InstallVM';

afterEach(resetApp);

/**
 * The starting point for each case: private and already published. Cases override only what they
 * are about.
 */
const coach: EditableExpert = {
  id: 'coach',
  kind: 'agent',
  name: 'Coach',
  visibility: 'private',
  listingState: 'published',
  version: '1.2.0',
};

/**
 * Mounting is part of the setup because save publishes and reports its outcome only while the
 * dialog counts as open.
 */
function edit(expert: Partial<EditableExpert>) {
  const updateExpertVisibility = vi.fn(async () => {});
  const publishPlugin = vi.fn(
    async () => ({ pluginId: 'coach', listingState: 'draft', displayStatus: 'published' }) as const,
  );
  const vm = new ExpertEditVM({ ...coach, ...expert }, { updateExpertVisibility, publishPlugin });
  vm.didMount();
  return { vm, updateExpertVisibility, publishPlugin };
}

// Moving a published expert from private to space takes it off the list and calls for a new
// publication. A draft needs publishing even when nothing changed, but has no listing to lose.
it.each<[Partial<EditableExpert>, changes: boolean, needsPublishing: boolean, unlists: boolean]>([
  [{}, true, true, true],
  [{}, false, false, false],
  [{ listingState: 'draft' }, true, true, false],
  [{ listingState: 'draft' }, false, true, false],
])('an expert that is %j asks for what it needs', (expert, changes, needsPublishing, unlists) => {
  const { vm } = edit(expert);
  if (changes) vm.setVisibility('space');
  expect(vm).toMatchObject({ isChanged: changes, needsPublishing, unlists });
});

it('publishes what the platform shows to everyone without touching its visibility', async () => {
  // "system" can't be chosen in the dialog, so the view model holds undefined, and undefined never
  // counts as a change. Saving therefore skips the visibility and goes straight to publishing.
  const { vm, updateExpertVisibility, publishPlugin } = edit({ visibility: 'system', version: '' });
  expect([vm.visibility, vm.isChanged]).toEqual([undefined, false]);
  expect(await vm.save(true)).toEqual({ isStored: false, notice: 'Published' });
  expect(updateExpertVisibility).not.toHaveBeenCalled();
  expect(publishPlugin).toHaveBeenCalledWith({ pluginId: 'coach', version: '' }, { spaceId: '' });
});

it('compares with what was stored last, when the publication after it has failed', async () => {
  const { vm, updateExpertVisibility, publishPlugin } = edit({});
  // Only the first publication fails; the next one falls back to the answer set up in edit.
  publishPlugin.mockRejectedValueOnce(new Error('No reviewer'));
  vm.setVisibility('space');
  // The visibility was written before the publication failed, so the outcome says stored and has
  // no notice.
  expect(await vm.save(true)).toEqual({ isStored: true });
  expect(vm).toMatchObject({ error: 'No reviewer', isChanged: false, needsPublishing: true });

  // Private was the value at the start, but "space" is stored by now. Compared with the starting
  // value this would look unchanged, and the second update would never be sent.
  vm.setVisibility('private');
  expect(await vm.save(true)).toEqual({ isStored: true, notice: 'Published' });
  expect(updateExpertVisibility.mock.calls).toEqual([
    ['coach', 'space', { spaceId: '' }],
    ['coach', 'private', { spaceId: '' }],
  ]);
});

it('publishes and tells nothing once the dialog has gone', async () => {
  const { vm, publishPlugin } = edit({});
  vm.setVisibility('space');
  // Save runs up to its first await at once, so the update of the visibility is already sent when
  // the dialog goes. The publication would come after it and is left out.
  const saving = vm.save(true);
  vm.didUnMount();
  expect(await saving).toEqual({ isStored: false });
  expect(publishPlugin).not.toHaveBeenCalled();

  // Nothing changes here, so publishing is the first request and is sent before the unmount. It
  // can't be called back, and only its outcome is withheld.
  const late = edit({ listingState: 'draft' });
  const publishing = late.vm.save(true);
  late.vm.didUnMount();
  expect(await publishing).toEqual({ isStored: false });
  expect(late.publishPlugin).toHaveBeenCalled();
});

it('prefers a runtime that is ready, and takes another when none is', async () => {
  // "plain" has no status and still counts as ready, so it comes before "on", which is later in
  // the list, while "off" is passed over. In "b" the offline one is the only choice.
  const runtimes: Record<string, { id: string; name: string; status?: string }[]> = {
    a: [
      { id: 'off', name: 'Off', status: 'Offline' },
      { id: 'plain', name: 'Plain' },
      { id: 'on', name: 'On', status: 'RUNNING' },
    ],
    b: [{ id: 'off', name: 'Off', status: 'Offline' }],
  };
  const vm = new InstallVM(coach, {
    getSkeinWorkspaces: async () => Object.keys(runtimes).map((id) => ({ id, name: id })),
    getSkeinRuntimes: async (id) => runtimes[id] ?? [],
    installToSkein: async () => {},
  });
  vm.didMount();
  await vi.waitFor(() => expect(vm).toMatchObject({ workspaceId: 'a', runtimeId: 'plain', mayInstall: true }));
  vm.chooseWorkspace('b');
  // Checked without waiting: the runtime of "a" is gone at once, before those of "b" have arrived.
  expect(vm.mayInstall).toBe(false);
  await vi.waitFor(() => expect(vm.runtimeId).toBe('off'));
  // The fake knows no "c" and answers with an empty list, so no runtime is chosen and installing
  // stays impossible.
  vm.chooseWorkspace('c');
  await vi.waitFor(() => expect(vm).toMatchObject({ runtimes: [], mayInstall: false }));
  vm.didUnMount();
});

it('asks again for the places that couldn’t be read, and a late installation closes nothing', async () => {
  // Each list fails on its first reading and succeeds afterwards, so the two errors come one after
  // the other.
  const getSkeinWorkspaces = vi.fn(async () => [{ id: 'a', name: 'A' }]).mockRejectedValueOnce(new Error('Offline'));
  const getSkeinRuntimes = vi.fn(async () => [{ id: 'on', name: 'On' }]).mockRejectedValueOnce(new Error('Busy'));
  const vm = new InstallVM(coach, { getSkeinWorkspaces, getSkeinRuntimes, installToSkein: async () => {} });
  vm.didMount();
  await vi.waitFor(() => expect(vm).toMatchObject({ error: 'Offline', workspaces: [] }));
  // No workspace is set yet, so this reads the workspaces again. That works, "a" is chosen, and
  // now the first reading of the runtimes fails.
  vm.retry();
  await vi.waitFor(() => expect(vm).toMatchObject({ error: 'Busy', workspaceId: 'a' }));
  // Renewing acts here only because an error stands. As "a" is already chosen, just the runtimes
  // are read again, and the count of two for the workspaces proves it.
  vm.renew();
  await vi.waitFor(() => expect(vm).toMatchObject({ error: '', mayInstall: true }));
  expect(getSkeinWorkspaces).toHaveBeenCalledTimes(2);

  // The installation begins before the unmount and succeeds after it. The answer is still false,
  // as there is no dialog left to close.
  const installing = vm.install();
  vm.didUnMount();
  expect(await installing).toBe(false);
});
