/*
 * Checks how the view model copes with answers that come late, out of order or after the user has
 * moved on. mounted builds it on a fake host whose list and apply requests stay open until a test
 * settles them by their index. In between, changeSpace and goTo play the events of the
 * application.
 */
import { afterEach, expect, it, onTestFinished, vi } from 'vitest';
import { ZERuv } from '@/framework/app/ZERuv';
import { resetApp } from '@/framework/testing/testApp';
import { heldRequests } from '../testing/heldRequests';
import { AppBotsVM } from './AppBotsVM';
import type { AppBot } from './appBotService';

afterEach(() => resetApp());

const app = (uid: string): AppBot => ({ id: uid, uid, displayName: uid, description: '', scope: 'platform' });

function mounted() {
  const [lists, applies, openConversation] = [heldRequests<AppBot[]>(), heldRequests(), vi.fn()];
  const host = {
    getAvailableBots: lists.request,
    applyBot: applies.request,
    loadMySpaces: async () => [],
    openConversation,
  };
  const vm = new AppBotsVM(host);
  vm.didMount();
  onTestFinished(() => vm.didUnMount());
  return {
    vm,
    lists,
    applies,
    openConversation,
    // State and uids stand in one array, so a single comparison proves both.
    shown: () => [vm.state, ...vm.botsOf('platform').map(({ uid }) => uid)],
  };
}

function changeSpace() {
  // The id has to be set before the event goes out, because the event carries no space and the
  // view model reads the current one from ZERuv.shared.
  ZERuv.shared.currentSpaceId = 'other';
  ZERuv.mittBus.emit('space-changed', undefined);
}

async function goTo(menuId: string) {
  ZERuv.currentMenuId = menuId;
  ZERuv.mittBus.emit('vz:active-menu-changed', { menuId });
}

it('closes the open chat for another space, but not when that space is announced again', () => {
  const close = vi.spyOn(ZERuv.endpoints, 'closeConversation');
  mounted();
  changeSpace();
  changeSpace();
  expect(close).toHaveBeenCalledOnce();
});

it('shows only the list of the current space', async () => {
  const { lists, shown } = mounted();
  // Request 0 comes from mounting, 1 from activating the page and 2 from the change of space. The
  // older two are answered last and must not replace the new list.
  await goTo('appbot');
  changeSpace();
  await lists.answer(2, [app('new')]);
  await lists.answer(0, [app('old')]);
  await lists.answer(1, [app('old')]);
  expect([lists.calls[2], shown()]).toEqual([['other'], ['ready', 'new']]);
});

it('refreshes quietly on a return: the answer overtakes a slow load, and a failure changes nothing', async () => {
  const { lists, shown } = mounted();
  await goTo('appbot');
  // The refresh is answered first and drops the load, so the timeout of request 0 does not lead to
  // the error state. Going to the chat menu asks for nothing, hence three calls in all.
  await lists.answer(1, [app('fresh')]);
  await lists.fail(0, new Error('Timed out'));
  await goTo('chat');
  await goTo('appbot');
  await lists.fail(2, new Error('Offline'));
  expect([lists.calls.length, shown()]).toEqual([3, ['ready', 'fresh']]);
});

// The last column holds the uids whose chat opens. The second app is refused in all three cases
// because the first is still being connected.
it.each([
  ['stays', () => {}, ['first']],
  ['changes the space', changeSpace, []],
  ['goes to another menu', () => goTo('chat'), []],
])('opens one app at a time, and only where it was chosen: the user %s', async (_name, meanwhile, opened) => {
  const { vm, applies, openConversation } = mounted();
  void vm.selectBot(app('first'));
  void vm.selectBot(app('second'));
  await meanwhile();
  await applies.answer(0);
  expect(applies.calls).toEqual([['first']]);
  expect(openConversation.mock.calls.map(([bot]) => bot.uid)).toEqual(opened);
  expect(vm.openingUid).toBeUndefined();
});
