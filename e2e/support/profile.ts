import type { startTestService } from '@service/testing/testService';
import type { Page } from 'playwright-core';

export type Service = Awaited<ReturnType<typeof startTestService>>;

/** What a browser profile holds before its first page loads. */
export interface Profile {
  /** The sample user who is signed in. */
  user?: string;
  /** Whether the onboarding is still to come. */
  firstRun?: boolean;
  /** Further entries of local storage. */
  storage?: Record<string, string>;
}

const SESSION_ID = 'e2e001';

/** The options of an English browser profile whose base address is the service. */
export async function profileOptions(service: Service, { user, firstRun, storage }: Profile = {}) {
  // Most journeys begin at the list of all conversations, which is not the tab that a new user sees first.
  const entries: Record<string, string> = { vz_sidebar_active_tab: 'recent' };
  if (!firstRun) entries['zuno:onboarding:seen'] = 'seen';
  if (user) {
    const { uid, token, name } = await service.signIn(user);
    const session = { uid, token, name, login_provider: 'local', device_flag: '1' };
    for (const [field, value] of Object.entries(session)) entries[field + SESSION_ID] = value;
  }
  const localStorage = Object.entries({ ...entries, ...storage }).map(([name, value]) => ({ name, value }));
  const { origin } = service;
  return { baseURL: origin, locale: 'en-US', storageState: { cookies: [], origins: [{ origin, localStorage }] } };
}

type StorageState = Awaited<ReturnType<typeof profileOptions>>['storageState'];

/**
 * Fills the storage of a new profile from its first tab, which then has no history. The browser driver would start and
 * end another tab for that, with a process of its own.
 */
export async function fillStorage(page: Page, { origins }: StorageState): Promise<void> {
  for (const { origin, localStorage: entries } of origins) {
    // A document of that origin which runs nothing.
    await page.goto(`${origin}/v1/health`);
    await page.evaluate((all) => {
      for (const { name, value } of all) localStorage.setItem(name, value);
    }, entries);
  }
  const devtools = await page.context().newCDPSession(page);
  await devtools.send('Page.resetNavigationHistory');
  await devtools.detach();
}
