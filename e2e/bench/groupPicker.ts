/*
 * Opens the dialog for a new group chat in a space of 10,000 people, counts the rows in the
 * document and times a search. Waiting for the row and timing the search are borrowed from the
 * benchmark of the Forward picker.
 */
import { join } from 'node:path';
import { SAMPLE_SPACES } from '@service/sample/sampleIds';
import { startTestService } from '@service/testing/testService';
import { dist } from '../../scripts/lib/build.js';
import { start } from '../chat/steps';
import { launchBrowser } from '../support/browser';
import { profileOptions } from '../support/profile';
import { press } from '../support/steps';
import { rowShown, searchMs } from './forwardAndAlerts';
import type { BenchRow } from './table';

export async function measure(): Promise<BenchRow[]> {
  const service = await startTestService({ pageFolder: join(dist, 'page') });
  const browser = await launchBrowser();
  try {
    // The people are there before the window opens, so it starts with the full space.
    await service.populate({ space_id: SAMPLE_SPACES.acme, people: 10_000 });
    const page = await start(await browser.newPage(await profileOptions(service, { user: 'ann' })));
    await press(page, 'New');
    await page.getByRole('menuitem', { name: 'Start group chat' }).click();
    await rowShown(page, 'Person 1');
    const rows = await page.getByRole('checkbox').count();

    // No pause is subtracted here, unlike in the Forward picker: the limit covers the whole way
    // from the keystroke.
    const search = await searchMs(page, page.getByRole('dialog').getByRole('searchbox'));
    return [
      { what: 'Group picker of 10,000: keystroke to rows', value: search, unit: 'ms', budget: 50 },
      { what: '  rows in the document', value: rows, unit: 'rows', budget: 99 },
    ];
  } finally {
    await browser.close();
    await service.close();
  }
}
