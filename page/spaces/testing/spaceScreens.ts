import { startTestService, type TestService } from '@service/testing/testService';
import { act, cleanup, fireEvent, screen } from '@testing-library/react';
import { afterAll, afterEach, beforeAll, beforeEach, type MockInstance, vi } from 'vitest';
import { ZERuv } from '@/framework/app/ZERuv';
import { resetApp } from '@/framework/testing/testApp';
import { setPageAddress } from '@/framework/testing/testWindow';

/** Runs the local service for a test file, with fresh sample data and on the page's own origin. */
export function serveSpaces(): () => TestService {
  let service: TestService;
  beforeAll(async () => {
    service = await startTestService();
  });
  beforeEach(async () => {
    setPageAddress(service.origin);
    await service.reset();
  });
  afterEach(() => {
    cleanup();
    resetApp();
  });
  afterAll(() => service.close());
  return () => service;
}

export const button = (name: string | RegExp) => screen.getByRole('button', { name });

export const press = (name: string | RegExp) => fireEvent.click(button(name));

export function type(label: string, value: string): HTMLElement {
  const field = screen.getByRole('textbox', { name: label });
  fireEvent.change(field, { target: { value } });
  return field;
}

/** Waits until the watched calls have answered and the views have had their turn. */
export async function answered(watched: MockInstance): Promise<void> {
  await act(() => Promise.allSettled(watched.mock.results.map(({ value }) => value)));
}

export function watchClipboard() {
  return vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue();
}

export function forbidCreatingSpaces(): void {
  ZERuv.remoteConfig.disableUserCreateSpace = true;
  act(() => ZERuv.remoteConfig.notifyConfigChangeListeners());
}
