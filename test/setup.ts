import '@testing-library/jest-dom/vitest';
import { act, cleanup, configure } from '@testing-library/react';
import { afterEach, beforeEach, vi } from 'vitest';
import { closeAllOverlays } from '@/framework/controls/overlays';
import { type Clock, systemClock } from '@/imClient/clock';
import { resetLocale } from './texts';

// On a busy machine the first use of late code takes longer than the second that is given by default.
configure({ asyncUtilTimeout: 10_000 });

// The page fetches late code ahead when it is idle, which would end in another test.
globalThis.requestIdleCallback ??= () => 0;

// Pauses that the page spreads at random are exact here.
beforeEach(() => void vi.spyOn(systemClock as Required<Clock>, 'spread').mockImplementation((ms) => ms));

// Hooks run last to first, so the views are gone before the locale changes back.
afterEach(resetLocale);

afterEach(() => {
  vi.useRealTimers();
  if (typeof document === 'undefined') return;
  cleanup();
  act(closeAllOverlays);
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
  localStorage.clear();
  sessionStorage.clear();
});
