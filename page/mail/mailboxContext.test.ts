import { afterEach, expect, it, onTestFinished, vi } from 'vitest';
import {
  awaitAgentMailboxContext,
  getAgentMailboxContext,
  readRememberedAgentMailbox,
  replaceAgentMailboxContext,
  requestAgentMailboxSwitch,
  subscribeAgentMailboxContext,
} from './mailboxContext';
import { testAgentMailbox } from './testing/testMail';
import { registerAgentMailboxSwitchGuard } from './workspaceSwitch';

afterEach(awaitAgentMailboxContext);

it('tells only of a context that shows something else', () => {
  const listener = vi.fn();
  onTestFinished(subscribeAgentMailboxContext(listener));
  const context = { spaceId: 'acme', mailbox: testAgentMailbox('one') };
  replaceAgentMailboxContext(context);
  replaceAgentMailboxContext({ spaceId: 'acme', mailbox: testAgentMailbox('one', { deletable: true }) });
  expect([listener.mock.calls.length, getAgentMailboxContext()]).toEqual([1, context]);
  replaceAgentMailboxContext({ spaceId: 'acme', mailbox: testAgentMailbox('one', { agentName: 'Helper' }) });
  expect(listener).toHaveBeenCalledTimes(2);
});

it('remembers what the user chose, and asks the guards only about another mailbox', () => {
  const [one, two] = ['one', 'two'].map((id) => ({ spaceId: '', mailbox: testAgentMailbox(id) })) as [never, never];
  const after = vi.fn();
  expect(requestAgentMailboxSwitch(one, after)).toBe(true);
  onTestFinished(registerAgentMailboxSwitchGuard(() => false));
  expect([requestAgentMailboxSwitch(one, after), requestAgentMailboxSwitch(two, after)]).toEqual([true, false]);
  expect(after).toHaveBeenCalledOnce();
  expect([getAgentMailboxContext(), readRememberedAgentMailbox('')]).toEqual([one, 'one']);
});
