import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { startTestService } from '@service/testing/testService';
import type { Page } from 'playwright-core';
import { build } from 'vite';
import { test as journey } from '../support/journey';
import type { Service } from '../support/profile';

/** A journey whose service serves `frameworkPage.tsx`, built with the React that warns of mistakes. */
export const test = journey.extend<{ $worker: { runningService: Service } }>({
  runningService: [
    // biome-ignore lint/correctness/noEmptyPattern: the runner reads a fixture's needs from this pattern
    async ({}, use) => {
      const pageFolder = await mkdtemp(join(tmpdir(), 'zuno-framework-'));
      await build({
        configFile: 'vite.config.ts',
        root: import.meta.dirname,
        publicDir: '../../page/public',
        define: { 'process.env.NODE_ENV': '"development"' },
        logLevel: 'error',
        build: { outDir: pageFolder, minify: false },
      });
      const service = await startTestService({ pageFolder });
      await use(service);
      await service.close();
      await rm(pageFolder, { recursive: true });
    },
    { scope: 'worker' },
  ],
});

/** With `serviceOrigin` the page calls the service from another origin, as it does in the desktop window. */
export async function openExamples(page: Page, serviceOrigin?: string): Promise<Page> {
  await page.goto(serviceOrigin ? `/?service=${serviceOrigin}` : '/');
  await page.getByRole('heading', { name: 'Controls' }).waitFor();
  return page;
}

/** From here on the page's time moves only by `page.clock.runFor`. */
export async function stopClock(page: Page): Promise<void> {
  await page.clock.install();
  await page.clock.pauseAt(Date.now() + 60_000);
}
