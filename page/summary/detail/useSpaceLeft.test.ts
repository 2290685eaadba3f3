/*
 * Checks that the hook calls close once the current space differs from the one it was mounted in,
 * and stays quiet when the event comes without a change of space.
 */
import { act, renderHook } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { bus } from '@/framework/app/bus';
import { ZERuv } from '@/framework/app/ZERuv';
import { resetApp } from '@/framework/testing/testApp';
import { useSpaceLeft } from './useSpaceLeft';

afterEach(resetApp);

it('closes a page with its space, and not when news of that space arrive', () => {
  ZERuv.shared.currentSpaceId = 'acme';
  const close = vi.fn();
  renderHook(() => useSpaceLeft(close));
  // The id is still acme here.
  act(() => bus.emit('space-changed', undefined));
  expect(close).not.toHaveBeenCalled();
  ZERuv.shared.currentSpaceId = 'blue';
  act(() => bus.emit('space-changed', undefined));
  expect(close).toHaveBeenCalledOnce();
});
