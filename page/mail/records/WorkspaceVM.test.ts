/*
 * Tests `WorkspaceVM` against a gateway whose answers are held back until a test gives them, so
 * that late, overtaken and failed requests can be played in an exact order. Each test starts in
 * the mailbox "support" and usually calls `opened()`, which mounts a view model and waits for its
 * folders. Requests are addressed by their index in order of sending, so one request more or less
 * in a test shifts all later indexes. Other parts of the app are played through events on
 * `ZERuv.mittBus`.
 */
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import { heldRequests } from '@/bots/testing/heldRequests';
import { ZERuv } from '@/framework/app/ZERuv';
import { resetApp } from '@/framework/testing/testApp';
import { MailService } from '../gateway/mailService';
import type { Mailbox, MailMessage, MailMessagePage } from '../gateway/records';
import { awaitAgentMailboxContext, failAgentMailboxContext, replaceAgentMailboxContext } from '../mailboxContext';
import { testAgentMailbox, testFolder, testMessage } from '../testing/testMail';
import { WorkspaceVM } from './WorkspaceVM';

const FOLDERS = ['Inbox', 'Sent'].map((name) => testFolder(name));

/**
 * Replacing the context stands for the user entering a mailbox, and works before and after the
 * view model is mounted.
 */
const enter = (id: string) => replaceAgentMailboxContext({ spaceId: 'acme', mailbox: testAgentMailbox(id) });

beforeEach(() => enter('support'));
// The mailbox context and the app's state are shared by the tests, so both are put back for the
// next one.
afterEach(() => {
  awaitAgentMailboxContext();
  resetApp();
});

/** A list whose folders have come. Answers to its pages are given by hand. */
async function opened(folders: Mailbox[] = FOLDERS) {
  // Pages and keyword changes are held apart, so each has its own count from 0.
  const [pages, keywords] = [heldRequests<MailMessagePage>(), heldRequests()];
  const listMailboxes = vi.fn(async () => folders);
  const vm = new WorkspaceVM(
    { role: 'inbox' },
    {
      ...MailService,
      // Never settles, so no change of state triggers a request that a test hasn't asked for.
      getState: () => new Promise(() => {}),
      listMailboxes,
      listMessages: pages.request,
      updateKeywords: keywords.request,
    },
  );
  vm.didMount();
  onTestFinished(() => vm.didUnMount());
  // Compares by identity: the very array that the gateway gave has arrived, and not just an equal
  // one.
  await vi.waitFor(() => expect(vm.mailboxes).toBe(folders));
  const asked = () => pages.calls.map(([query]) => query as { mailbox: string; offset: number; search: string });
  // A plain string becomes a test mail with that id. The total is the number of mails given,
  // unless a test wants more pages.
  const answer = (index: number, messages: (string | MailMessage)[], total = messages.length) =>
    pages.answer(index, { messages: messages.map((one) => (typeof one === 'string' ? testMessage(one) : one)), total });
  return { vm, pages, keywords, listMailboxes, asked, answer, shown: () => vm.messages.map(({ id }) => id) };
}

/**
 * Five minutes are the fallback interval of `StatePoll`. It works only if `setInterval` was faked
 * before `opened()`, since a real timer doesn't follow the fake clock.
 */
const refreshQuietly = async () => {
  await vi.advanceTimersByTimeAsync(300_000);
};

it('keeps the folder, the search and the selection of a silent refresh, and shows no spinner', async () => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  const { vm, answer, pages } = await opened();
  await answer(0, ['a', 'b']);
  vm.selectMessage('b');
  await refreshQuietly();
  expect([pages.calls.length, vm.loading]).toEqual([2, false]);
  await answer(1, ['new', 'a']);
  // The answer no longer lists "b", yet it stays selected: a refresh that nobody asked for must
  // not change the mail being read.
  expect([vm.selectedMessageId, vm.messages.length]).toEqual(['b', 2]);

  await refreshQuietly();
  await pages.fail(2, new Error('Offline'));
  // A silent refresh fails silently too, and the two mails stay.
  expect([vm.failure, vm.messages.length]).toEqual([undefined, 2]);

  // The user waits for this one, so the refresh that overtakes it isn't silent.
  vm.setPage(2);
  // Request 3 is the page turn and request 4 this refresh. Only 4 is answered, and that has to end
  // the loading for both.
  await refreshQuietly();
  expect(vm.loading).toBe(true);
  await answer(4, ['c'], 31);
  expect([vm.loading, vm.selectedMessageId]).toEqual([false, 'c']);
});

it('goes to the last page there is, and puts the next mail into the place of a deleted one', async () => {
  const { vm, answer, asked, shown } = await opened();
  // A page has 30 mails, so 61 make three pages, the last with a single mail at offset 60.
  await answer(0, ['first'], 61);
  vm.setPage(3);
  await answer(1, ['last'], 61);
  vm.removeMessage('last');
  ZERuv.mittBus.emit('mail-changed');
  // Deleting the only mail of page 3 leads to page 2, where nothing can be selected until its
  // mails arrive.
  expect([vm.page, vm.selectedMessageId, vm.loading]).toEqual([2, '', true]);
  await answer(3, ['last', 'other'], 61);
  // The answer still lists the deleted mail. It is left out, and the selection falls on the next
  // one.
  expect([shown(), vm.selectedMessageId]).toEqual([['other'], 'other']);

  vm.setPage(3);
  // Twelve mails fill only one page, so the empty answer for offset 60 leads to another request,
  // at offset 0.
  await answer(4, [], 12);
  await answer(5, ['only']);
  expect([asked().map(({ offset }) => offset), vm.page, shown()]).toEqual([[0, 60, 30, 30, 60, 0], 1, ['only']]);
});

it('goes on to the mail behind a deleted one, and brings none back while the gateway still lists it', async () => {
  const { vm, answer, shown } = await opened();
  await answer(0, ['a', 'b', 'c']);
  vm.selectMessage('b');
  vm.removeMessage('b');
  expect(vm.selectedMessageId).toBe('c');
  vm.removeMessage('a');
  // Removing a mail that isn't selected leaves the selection alone.
  expect(vm.selectedMessageId).toBe('c');
  vm.reload();
  await answer(1, ['a', 'b', 'c']);
  // The gateway still counts three mails; the two deleted ones are taken off the total as well.
  expect([shown(), vm.total]).toEqual([['c'], 1]);
});

it('brings no deleted mail back while the page before it is on its way', async () => {
  const { vm, answer, shown } = await opened();
  await answer(0, ['first'], 32);
  vm.setPage(2);
  await answer(1, ['a', 'b'], 32);
  vm.removeMessage('a');
  vm.reload();
  await answer(2, [], 30);
  // With 30 mails left there is no page 2. Until page 1 arrives the old rows stay in view, still
  // without "a".
  expect([shown(), vm.page]).toEqual([['b'], 1]);
});

it('tells the sidebar at once into which folder the user is led', async () => {
  await opened();
  const told = vi.fn();
  ZERuv.mittBus.on('mail-folder-shown', told);
  ZERuv.mittBus.emit('mail-open-sent');
  // Checked without waiting, so the event has to be sent within the same call.
  expect(told.mock.calls).toEqual([['Sent']]);
});

it('has the reader and the sidebar load anew whenever the list does so by itself', async () => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  await opened();
  const told = vi.fn();
  ZERuv.mittBus.on('mail-changed', told);
  await refreshQuietly();
  // Exactly once, as each event makes its listeners load again.
  expect(told).toHaveBeenCalledOnce();
});

it('asks once for a word that is typed letter by letter', async () => {
  const { vm, answer, asked } = await opened();
  await answer(0, ['a']);
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  for (const text of ['r', 'ri', 'rid']) vm.setSearch(text);
  await vi.advanceTimersByTimeAsync(250);
  // The empty search belongs to the first load. Of the three texts only the last is sent, once the
  // typing has paused.
  expect(asked().map(({ search }) => search)).toEqual(['', 'rid']);
});

it('shows a mark at once, keeps it against an older answer, and takes a refused one back', async () => {
  const { vm, answer, keywords } = await opened();
  const unread = testMessage('a', { unread: true, keywords: [] });
  await answer(0, [unread]);
  const refreshed = vi.fn();
  ZERuv.mittBus.on('mail-navigation-refresh', refreshed);
  const state = () => vm.messages.map((message) => [message.unread, message.keywords]);

  // This request leaves before the marks are made, so its answer knows nothing of them.
  vm.reload();
  void vm.markMessageRead(unread);
  void vm.toggleStar(unread);
  void vm.toggleStar(unread);
  await answer(1, [unread]);
  // The older answer doesn't undo the marks. Only two changes were sent, one for reading and one
  // for the star: the second click on the star came while the first was under way and was ignored.
  expect([state(), keywords.calls.length]).toEqual([[[false, ['\\Seen', '\\Flagged']]], 2]);

  await keywords.answer(0);
  await keywords.fail(1, new Error('Refused'));
  // Only the accepted mark has the sidebar refreshed; the refused star is reported as a failure of
  // a `change`.
  expect([refreshed.mock.calls.length, vm.failure?.of]).toEqual([1, 'change']);
  await answer(2, [{ ...unread, unread: false, keywords: ['\\Seen'] }]);
  expect([state(), vm.starringMessageIds.size]).toEqual([[[false, ['\\Seen']]], 0]);
  void vm.toggleStar(unread);
  // A new attempt clears the old failure at once, before its own outcome is known.
  expect(vm.failure).toBeUndefined();
  await keywords.fail(2, new Error('Refused'));

  vm.reload();
  await answer(4, [unread]);
  // No change is pending any more, so the gateway's answer counts, even where it shows the mail as
  // unread again.
  expect(state()).toEqual([[true, []]]);
});

it('marks a mail that was opened without a line as soon as the line is back, unless the gateway refuses it', async () => {
  const { vm, answer, keywords } = await opened();
  const unread = ['a', 'b'].map((id) => testMessage(id, { unread: true, keywords: [] }));
  await answer(0, unread);
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  for (const message of unread) void vm.markMessageRead(message);
  // Status 0 means that no answer came, so the mark is kept and sent again later. The 403 is an
  // answer, so that mark is taken back.
  await keywords.fail(0, { status: 0 });
  await keywords.fail(1, { status: 403 });
  const state = () => [vm.messages.map(({ unread }) => unread), vm.failure?.of];
  expect(state()).toEqual([[false, true], 'change']);
  await vi.advanceTimersByTimeAsync(1000);
  // After a second only "a" is sent again; the refused "b" is not repeated.
  expect(keywords.calls.map(([, id]) => id)).toEqual(['a', 'b', 'a']);
  await keywords.answer(2);
});

it('searches for what was typed before the mailbox had come', async () => {
  const { vm, asked } = await opened();
  // Puts the context back to waiting, so the search is typed while there is no mailbox to send it
  // to.
  awaitAgentMailboxContext();
  vm.setSearch('ridge');
  enter('support');
  await vi.waitFor(() => expect(asked().at(-1)).toMatchObject({ mailbox: 'Inbox', search: 'ridge' }));
});

it('starts afresh in another mailbox, and drops what was asked for the one before', async () => {
  const { vm, answer, shown, listMailboxes } = await opened();
  vm.setUnreadOnly(true);
  enter('alerts');
  await vi.waitFor(() => expect(vm.selectedMailbox).toBe('Inbox'));
  // Request 1 was the filtered list of "support". Its answer comes after the change of mailbox and
  // must not fill the new list.
  await answer(1, ['old']);
  expect([shown(), vm.unreadOnly, listMailboxes.mock.lastCall]).toEqual([[], false, ['alerts']]);
  replaceAgentMailboxContext(null);
  // No mailbox is a settled state, unlike one that is awaited, so nothing is loading.
  expect([vm.loading, vm.mailboxes, vm.mailbox]).toEqual([false, [], undefined]);
});

it('shows nothing, and no failure, when the folder goes whose mails are on their way', async () => {
  const { vm, pages, listMailboxes } = await opened();
  listMailboxes.mockResolvedValueOnce([]);
  vm.reload();
  await vi.waitFor(() => expect(vm.mailboxes).toEqual([]));
  // Request 1 was sent by the reload for a folder that has since gone, so its failure concerns
  // nothing on screen.
  await pages.fail(1, new Error('Aborted'));
  expect([vm.selectedMailbox, vm.loading, vm.failure]).toEqual(['', false, undefined]);
});

it('says that the mailboxes could not be listed, and has them listed again', async () => {
  const { vm } = await opened();
  failAgentMailboxContext(new Error('Offline'));
  expect([vm.failure?.of, vm.loading]).toEqual(['folders', false]);
  // The test plays the part that lists the mailboxes: on `mail-refresh` it goes back to waiting,
  // which clears the failure and shows the loading.
  ZERuv.mittBus.on('mail-refresh', awaitAgentMailboxContext);
  vm.refresh();
  expect([vm.failure, vm.loading]).toEqual([undefined, true]);
});

it('opens a mail that was just sent, though the folder is in view already', async () => {
  const { vm, answer, asked, shown } = await opened();
  await answer(0, ['a']);
  ZERuv.mittBus.emit('mail-open-sent');
  await answer(1, ['older'], 31);
  vm.setSearch('hut');
  vm.setPage(2);
  // The number of requests so far is also the index of the next one, which is answered below.
  const before = asked().length;
  ZERuv.mittBus.emit('mail-open-sent');
  // The match covers the length too: leaving the search and page 2 must cost one request, not one
  // for each.
  expect(asked().slice(before)).toMatchObject([{ mailbox: 'Sent', search: '', offset: 0 }]);
  await answer(before, ['new', 'older']);
  expect([shown(), vm.selectedMessageId]).toEqual([['new', 'older'], 'new']);
});

// The second case has no folder for sent mail. The user then stays in the inbox, and the unread
// filter stays on, whereas moving to "Sent" clears it.
it.each([
  ['its role', FOLDERS, 'Sent'],
  ['nothing, and stays', [testFolder('Inbox'), testFolder('Notes')], 'Inbox'],
])('opens the folder for sent mail by %s', async (_by, folders, expected) => {
  const { vm, asked } = await opened(folders);
  vm.setUnreadOnly(true);
  ZERuv.mittBus.emit('mail-open-sent');
  expect(vm.selectedMailbox).toBe(expected);
  // A filter would hide the mail that was just sent.
  expect(asked().at(-1)).toMatchObject({ mailbox: expected, unread: expected === 'Inbox' });
});
