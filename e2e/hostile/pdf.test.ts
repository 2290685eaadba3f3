import { open } from '../chat/steps';
import { openFile, openReference, postFile, preview, reads } from '../preview/steps';
import { test } from '../support/journey';
import { PDFS } from './pdfPayloads';
import { isAtEase, LONG_JOURNEY_MS, WIDE } from './steps';

test('no PDF holds up the window while it is drawn', { timeout: LONG_JOURNEY_MS }, async ({ newProfile, service }) => {
  for (const [name, content] of Object.entries(PDFS)) await postFile(service, name, content);
  const page = await openReference(await newProfile({ user: 'ann', viewport: WIDE }));
  for (const name of Object.keys(PDFS)) {
    await openFile(page, name);
    await reads(page, 'of 2');
    await preview(page).locator('.vz-pdf__sheet canvas').first().waitFor();
    await isAtEase(page);
    await open(page, 'Reference');
  }
});

test('a page that can’t be drawn says so, and the next one is there', { timeout: LONG_JOURNEY_MS }, async ({
  newProfile,
  service,
}) => {
  await postFile(service, 'tiles.pdf', PDFS['tiles.pdf'] as Uint8Array);
  const page = await openReference(await newProfile({ user: 'ann', viewport: WIDE }));
  await openFile(page, 'tiles.pdf');
  await preview(page).getByText('File too large').waitFor({ timeout: LONG_JOURNEY_MS });
  await preview(page).getByRole('button', { name: 'Download file' }).waitFor();
  await reads(page, 'Harmless');
});
