import { join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { startTestService } from '@service/testing/testService';
import type { Browser, BrowserContext, BrowserContextOptions, Page } from 'playwright-core';
import { test as base, expect } from 'vitest';
import { dist } from '../../scripts/lib/build.js';
import { launchBrowser, launchWindowlessBrowser } from './browser';
import { hurry } from './hurry';
import { fillStorage, type Profile, profileOptions, type Service } from './profile';

const CLOSE_WITHIN_MS = 15_000;

const NEED_WINDOWS = ['microphone', 'notifications'];

interface Fixtures {
  $worker: {
    /** The worker's browser with or without windows. */
    browserFor(needs: { windows: boolean }): Promise<Browser>;
    runningService: Service;
  };
  $test: {
    /** For journeys that need what only a browser with windows does: a stranger's frame has a process of its own. */
    needsWindows: boolean;
    /** The local service, back at its sample data. It serves the built page. */
    service: Service;
    /**
     * An empty tab in a fresh browser profile whose base address is the service. `page.context()` opens further tabs.
     * `haste` is how many times too fast the journey clicks.
     */
    newProfile(profile?: Profile & BrowserContextOptions & { haste?: number }): Promise<Page>;
  };
}

/** A journey in a real browser: the browsers and the service are the worker's. An uncaught error of a page fails it. */
export const test = base.extend<Fixtures>({
  browserFor: [
    // biome-ignore lint/correctness/noEmptyPattern: the runner reads a fixture's needs from this pattern
    async ({}, use) => {
      const browsers = new Map<typeof launchBrowser, Promise<Browser>>();
      await use(({ windows }) => {
        const launch = windows ? launchBrowser : launchWindowlessBrowser;
        const browser = browsers.get(launch) ?? launch();
        browsers.set(launch, browser);
        return browser;
      });
      for (const browser of browsers.values()) await (await browser).close();
    },
    { scope: 'worker' },
  ],

  runningService: [
    // biome-ignore lint/correctness/noEmptyPattern: the runner reads a fixture's needs from this pattern
    async ({}, use) => {
      const service = await startTestService({ pageFolder: join(dist, 'page') });
      await use(service);
      await service.close();
    },
    { scope: 'worker' },
  ],

  service: async ({ runningService }, use) => {
    await runningService.reset();
    await use(runningService);
  },

  needsWindows: false,

  newProfile: async ({ browserFor, needsWindows, service }, use) => {
    const errors: Error[] = [];
    const contexts: BrowserContext[] = [];
    await use(async ({ user, firstRun, storage, haste, ...options } = {}) => {
      const windows = needsWindows || Boolean(options.permissions?.some((name) => NEED_WINDOWS.includes(name)));
      const browser = await browserFor({ windows });
      const { storageState, ...profile } = await profileOptions(service, { user, firstRun, storage });
      const context = await browser.newContext({
        ...profile,
        viewport: { width: 1200, height: 800 },
        ...options,
      });
      contexts.push(context);
      context.setDefaultTimeout(15_000);
      // By default a page forgets what it fetched after its 250th file.
      await context.addInitScript(() => performance.setResourceTimingBufferSize(5000));
      await hurry(context, haste);
      context.on('weberror', (event) => errors.push(event.error()));
      const page = await context.newPage();
      await fillStorage(page, storageState);
      return page;
    });
    // A profile whose page is just navigating may never report that it has closed, and nothing limits a clean-up.
    const closed = Promise.all(contexts.map((context) => context.close()));
    await Promise.race([closed, setTimeout(CLOSE_WITHIN_MS, undefined, { ref: false })]);
    expect(errors).toEqual([]);
  },
});
