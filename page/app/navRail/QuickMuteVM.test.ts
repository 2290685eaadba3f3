// @vitest-environment node
import { expect, it, vi } from 'vitest';
import type { QuickMuteState } from '@/base/quickMute/quickMuteState';
import type { QuickMuteStore } from '@/base/quickMute/quickMuteStore';
import { mounted } from '../main/testing/mainWindow';
import { QuickMuteVM } from './QuickMuteVM';

/**
 * An answer of the store. The view model reads only active from it.
 */
const state = (active: boolean): QuickMuteState => ({ active, scope: 'sound-and-popup', revision: 1 });

/**
 * Gives a mounted view model with an open menu, on a store that refuses each setMute(). The answer
 * of getState() arrives in a later microtask, so active is still undefined when this returns.
 */
function open() {
  const store = {
    getState: async () => state(false),
    subscribe: vi.fn<QuickMuteStore['subscribe']>(() => () => {}),
    setMute: vi.fn<QuickMuteStore['setMute']>().mockRejectedValue(new Error('offline')),
    resume: async () => state(false),
  };
  // Mounting has to come first: it subscribes, and the view model ignores answers while it has no
  // subscription.
  const vm = mounted(new QuickMuteVM(store));
  vm.setOpen(true);
  return { vm, store };
}

it('offers nothing before the store has answered, and follows it afterwards', () => {
  const { vm, store } = open();
  expect(vm.disabled).toBe(true);
  // Calls the listener that the view model handed to subscribe(), as a store does on a change.
  store.subscribe.mock.lastCall?.[0](state(true));
  expect([vm.disabled, vm.active]).toEqual([false, true]);
});

it('never offers a retry without the time that was chosen', async () => {
  const { vm, store } = open();
  vm.changeMenu({ customOpen: true, customTime: '2999-01-05T10:30' });
  const saving = vm.choose('custom');
  // Closes the menu during the save, so the failure has to bring it back.
  vm.setOpen(false);
  await saving;
  expect(store.setMute.mock.calls).toEqual([[{ duration: 'custom', endAt: new Date(2999, 0, 5, 10, 30).getTime() }]]);
  expect(vm.menu).toEqual({ customOpen: true, customTime: '2999-01-05T10:30', failedAction: 'custom' });

  vm.setOpen(false);
  vm.setOpen(true);
  // Reopening starts afresh, with neither the failure nor the old time.
  expect(vm.menu).toEqual({ customOpen: false, customTime: expect.stringMatching(/T09:00$/) });
});
