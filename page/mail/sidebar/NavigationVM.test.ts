/*
 * Checks which mailbox the navigation chooses, what it shows while loads run or fail, and what it
 * forgets when the space changes. Requests are held until a test answers or fails them by number,
 * counted from zero in the order of the calls, so a test decides which answer comes late.
 */
import { afterEach, beforeEach, expect, it, onTestFinished } from 'vitest';
import { heldRequests } from '@/bots/testing/heldRequests';
import { ZERuv } from '@/framework/app/ZERuv';
import { keepDraft } from '@/framework/leaving/kept/keptDrafts';
import { resetApp } from '@/framework/testing/testApp';
import type { AgentMailbox, Mailbox } from '../gateway/records';
import { getAgentMailboxContext, getAgentMailboxContextGap, requestAgentMailboxSwitch } from '../mailboxContext';
import { testAgentMailbox, testFolder } from '../testing/testMail';
import { NavigationVM } from './NavigationVM';

beforeEach(() => enterSpace('acme'));
afterEach(resetApp);

const enterSpace = (spaceId: string) => {
  ZERuv.shared.currentSpaceId = spaceId;
  // The id is set before the event, because the view model reads it from there when it hears of
  // the new space.
  ZERuv.mittBus.emit('space-changed', undefined);
};

function mounted() {
  const [agents, folders] = [heldRequests<AgentMailbox[]>(), heldRequests<Mailbox[]>()];
  const vm = new NavigationVM({ listAgentMailboxes: agents.request, listMailboxes: folders.request });
  vm.didMount();
  onTestFinished(() => vm.didUnMount());
  // Selected id, folder names, loading, and which of the two loads failed, in this order.
  const state = () => [vm.selected?.id, vm.mailboxes.map(({ name }) => name), vm.loading, vm.failure?.of];
  return { vm, agents, folders, state };
}

const [one, two] = [testAgentMailbox('one'), testAgentMailbox('two')];

it('chooses the mailbox that the user chose last, and keeps it with its new record', async () => {
  // Chosen before mounting, so "two" wins although "one" leads the list.
  requestAgentMailboxSwitch({ spaceId: 'acme', mailbox: two });
  const { agents, folders, state } = mounted();
  await agents.answer(0, [one, two]);
  // Takes the latest folder request, however many were made before it.
  await folders.answer(folders.calls.length - 1, [testFolder('Inbox')]);
  expect(state()).toEqual(['two', ['Inbox'], false, undefined]);

  ZERuv.mittBus.emit('mail-navigation-refresh');
  // A renewal with no visible load running is silent.
  expect(state()[2]).toBe(false);
  const connected = testAgentMailbox('two', { connectState: 'connected' });
  await agents.answer(1, [connected]);
  // The same id, but the new record has replaced the old one in the context.
  expect(getAgentMailboxContext()?.mailbox).toBe(connected);

  ZERuv.mittBus.emit('vz:nav-menu-activated', { menuId: 'chat' });
  ZERuv.mittBus.emit('vz:nav-menu-activated', { menuId: 'mail' });
  // One call from mounting, one from the refresh and one from the mail menu; the chat menu adds
  // none.
  expect(agents.calls.length).toBe(3);
});

it('chooses the mailbox of a mail that waits to be finished, unless the user has chosen another', async () => {
  // The kept draft names mailbox two, which stands second in the list and would not be chosen by
  // place.
  keepDraft('mail:two:new::ann:acme::', { draft: '{}', replaces: '' });
  ZERuv.loginInfo.uid = 'ann';
  const { agents, vm } = mounted();
  await agents.answer(0, [one, two]);
  expect(vm.selected?.id).toBe('two');
  requestAgentMailboxSwitch({ spaceId: 'acme', mailbox: one });
  enterSpace('lab');
  enterSpace('acme');
  // Call 1 belonged to the other space. Here "two" leads the list and has the draft, so only the
  // remembered choice can lead to "one".
  await agents.answer(2, [two, one]);
  expect(vm.selected?.id).toBe('one');
});

it('reports a failure only of a load that the user waits for, and keeps what is known', async () => {
  const { agents, folders, state } = mounted();
  await agents.answer(0, [one]);
  await folders.answer(0, [testFolder('Inbox')]);
  // A focus without a blur before it is no return, so nothing is loaded.
  window.dispatchEvent(new Event('focus'));
  expect(agents.calls.length).toBe(1);
  window.dispatchEvent(new Event('blur'));
  window.dispatchEvent(new Event('focus'));
  await agents.fail(1, new Error('Offline'));
  await folders.fail(1, new Error('Offline'));
  expect(state()).toEqual(['one', ['Inbox'], false, undefined]);

  ZERuv.mittBus.emit('mail-refresh');
  // Comes while the refresh is still loading, so it is not silent and the loading state stays. Its
  // requests are number 3; number 2 is left unanswered.
  ZERuv.mittBus.emit('mail-navigation-refresh');
  expect(state()[2]).toBe(true);
  await agents.fail(3, new Error('Offline'));
  await folders.answer(3, [testFolder('Inbox')]);
  // The failure shows beside the known folders, while the context reports no gap because a mailbox
  // is still selected.
  expect([state(), getAgentMailboxContextGap()]).toEqual([['one', ['Inbox'], false, 'agents'], undefined]);

  enterSpace('lab');
  // Nothing is selected in the new space, so this failure does reach the context.
  await agents.fail(4, new Error('Offline'));
  expect([state(), getAgentMailboxContextGap()]).toEqual([
    [undefined, [], false, 'agents'],
    { error: new Error('Offline') },
  ]);
});

it('forgets a space at once, but not when it is announced again', async () => {
  const { agents, folders, state, vm } = mounted();
  await agents.answer(0, [one]);
  enterSpace('acme');
  expect(agents.calls.length).toBe(1);
  enterSpace('lab');
  expect([state(), getAgentMailboxContext()]).toEqual([[undefined, [], true, undefined], null]);
  // The folders of the space just left arrive late and must not appear.
  await folders.answer(0, [testFolder('Inbox')]);
  await agents.answer(1, []);
  expect([state(), vm.agentMailboxes]).toEqual([[undefined, [], false, undefined], []]);
});
