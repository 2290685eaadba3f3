// Takes the README's picture from the built page and the local service's sample data.
import { join } from 'node:path';
import { startTestService } from '@service/testing/testService';
import { dist } from '../scripts/lib/build.js';
import { log, open, start } from './chat/steps';
import { launchBrowser } from './support/browser';
import { profileOptions } from './support/profile';

const service = await startTestService({ pageFolder: join(dist, 'page') });
const browser = await launchBrowser();
try {
  const page = await browser.newPage({
    ...(await profileOptions(service, { user: 'ann', storage: { 'vz-layout-navrail-width': '180' } })),
    viewport: { width: 1200, height: 800 },
    deviceScaleFactor: 1.5,
  });
  await open(await start(page), 'Bo Berg');
  // A chart, a file, a formula and a table, with some talk around them.
  await log(page)
    .getByRole('table')
    .evaluate((table) => table.scrollIntoView({ block: 'end' }));
  await page.waitForFunction(() => [...document.images].every((image) => image.complete));
  await page.screenshot({ path: process.argv[2] });
} finally {
  await browser.close();
  await service.close();
}
