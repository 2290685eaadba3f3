/*
 * Checks which version number is proposed after a given one, and follows one review submission
 * through a view model whose snapshot reader and sender are mocks. The second test is one
 * sequence: a step builds on the snapshot, changelog or error left by those before it.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { applyImSpaceContext } from '@/chat/store/spaceContext';
import { resetApp, signInApp } from '@/framework/testing/testApp';
import { proposedVersion } from '../rules/versions';
import { ReviewSubmissionVM } from './ReviewSubmissionVM';

beforeEach(() => signInApp({ uid: 'ann', token: 't' }));
afterEach(() => resetApp());

// Leading digits of a part count, so "3-rc" is 3 and "02" is 2, while "x" yields no number and the
// proposal starts again at 1.0.0.
it.each([
  [undefined, '1.0.0'],
  ['1.2', '1.0.0'],
  ['1.2.3.4', '1.0.0'],
  ['1.2.x', '1.0.0'],
  ['1.2.3-rc', '1.2.4'],
  ['V2.0.9', '2.0.10'],
  ['01.02.03', '1.2.4'],
])('after %s proposes %s', (current, next) => expect(proposedVersion(current)).toBe(next));

const SNAPSHOT = { relations: [], content: { manifestJson: { a: 1 }, pluginJson: { b: 2 } } };

it('freezes what was read at the opening, and reads it again in another space', async () => {
  const submit = vi.fn().mockRejectedValueOnce(new Error('Busy')).mockResolvedValue({ status: 'approved' });
  const loadSnapshot = vi.fn(async () => SNAPSHOT);
  const vm = new ReviewSubmissionVM(
    { pluginId: 'p', name: 'n', version: '2.1.0', isUpgrade: true, loadSnapshot },
    submit,
  );
  vm.didMount();
  await vi.waitFor(() => expect(vm.maySubmit).toBe(true));

  // This attempt must stop before the mock, or it would use up the single rejection that the next
  // attempt reports as Busy.
  expect([await vm.submit(), vm.error]).toEqual([undefined, 'Version and changelog are required']);
  vm.setChangelog(' New ');
  expect([await vm.submit(), vm.error]).toEqual([undefined, 'Busy']);
  expect(await vm.submit()).toBe('Published');
  const sent = { pluginId: 'p', version: '2.1.1', changelog: 'New', relations: [], ...SNAPSHOT.content };
  expect(submit).toHaveBeenLastCalledWith(sent);

  applyImSpaceContext({ space_id: 'b', name: 'B' });
  expect(vm.maySubmit).toBe(false);
  await vm.load();
  // Two reads in all, one at mounting and one here: the submissions in between reused the first
  // snapshot.
  expect([vm.maySubmit, loadSnapshot.mock.calls.length]).toEqual([true, 2]);
  vm.didUnMount();
});
