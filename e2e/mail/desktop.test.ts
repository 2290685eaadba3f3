/*
 * Runs mail inside the desktop program: one test reads, stars and saves, the other kills the
 * program while a mail is being typed. startSignedIn gives the page, which the same steps as in
 * the browser then drive. What the page claims is checked from outside too, by the saved file and
 * by the addresses it asked for.
 */
import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { SIGN_UPS } from '@service/sample/attachments';
import { expect } from 'vitest';
import { startSignedIn } from '../shell/steps';
import { test } from '../support/desktop';
import { menu, press } from '../support/steps';
import { write, writing } from './composeSteps';
import { list, mail, reader } from './mailSteps';

test('the desktop program reads mail, keeps a star and saves an attachment', async ({ desktop, service }) => {
  // The user takes the place that the shell proposes.
  desktop.installCommand('zenity', 'for option; do echo "$option" | sed -n "s/^--filename=//p"; done');
  // The zenity above answers with the path it was offered: for `--filename=/a/b` it prints `/a/b`,
  // and options of another kind print nothing.
  const ann = await startSignedIn(desktop, 'ann');
  const addresses: string[] = [];
  ann.on('request', (request) => addresses.push(request.url()));
  await menu(ann, 'Mail').click();
  await mail(ann, 'Group ticket: names of the travellers').click();
  const pane = reader(ann, 'Group ticket: names of the travellers');
  const row = ann.getByRole('listitem').filter({ hasText: 'Group ticket' });
  // Without exact, names match by part and regardless of case, so 'Star' would find 'Unstar' as
  // well.
  await row.getByRole('button', { name: 'Star', exact: true }).click();
  // The list is fetched again so that the star must have been kept, not merely drawn.
  await list(ann, 'Inbox').getByRole('button', { name: 'Refresh' }).click();
  await row.getByRole('button', { name: 'Unstar' }).waitFor();

  await pane.getByRole('button', { name: SIGN_UPS.name }).click();
  const saved = join(desktop.home, 'Downloads/穗澜', SIGN_UPS.name);
  await expect.poll(() => existsSync(saved)).toBe(true);
  // The file may exist before it is completely written, so its content is polled as well.
  await expect.poll(() => readFileSync(saved).equals(SIGN_UPS.bytes())).toBe(true);
  const asked = addresses.filter((address) => address.includes('/webapi/v0/'));
  expect(asked.filter((address) => !address.startsWith(`${service.origin}/v1/mail-gateway/`))).toEqual([]);
});

test('a program that is killed while somebody writes a mail loses a second of it at most', {
  timeout: 120_000,
}, async ({ desktop }) => {
  const ann = await startSignedIn(desktop, 'ann');
  await menu(ann, 'Mail').click();
  await write(ann, { To: 'pat@example.test', Subject: 'The hut' });
  const text = 'every word of this was typed in one go and without a pause, until at its very end the power failed';
  // The 98 characters come 100 ms apart, nearly ten seconds without a rest. A save that waits for
  // a pause in typing would not have run before the kill.
  await writing(ann, 'Message').pressSequentially(text, { delay: 100 });
  await desktop.kill();

  const again = await desktop.start();
  await menu(again, 'Mail').click();
  await press(again, 'Compose');
  // One second is about ten characters. With some room for delay fewer than 15 may be missing, so
  // at least 84 of the 98 must be back.
  expect((await writing(again, 'Message').inputValue()).length).toBeGreaterThan(text.length - 15);
  expect(await writing(again, 'To').inputValue()).toBe('pat@example.test');
});
