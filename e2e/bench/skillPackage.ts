/*
 * Times how a skill's large package opens in the browser. The package is built in memory, put into
 * the service's object store and attached to one skill before the page opens. The first
 * measurement downloads and opens it, and the second selects a file in it that is too large to
 * show. The second depends on the first, which leaves the package open with its tabs.
 */
import { randomBytes } from 'node:crypto';
import { join } from 'node:path';
import { objectKey, putObject } from '@service/domain/objects';
import { SKILL_MD } from '@service/market/attachments';
import { plugins } from '@service/market/plugins';
import { startTestService } from '@service/testing/testService';
import { strToU8, type Zippable, zipSync } from 'fflate';
import type { Page } from 'playwright-core';
import { dist } from '../../scripts/lib/build.js';
import { card, marketEntry, openMarkets } from '../market/steps';
import { launchBrowser } from '../support/browser';
import { profileOptions } from '../support/profile';
import type { BenchRow } from './table';

const MEGABYTE = 1024 * 1024;
const FILES = 500;

/** Nearly 20 MB of files that can't be packed any smaller, and one that unpacks to ten times as much. */
function largePackage(): Uint8Array {
  const files: Zippable = {
    [SKILL_MD]: strToU8('---\nname: gpx-tools\n---\n\n# The first file\n'),
    'bomb.txt': new Uint8Array(200 * MEGABYTE),
  };
  // Counting starts at 3 because two files are there already, which makes 500 in all. The 498
  // parts of about 40,900 bytes come to some 19.4 MB.
  for (let number = 3; number <= FILES; number++) {
    // Random bytes don't shrink, so level 0 stores them as they are and saves the time of trying.
    files[`part-${number}.bin`] = [randomBytes((19.5 * MEGABYTE) / FILES), { level: 0 }];
  }
  return zipSync(files);
}

/** From the end of the download to the frame that has the first file. */
function firstFileMs(page: Page): Promise<number> {
  return page.getByRole('button', { name: 'GPX tools' }).evaluate(async (skill: HTMLElement) => {
    // Forgets earlier requests, so that the download found below is the one this click causes.
    performance.clearResourceTimings();
    skill.click();
    while (!document.querySelector('.vz-skill-browser h1')) await new Promise(requestAnimationFrame);
    const downloads = performance.getEntriesByType('resource') as PerformanceResourceTiming[];
    const download = downloads.find(({ name }) => name.includes('/plugins/download'));
    // `responseEnd` is on the same clock as `performance.now()`. If no download was recorded the
    // result is NaN, not a small number that would pass.
    return performance.now() - (download?.responseEnd ?? Number.NaN);
  });
}

/**
 * From the click on the tab to the notice, a paragraph directly inside the skill browser. The
 * package must be open by then.
 */
function noticeMs(page: Page): Promise<number> {
  return page.getByRole('tab', { name: 'bomb.txt' }).evaluate(async (tab: HTMLElement) => {
    const clicked = performance.now();
    tab.click();
    while (!document.querySelector('.vz-skill-browser > p')) await new Promise(requestAnimationFrame);
    return performance.now() - clicked;
  });
}

export async function measure(): Promise<BenchRow[]> {
  const service = await startTestService({ pageFolder: join(dist, 'page') });
  const browser = await launchBrowser();
  try {
    const key = objectKey('market', 'large/package.zip');
    putObject(service.service, key, largePackage(), 'application/zip');
    const skill = plugins(service.service).get('gpx-tools');
    // The attachment holds only the key under which the package was stored, so both must use the
    // same one.
    const attachment = { path: 'skill/package.zip', content_type: 'storage', storage_uri: key };
    if (skill) skill.pluginJson = { attachments: [attachment] };

    const page = await openMarkets(await browser.newPage(await profileOptions(service, { user: 'ann' })));
    await marketEntry(page, 'Experts').click();
    await card(page, 'Trip Planner').click();
    const first = await firstFileMs(page);
    return [
      { what: 'Skill of 20 MB and 500 files: download to first file', value: first, unit: 'ms', budget: 500 },
      { what: '  notice for a file that unpacks to 200 MB', value: await noticeMs(page), unit: 'ms', budget: 500 },
    ];
  } finally {
    await browser.close();
    await service.close();
  }
}
