/*
 * Times the opening of the settings and the start of a recording, and counts the requests that
 * changing chats causes. Listeners in the page mark the moment of each click and key press. The
 * two timing functions cause an input, wait for its effect and subtract the latest mark, so the
 * delay of driving the browser from outside isn't counted. The marks live in the page, so the
 * listeners are added after it has started.
 */
import { join } from 'node:path';
import { startTestService } from '@service/testing/testService';
import type { Page } from 'playwright-core';
import { dist } from '../../scripts/lib/build.js';
import { open, start } from '../chat/steps';
import { closeSettings } from '../settings/steps';
import { launchBrowser } from '../support/browser';
import { profileOptions } from '../support/profile';
import { press } from '../support/steps';
import { annWith, pill, recordingStart, watchMicrophone } from '../voice/steps';
import { type BenchRow, medianOf } from './table';

const ROUNDS = 7;
const CHAT_CHANGES = 50;

/**
 * Entries come in order of their start time, so the last is the latest input. Without one the
 * result is NaN rather than a time that looks real.
 */
const lastInput = (page: Page) =>
  page.evaluate(() => performance.getEntriesByName('input').at(-1)?.startTime ?? Number.NaN);

async function timeCentre(page: Page): Promise<number> {
  // The wait begins before the press, so that it is already watching when the dialog appears. Its
  // value is the page's own time at that moment.
  const drawn = page.waitForFunction(() => document.querySelector('dialog [role=radiogroup]') && performance.now());
  await press(page, 'Settings');
  // Read before the settings are closed, since closing them may be an input too and would then be
  // the latest mark.
  const time = Number(await (await drawn).jsonValue()) - (await lastInput(page));
  await closeSettings(page);
  return time;
}

async function timeRecording(page: Page): Promise<number> {
  await page.keyboard.press('AltRight');
  await pill(page).waitFor();
  const time = (await recordingStart(page)) - (await lastInput(page));
  await page.keyboard.press('Escape');
  return time;
}

export async function measure(): Promise<BenchRow[]> {
  const service = await startTestService({ pageFolder: join(dist, 'page') });
  const browser = await launchBrowser();
  try {
    const ann = annWith({});
    const page = await browser.newPage({ ...(await profileOptions(service, ann)), permissions: ann.permissions });
    await start(await watchMicrophone(page));
    // They listen in the capture phase on the window, so a handler further down that stops the
    // event can't hide it. The mark takes the event's own time, not the later one at which the
    // listener runs.
    await page.evaluate(() => {
      for (const type of ['click', 'keydown'])
        addEventListener(type, ({ timeStamp }) => performance.mark('input', { startTime: timeStamp }), true);
    });
    // 51 rounds make 50 changes: round 0 opens the first chat, odd rounds open Launch and even
    // ones go back.
    for (let change = 0; change <= CHAT_CHANGES; change++) await open(page, change % 2 ? 'Launch' : 'Bo Berg');
    // Counted before the timings, whose own requests would otherwise be included. Two requests in
    // total give 0 in the row below.
    const asked = [...(await service.requests('voice/config')), ...(await service.requests('user/space/setting'))];
    const recording = await medianOf(ROUNDS, () => timeRecording(page));
    const centre = await medianOf(ROUNDS, () => timeCentre(page));
    return [
      { what: 'Settings: click to first page', value: centre, unit: 'ms', budget: 100 },
      { what: 'Dictation: key to recording', value: recording, unit: 'ms', budget: 200 },
      { what: '  further requests in 50 changes of chat', value: asked.length - 2, unit: 'requests', budget: 0 },
    ];
  } finally {
    await browser.close();
    await service.close();
  }
}
