/*
 * Tests how GroupMdVM treats typed text when saving, closing and reopening overlap. The two data
 * source methods are replaced by mocks around one variable that plays the server's document, so
 * several view models opened in a test see each other's saves. Promises that a test resolves by
 * hand hold an answer back until the awkward moment has been set up.
 */
import { screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, type Mock, vi } from 'vitest';
import { ZERuv } from '@/framework/app/ZERuv';
import { resetApp, signInApp } from '@/framework/testing/testApp';
import { DataSourceModule } from '@/im/sources/DataSourceModule';
import { Channel } from '@/imClient/records';
import { GroupMdVM } from './GroupMdVM';

/**
 * What the server holds. It is read when a mock is called, so a later load sees an earlier save.
 */
let stored = 'Be brief';
let save: Mock;

// The app has to be signed in and the data source module set up before its methods can be spied
// on.
beforeEach(() => {
  signInApp({ uid: 'ann', token: 't' });
  new DataSourceModule().init();
  const source = ZERuv.dataSource.channelDataSource;
  stored = 'Be brief';
  vi.spyOn(source, 'getGroupMd').mockImplementation(async () => ({ content: stored, version: 1 }));
  save = vi.spyOn(source, 'updateGroupMd').mockImplementation(async (_channel, content) => {
    stored = content;
    return { content, version: 2 };
  });
});
afterEach(() => resetApp());

/**
 * Loads without mounting, so such a view model doesn't hear of saves made by others. Tests that
 * need this call didMount themselves.
 */
async function open() {
  const vm = new GroupMdVM(new Channel('launch', 2));
  await vm.load();
  return vm;
}

it('keeps a text whose save fails after its editor has closed, and only that', async () => {
  // In the first round the save is refused and the reopened editor must offer the text as
  // unfinished. In the second it succeeds, and the same text must come back as the stored one.
  for (const isUnfinished of [true, false]) {
    if (isUnfinished) save.mockRejectedValueOnce(new Error('offline'));
    const vm = await open();
    vm.setContent('Be kind');
    // Not awaited, so that the editor closes while the save is still running.
    const saving = vm.save();
    vm.didUnMount();
    await saving;
    const next = await open();
    expect([next.content, next.isUnfinished()]).toEqual(['Be kind', isUnfinished]);
    next.didUnMount();
  }
});

it.each([
  ['nothing', 'Be kind'],
  ['only what was typed since', 'Be kind and calm'],
])('has %s to save once the editor before it has got through', async (_, typed) => {
  const vm = await open();
  vm.setContent('Be kind');
  // Holds the first editor's save back until the second one is open and has been typed into.
  let answer = () => {};
  const answered = new Promise<void>((resolve) => {
    answer = resolve;
  });
  save.mockImplementationOnce(async (_channel, content) => {
    await answered;
    stored = content;
  });
  const saving = vm.save();
  vm.didUnMount();
  const next = new GroupMdVM(new Channel('launch', 2));
  next.didMount();
  // The second editor has picked up the kept "Be kind" while the server still says "Be brief",
  // hence the unfinished state.
  await vi.waitFor(() => expect(next.isUnfinished()).toBe(true));
  next.setContent(typed);
  answer();
  await saving;
  // The finished save makes "Be kind" the stored text for the second editor too. Typing exactly
  // that leaves nothing to do, and the longer text remains a change.
  expect(next.isUnfinished()).toBe(typed !== 'Be kind');
  await next.save();
  expect(stored).toBe(typed);
  next.didUnMount();
});

it('loses nothing that is typed during a save, and shows no text from before it', async () => {
  const vm = await open();
  let answer = () => {};
  const early = new Promise<{ content: string; version: number }>((resolve) => {
    answer = () => resolve({ content: 'Be brief', version: 1 });
  });
  // Only the next call, made by renew(), gets the delayed answer. The save's own look at the
  // stored text uses the normal mock again.
  vi.mocked(ZERuv.dataSource.channelDataSource.getGroupMd).mockReturnValueOnce(early);
  vm.renew();
  vm.setContent('Be kind');
  await vm.save();
  answer();
  // Lets the pending promise callbacks run, so that the late "Be brief" has had its chance to do
  // harm.
  await new Promise((resolve) => setTimeout(resolve));
  expect(vm.content).toBe('Be kind');

  vm.setContent('Be calm');
  const saving = vm.save();
  vm.setContent('Be calm and kind');
  vm.didUnMount();
  await saving;
  // The kept text must carry "Be calm" as its base by now. With the older base "Be kind", the next
  // save would take the stored text for somebody else's and refuse to write.
  const next = await open();
  await next.save();
  expect(stored).toBe('Be calm and kind');
});

it('never writes over somebody else’s change unseen, nor drops a typed text for it', async () => {
  const [vm, other] = [await open(), await open()];
  vm.setContent('Be kind');
  other.setContent('Be bold');
  await other.save();
  // Mustn't replace the typed text, although the stored one has changed.
  vm.renew();
  await vm.save();
  await screen.findByText(/Somebody else has changed GROUP.md/);
  expect([stored, vm.content]).toEqual(['Be bold', 'Be kind']);
  // The refused save has taken "Be bold" as the new base, so this second one is let through.
  await vm.save();
  expect([stored, vm.isUnfinished()]).toEqual(['Be kind', false]);

  other.setContent('Be quiet');
  other.keep();
  expect((await open()).content).toBe('Be quiet');
  // With nothing typed any more, a renewal may take over the stored text.
  other.setContent(other.originalContent);
  other.renew();
  await vi.waitFor(() => expect(other.content).toBe('Be kind'));
});
