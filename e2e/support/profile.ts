import type { startTestService } from '@service/testing/testService';
import type { BrowserContextOptions } from 'playwright-core';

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
export async function profileOptions(
  service: Service,
  { user, firstRun, storage }: Profile = {},
): Promise<BrowserContextOptions> {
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
