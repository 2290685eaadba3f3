import '@testing-library/jest-dom/vitest';
import { act, cleanup } from '@testing-library/react';
import { afterEach, vi } from 'vitest';
import { closeAllOverlays } from '@/framework/controls/overlays';
import { resetLocale } from './texts';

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
