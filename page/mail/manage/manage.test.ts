/*
 * Checks the naming rules, the setup prompts and the view model of the mailbox list, the last
 * against a gateway whose answers can be held back. The number given to answer or fail counts the
 * requests in the order they were made, so for the loads 0 is the one that mounting starts. This
 * lets a test fix the order of overlapping requests, or change the space in the middle of one. The
 * current space and the mailbox context are shared by the whole app, hence the hooks around each
 * test.
 */
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import { heldRequests } from '@/bots/testing/heldRequests';
import { ZERuv } from '@/framework/app/ZERuv';
import { resetApp } from '@/framework/testing/testApp';
import { noteToldFailures } from '@/framework/testing/toldFailures';
import { MailService } from '../gateway/mailService';
import type { AgentMailbox, AgentMailboxRegistrationView } from '../gateway/records';
import { awaitAgentMailboxContext, getAgentMailboxContext, replaceAgentMailboxContext } from '../mailboxContext';
import { testAgentMailbox } from '../testing/testMail';
import { isValidAgentMailboxLocalpart, localpartProblem } from './localpart';
import { MailboxesVM } from './MailboxesVM';
import { setupPrompt } from './setupPrompt';

beforeEach(() => {
  ZERuv.shared.currentSpaceId = 'acme';
});
afterEach(() => {
  awaitAgentMailboxContext();
  resetApp();
});

it('takes only names that the service can give out', () => {
  // The 64 letters just fit the pattern, as 1 + 62 + 1. ' Alerts ' passes because it is trimmed
  // and lower-cased first.
  const good = ['alerts', ' Alerts ', 'a-b_c.9', 'x'.repeat(64)];
  const unavailable = [
    'admin',
    'mailer-daemon',
    'two..dots',
    '-front',
    'back.',
    'a space',
    'caféteria',
    'x'.repeat(65),
  ];
  expect([...good, ...unavailable, 'four', '  '].filter(isValidAgentMailboxLocalpart)).toEqual(good);
  expect(new Set(unavailable.map(localpartProblem))).toEqual(new Set(['mail.addresses.localpartInvalid']));
  // Four letters are one below the minimum of 5. Blanks alone are invalid too, but count as
  // nothing typed and so give no message.
  expect(['four', '  ', 'alerts'].map(localpartProblem)).toEqual([
    'mail.addresses.localpartTooShort',
    undefined,
    undefined,
  ]);
});

it('puts nothing into a command that could be another one', () => {
  const prompts = (address: string, spaceId: string) =>
    (['openclaw', 'cli'] as const).map((method) => setupPrompt(method, address, spaceId));
  for (const prompt of prompts('a.b+c@x-1.test', 's1')) expect(prompt).toMatch(/--mailbox a\.b\+c@x-1\.test/);
  // Each address fails the pattern in its own way: a semicolon and blanks, a leading dash, a
  // second @, a line feed, a letter outside ASCII, no @ at all.
  for (const address of ['a;rm -rf ~@x.test', '-a@x.test', 'a@b@x.test', 'a@x.test\nid', 'ä@x.test', 'a']) {
    for (const prompt of prompts(address, '$(id)')) {
      expect(prompt).toMatch(/--mailbox <mailbox-address>/);
      expect(prompt).toMatch(/--space(-id)? <space-id>/);
      // The single letter 'a' occurs in the prompt's own words, so for that address the space id
      // is looked for instead.
      expect(prompt).not.toContain(address === 'a' ? '$(id)' : address);
    }
  }
});

const [one, two] = [
  testAgentMailbox('one', { connectState: 'connected', botId: 'b', agentName: 'Bot', deletable: true }),
  testAgentMailbox('two', { deletable: true }),
];

/** The page with two mailboxes, of which the first is selected. */
async function mounted(answers: Partial<typeof MailService> = {}) {
  const view: AgentMailboxRegistrationView = {
    mailboxes: [one, two],
    registeredCount: 2,
    maxMailboxes: 3,
    addressDomain: 'x.test',
  };
  const loads = heldRequests<AgentMailboxRegistrationView>();
  const refreshes = vi.fn();
  ZERuv.mittBus.on('mail-changed', refreshes);
  replaceAgentMailboxContext({ spaceId: 'acme', mailbox: one });
  // The test's own answers come last and so win over the held load.
  const vm = new MailboxesVM({ ...MailService, getAgentMailboxRegistrationView: loads.request, ...answers });
  vm.didMount();
  onTestFinished(() => vm.didUnMount());
  await loads.answer(0, { ...view, mailboxes: [{ ...one, connectState: 'unconnected' }, two] });
  // Must follow the answer, which would overwrite it. From here on the first mailbox counts as
  // connected.
  vm.mailboxes = view.mailboxes;
  return { vm, view, loads, refreshes };
}

const contextId = () => getAgentMailboxContext()?.mailbox.id;

it('keeps the selected mailbox in step, but never that of another space', async () => {
  const revocation = heldRequests();
  const { vm, refreshes } = await mounted({
    revokeAgentMailboxBinding: revocation.request,
    deleteAgentMailbox: async () => {},
  });
  void vm.disconnect(one);
  // Ignored, since one disconnection is under way: the gateway has been called for 'one' alone.
  void vm.disconnect(two);
  expect([vm.isBusy('disconnect', one), revocation.calls]).toEqual([true, [['one']]]);
  await revocation.answer(0, undefined);
  expect(getAgentMailboxContext()?.mailbox).toMatchObject({ connectState: 'unconnected', agentName: undefined });

  await vm.delete(two);
  expect([contextId(), vm.mailboxes.length]).toEqual(['one', 1]);
  // Brings back a second mailbox, to which the selection can fall when the selected one is
  // deleted.
  vm.mailboxes = [one, two];
  await vm.delete(one);
  // Three deeds have succeeded: one disconnection and two deletions. The ignored call announced
  // nothing.
  expect([contextId(), refreshes.mock.calls.length]).toEqual(['two', 3]);

  const deletion = vm.delete(two);
  // The deed noted 'acme' when it began. As the space now differs, the list loses the mailbox but
  // the context stays untouched.
  ZERuv.shared.currentSpaceId = 'lab';
  await deletion;
  expect([contextId(), vm.mailboxes]).toEqual(['two', []]);
});

it('keeps the typed name and the list when a deed fails, and a load drops what came before it', async () => {
  const failure = { status: 409 };
  const { vm, view, loads } = await mounted({ createAgentMailbox: () => Promise.reject(failure) });
  vm.setLocalpart('Orders');
  await vm.create();
  expect([vm.localpart, vm.actionFailure?.error, vm.mailboxes.length]).toEqual(['orders', failure, 2]);

  vm.refresh();
  expect(vm.canCreate).toBe(false);
  vm.refresh();
  // Load 2 was asked for later, so this empty list is dropped. The failure of load 2 then keeps
  // both mailboxes but clears the maximum, which blocks creating.
  await loads.answer(1, { ...view, mailboxes: [] });
  await loads.fail(2, new Error('Invalid'));
  expect([vm.mailboxes.length, vm.maxMailboxes, vm.loading, vm.localpart]).toEqual([2, undefined, false, 'orders']);
});

it('lists a new mailbox once, though another look at the list has found it first', async () => {
  const three = testAgentMailbox('three');
  const creation = heldRequests<AgentMailbox>();
  const { vm, view, loads } = await mounted({ createAgentMailbox: creation.request });
  vm.setLocalpart('three');
  void vm.create();
  vm.renew();
  // Has to come before the creation's answer, because a finished deed drops a load that renew has
  // started. Creating then removes the listed 'three' by its id before adding it again.
  await loads.answer(1, { ...view, mailboxes: [two, three] });
  await creation.answer(0, three);
  expect(vm.mailboxes.map(({ id }) => id)).toEqual(['two', 'three']);
});

it('tells a user who has left the page that a deed has failed', async () => {
  const revocation = heldRequests();
  const { vm } = await mounted({ revokeAgentMailboxBinding: revocation.request });
  void vm.disconnect(one);
  // Unmounting clears the window watcher, and its absence is what makes a failing deed report its
  // message outside the page.
  vm.didUnMount();
  const told = noteToldFailures();
  await revocation.fail(0, { msg: 'The bot is busy' });
  expect(told).toEqual(['The bot is busy']);
});
