/*
 * Checks when the hook holds the page back, by sending it cancelable events.
 */
import { renderHook } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { ZERuv } from '../app/ZERuv';
import { useAskBeforeUnload } from './useAskBeforeUnload';

function isAsked(): boolean {
  // dispatchEvent answers false once a listener has called preventDefault.
  return !window.dispatchEvent(new Event('beforeunload', { cancelable: true }));
}

test('the page ends unasked when nothing is unsaved, and at a logout', () => {
  const { rerender } = renderHook(useAskBeforeUnload, { initialProps: true });
  expect(isAsked()).toBe(true);
  // The getter is mocked for one read only, so the last check rests on the rerender alone.
  vi.spyOn(ZERuv.shared, 'isLoggingOut', 'get').mockReturnValueOnce(true);
  expect(isAsked()).toBe(false);
  rerender(false);
  expect(isAsked()).toBe(false);
});
