/*
 * Runs the real view model against five small menus and watches the current menu, the address, the
 * emitted events and the order in which the columns are emptied. `open` starts the app at an
 * address and mounts the model; the tests then click, change the configuration or switch from
 * code. The mail menu exists only while its flag is on, which is how a menu appears or vanishes
 * under the user.
 */
import { waitFor } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { Zoz } from '@/framework/analytics/zoz';
import { ZERuv } from '@/framework/app/ZERuv';
import { holdUnfinished } from '@/framework/leaving/testing/holdUnfinished';
import { Menus } from '@/framework/navigation/menus';
import { reloadApp, resetApp } from '@/framework/testing/testApp';
import { Channel } from '@/imClient/records';
import { MainVM } from './MainVM';
import { mounted, recordEvents } from './testing/mainWindow';

afterEach(() => resetApp());

/**
 * The menus must be registered before the model is mounted, since mounting chooses the current one
 * from those listed at that moment.
 */
function open(path = '/') {
  reloadApp(`http://localhost:3000${path}`);
  const pressMarket = vi.fn();
  const menu = (id: string, routePath: string, onPress?: () => void) => new Menus(id, routePath, id, '', '', onPress);
  ZERuv.menus.register('chat', () => menu('chat', '/'), 1);
  ZERuv.menus.register('contacts', () => menu('contacts', '/contacts'), 2);
  ZERuv.menus.register('mail', () => (ZERuv.remoteConfig.mailOn ? menu('mail', '/mail') : null), 3);
  ZERuv.menus.register('market', () => menu('market', '/market', pressMarket), 4);
  ZERuv.menus.register('skills', () => menu('skills', '/market/skills'), 5);

  // Notes which column is emptied, and in what order.
  const emptied: string[] = [];
  ZERuv.routeLeft.setPopToRoot = () => emptied.push('left');
  ZERuv.routeRight.setPopToRoot = () => emptied.push('right');

  const vm = mounted(new MainVM());
  // Clicks only what the rail lists at present: an id without a menu does nothing.
  function click(id: string) {
    for (const listed of vm.menusList) if (listed.id === id) vm.handleMenuClick(listed);
  }
  return { vm, click, pressMarket, emptied };
}

/**
 * Setting the flag alone changes nothing in the model, which reconciles its menus when the
 * listeners are notified.
 */
function setMailOn(on: boolean) {
  ZERuv.remoteConfig.mailOn = on;
  ZERuv.remoteConfig.notifyConfigChangeListeners();
}

// A menu serves whole path segments, so '/contactsX' is nobody's and falls to the first menu.
// '/market/skills/7/' fits two menus, and the longer route wins although the shorter is registered
// first.
it.each([
  ['/contacts/bo', 'contacts'],
  ['/contactsX', 'chat'],
  ['/market/skills/7/', 'skills'],
  ['/market/tools', 'market'],
])('opens %s in the menu %s', (path, id) => {
  expect(open(path).vm.currentMenus?.id).toBe(id);
  expect(ZERuv.currentMenuId).toBe(id);
});

it('follows a deep link once its menu appears, and leaves that menu when it vanishes', () => {
  const { vm, emptied } = open('/mail');
  // Recorded from after the mount, so the first choice of the chats is not among the changes.
  const changes = recordEvents('vz:active-menu-changed');
  expect(vm.currentMenus?.id).toBe('chat');

  setMailOn(true);
  expect(vm.historyRoutePaths).toEqual(['/', '/mail']);

  setMailOn(false);
  expect(vm.historyRoutePaths).toEqual(['/']);
  expect(emptied).toEqual(['right']);
  expect(location.pathname).toBe('/');

  // The pending address was used up the first time. The menu is listed again, but there is no
  // third change.
  setMailOn(true);
  expect(changes).toEqual([{ menuId: 'mail' }, { menuId: 'chat' }]);
});

// Making any menu current drops the pending address, so the late menu has nothing to answer to.
it('forgets the deep link when the user has gone elsewhere', () => {
  const { vm, click } = open('/mail');
  click('contacts');
  setMailOn(true);
  expect(vm.currentMenus?.id).toBe('contacts');
});

it('forgets the deep link when the user has opened a conversation', () => {
  const { vm } = open('/mail');
  ZERuv.shared.openChannel = new Channel('bo', 1);
  setMailOn(true);
  expect(vm.currentMenus?.id).toBe('chat');
});

// Five clicks give five activations, repeated ones included, but the entry to the contacts is
// tracked once. The market has its own press handler, which is told whether the click is a repeat
// and replaces the emptying of the columns. `splice(0)` reads the record and clears it for the
// next step.
it('empties both columns at a click, except that a second click on the chats keeps the conversation', () => {
  const { click, emptied, pressMarket } = open();
  const track = vi.spyOn(Zoz.shared, 'track');
  const activations = recordEvents('vz:nav-menu-activated');

  click('chat');
  expect(emptied.splice(0)).toEqual(['left']);
  click('contacts');
  click('contacts');
  expect(emptied.splice(0)).toEqual(['left', 'right', 'left', 'right']);
  expect(track.mock.calls).toEqual([['contacts_module_entered']]);

  click('market');
  click('market');
  expect(pressMarket.mock.calls).toEqual([[false], [true]]);
  expect(emptied).toEqual([]);
  expect(location.pathname).toBe('/market');
  expect(activations).toHaveLength(5);
});

// `waiting` collects the functions that let a held move go on. Neither menu nor address may change
// before one is called. A vanished menu can't be stayed in, so there the second hold is not
// consulted.
it('leaves something unfinished for another menu only with the user’s word, and at once when its menu vanishes', async () => {
  const { vm, click } = open();
  setMailOn(true);
  click('mail');
  const waiting = holdUnfinished();
  click('contacts');
  await waitFor(() => expect(waiting).toHaveLength(1));
  expect([vm.currentMenus?.id, location.pathname]).toEqual(['mail', '/mail']);
  waiting[0]?.();
  expect([vm.currentMenus?.id, location.pathname]).toEqual(['contacts', '/contacts']);

  click('mail');
  holdUnfinished();
  setMailOn(false);
  expect(vm.currentMenus?.id).toBe('chat');
});

// 'nowhere' returns before its step. 'chat' is current already, so its step runs without a switch;
// for 'contacts' the switch is complete when the step reads the id.
it('runs the after-step of a switch from code only when the menu exists', () => {
  open();
  const steps: unknown[] = [];
  for (const id of ['nowhere', 'chat', 'contacts']) {
    ZERuv.switchToMenuById?.(id, () => steps.push([id, ZERuv.currentMenuId]));
  }
  expect(steps).toEqual([
    ['chat', 'chat'],
    ['contacts', 'contacts'],
  ]);
});
