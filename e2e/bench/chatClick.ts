import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { SAMPLE_SPACES } from '@service/sample/sampleIds';
import { startTestService } from '@service/testing/testService';
import type { Page } from 'playwright-core';
import { dist } from '../../scripts/lib/build.js';
import { row, start } from '../chat/steps';
import { launchBrowser } from '../support/browser';
import { profileOptions } from '../support/profile';
import { type BenchRow, medianOf } from './table';

const ROUNDS = 25;
const REST_MS = 200;

const CHATS = [
  { user: 'ann', chat: 'Design', other: 'Launch', what: 'a group' },
  { user: 'sam', chat: 'Showcase', other: 'Tess Vale', what: 'the group of every kind of message' },
];

const GREETING = { type: 1, content: 'Good morning', space_id: SAMPLE_SPACES.showroom };

/** From the click on another chat's row until its messages are painted, with the request for them. */
export async function chatClickMs(page: Page, name: string): Promise<number> {
  const time = await row(page, name).evaluate(async (button: HTMLElement) => {
    const shown = () =>
      document.querySelector('[role=log]:has([data-message-seq])')?.getAttribute('data-conversation-channel-id');
    const before = shown();
    const began = performance.now();
    button.click();
    while ([before, undefined].includes(shown())) await new Promise(requestAnimationFrame);
    // Right after the frame, and before the timers that the page has set for what can wait until then.
    return scheduler.postTask(() => performance.now() - began, { priority: 'user-blocking' });
  });
  // Nobody reads faster, and the next click shall not pay for this one.
  await pause(REST_MS);
  return time;
}

/** The built page in a real browser, with the service on this machine. */
export async function measure(): Promise<BenchRow[]> {
  const service = await startTestService({ pageFolder: join(dist, 'page') });
  const browser = await launchBrowser();
  try {
    await service.message({ from: 'tess', channel_id: 'sam', channel_type: 1, payload: GREETING });
    const rows: BenchRow[] = [];
    for (const { user, chat, other, what } of CHATS) {
      const profile = await profileOptions(service, { user });
      const page = await start(await browser.newPage({ ...profile, viewport: { width: 1200, height: 800 } }));
      await chatClickMs(page, chat);
      const time = await medianOf(ROUNDS, async () => {
        await chatClickMs(page, other);
        return chatClickMs(page, chat);
      });
      rows.push({ what: `Click on a chat to its messages: ${what}`, value: time, unit: 'ms', budget: 100 });
      await page.close();
    }
    return rows;
  } finally {
    await browser.close();
    await service.close();
  }
}
