/*
 * Checks that a captured sync context turns stale for good once space, token, service or
 * application changes, even if the old value returns.
 */
import { afterEach, expect, it } from 'vitest';
import { ZERuv } from '@/framework/app/ZERuv';
import { reloadApp, resetApp } from '@/framework/testing/testApp';
import { captureCurrentImConversationSyncContext } from './syncContext';

afterEach(() => resetApp());

/**
 * Restores the very same value, so a comparison of values alone would find no difference; only a
 * revision that grew on the way gives the switch away.
 */
function awayAndBack<Owner>(owner: Owner, field: keyof Owner): void {
  const before = owner[field];
  Object.assign(owner as object, { [field]: 'other' });
  owner[field] = before;
}

it.each([
  ['the space', () => awayAndBack(ZERuv.shared, 'currentSpaceId')],
  ['the token', () => awayAndBack(ZERuv.loginInfo, 'token')],
  ['the service', () => awayAndBack(ZERuv.apiClient.config, 'apiURL')],
  ['the application', () => reloadApp()],
])('is stale after a change of %s, also one that was undone', (_, change) => {
  const isCurrent = captureCurrentImConversationSyncContext();
  expect(isCurrent()).toBe(true);
  change();
  expect(isCurrent()).toBe(false);
});
