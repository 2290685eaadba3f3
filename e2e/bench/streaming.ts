import { join } from 'node:path';
import { startTestService } from '@service/testing/testService';
import type { Page } from 'playwright-core';
import { dist } from '../../scripts/lib/build.js';
import { send } from '../chat/steps';
import { heavyCodeFetched, openHelper, rowWith } from '../messages/textSteps';
import { launchBrowser } from '../support/browser';
import { profileOptions } from '../support/profile';
import type { BenchRow } from './table';

const LONGEST_TASK_MS = 50;

/** From now on notes the tasks that are long, and the changes to any row but that of the answer. */
function watch(page: Page) {
  return page.evaluateHandle(() => {
    const seen = { longTasks: [] as number[], changesOfOtherRows: 0 };
    new PerformanceObserver((list) =>
      seen.longTasks.push(...list.getEntries().map(({ duration }) => duration)),
    ).observe({
      type: 'longtask',
    });
    const others = new MutationObserver((changes) => {
      seen.changesOfOtherRows += changes.length;
    });
    for (const row of document.querySelectorAll('article:not(:has(.vz-stream-cursor))')) {
      others.observe(row, { subtree: true, childList: true, attributes: true, characterData: true });
    }
    return seen;
  });
}

/** A bot writes 10,000 characters of Markdown and code into a chat that held plain texts only. */
export async function measure(): Promise<BenchRow[]> {
  const service = await startTestService({ pageFolder: join(dist, 'page') });
  const browser = await launchBrowser();
  try {
    const page = await openHelper(await browser.newPage(await profileOptions(service, { user: 'sam' })), service);
    const heavy = await heavyCodeFetched(page);
    // With a word behind the command, Enter sends instead of choosing among the commands.
    await send(page, '/long please');
    await rowWith(page, 'A long walk').waitFor();
    const watching = await watch(page);
    // Not by a locator, whose search through the growing answer would be measured too.
    await page.waitForFunction(() => !document.querySelector('.vz-stream-cursor'), null, {
      polling: 500,
      timeout: 120_000,
    });
    const { longTasks, changesOfOtherRows } = await watching.jsonValue();
    return [
      { what: 'Heavy code fetched for a chat of plain texts', value: heavy.length, unit: 'files', budget: 0 },
      {
        what: 'Streaming: longest task, if over 50 ms',
        value: Math.max(0, ...longTasks),
        unit: 'ms',
        budget: LONGEST_TASK_MS,
      },
      { what: 'Streaming: tasks over 50 ms', value: longTasks.length, unit: 'tasks', budget: 0 },
      { what: 'Streaming: changes to other rows', value: changesOfOtherRows, unit: 'changes', budget: 0 },
    ];
  } finally {
    await browser.close();
    await service.close();
  }
}
