/*
 * Checks the state that the mailbox context module shares with the whole page: when its listeners
 * are told, when a choice is remembered and when unfinished mail holds back a switch. The tests
 * work on the real module, so each one has to hand back a context that is unset.
 */
import { afterEach, expect, it, onTestFinished, vi } from 'vitest';
import { holdUnfinished } from '@/framework/leaving/testing/holdUnfinished';
import {
  awaitAgentMailboxContext,
  getAgentMailboxContext,
  readRememberedAgentMailbox,
  replaceAgentMailboxContext,
  requestAgentMailboxSwitch,
  subscribeAgentMailboxContext,
} from './mailboxContext';
import { testAgentMailbox } from './testing/testMail';

// The snapshot outlives a test, so without this a mailbox set in one test would be the starting
// point of the next.
afterEach(awaitAgentMailboxContext);

it('tells only of a context that shows something else', () => {
  const listener = vi.fn();
  onTestFinished(subscribeAgentMailboxContext(listener));
  const context = { spaceId: 'acme', mailbox: testAgentMailbox('one') };
  replaceAgentMailboxContext(context);
  // `deletable` isn't among the compared fields, so this call returns early: the listener stays at
  // one call and the snapshot is still the first object. `agentName` is compared, so the
  // replacement below makes the second call.
  replaceAgentMailboxContext({ spaceId: 'acme', mailbox: testAgentMailbox('one', { deletable: true }) });
  expect([listener.mock.calls.length, getAgentMailboxContext()]).toEqual([1, context]);
  replaceAgentMailboxContext({ spaceId: 'acme', mailbox: testAgentMailbox('one', { agentName: 'Helper' }) });
  expect(listener).toHaveBeenCalledTimes(2);
});

it('remembers what the user chose, and lets an unfinished mail hold only another mailbox', () => {
  const [one, two] = ['one', 'two'].map((id) => ({ spaceId: '', mailbox: testAgentMailbox(id) })) as [never, never];
  const after = vi.fn();
  requestAgentMailboxSwitch(one, after);
  holdUnfinished();
  // The same space and mailbox are chosen at once, without asking the right pane to leave and
  // without calling `after`. The next request names another mailbox, so it has to leave the pane
  // and is held there. `after` thus keeps its one call from the first request, and "one" stays
  // both current and remembered.
  requestAgentMailboxSwitch(one, after);
  requestAgentMailboxSwitch(two, after);
  expect(after).toHaveBeenCalledOnce();
  expect([getAgentMailboxContext(), readRememberedAgentMailbox('')]).toEqual([one, 'one']);
});
