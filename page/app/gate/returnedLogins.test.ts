/*
 * Shows a page again from the browser's history while a logout is still pending, and checks that
 * it both leaves for the start address and drops the stored login.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { ZERuv } from '@/framework/app/ZERuv';
import { reloadApp, resetApp, signInApp } from '@/framework/testing/testApp';
import { recordNavigations } from '@/framework/testing/testWindow';
import { watchReturnedLogins } from './returnedLogins';

afterEach(() => resetApp());

// The request never settles, so `pageshow` arrives in the middle of the logout. Loading the login
// again after the reload proves that storage has lost it too.
it('ends a logout that the user had left before the service answered, when the browser shows its page again', async () => {
  reloadApp('https://chat.test/');
  vi.stubGlobal('fetch', () => new Promise(() => {}));
  signInApp({ uid: 'ann', token: 'token-of-ann', loginProvider: 'corp' });
  const navigations = recordNavigations();
  watchReturnedLogins();
  void ZERuv.shared.logoutUserInitiated();
  window.dispatchEvent(Object.assign(new Event('pageshow'), { persisted: true }));
  expect(navigations).toEqual(['replace https://chat.test/']);

  reloadApp();
  ZERuv.loginInfo.load();
  expect(ZERuv.loginInfo.isLogined()).toBe(false);
});
