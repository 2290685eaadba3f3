/*
 * One summary is edited behind the open page's back, then copied and forwarded to a chat from that
 * page. Both actions must use the newer text, so the edit goes through the service after the page
 * has loaded. The copy has to equal the Markdown source, markers included, while the chat message
 * loses the citation markers and keeps its list, code and link.
 */
import { expect } from 'vitest';
import { log, open, texts } from '../chat/steps';
import { test } from '../support/journey';
import { menu, press, shows } from '../support/steps';
import { asUser, openTask } from './detailSteps';

/**
 * Holds three look-alikes: the markers `[1]` and `[2]`, an index inside code, and a link whose
 * text is 2. Forwarding may drop the markers alone.
 */
const CONTENT = '- Due on Friday [1]\n  - Read `items[0]` [2]\n  - Ask [2](https://example.test)';

test('a summary is forwarded as it is by now, and copied with its markers', async ({ newProfile, service }) => {
  const ann = await newProfile({ user: 'ann', permissions: ['clipboard-read', 'clipboard-write'] });
  await openTask(ann, 'Launch status');
  const { result_id } = await asUser<{ result_id: number }>(service, 'ann', 'GET', 'summaries/2');
  // The edit names the result it builds on, so that id is read just before.
  await asUser(service, 'ann', 'PUT', 'summaries/2/edit', { content: CONTENT, base_result_id: result_id });
  // The page had no part in the edit; a focus event is sent before the new version is awaited.
  await ann.evaluate(() => dispatchEvent(new Event('focus')));
  await shows(ann, 'Version 2');
  await press(ann, 'Copy');
  await shows(ann, 'Copied to clipboard');
  expect(await ann.evaluate(() => navigator.clipboard.readText())).toBe(CONTENT);

  await press(ann, 'Forward to chat');
  const picker = ann.getByRole('dialog');
  await picker.getByText('Bo Berg').click();
  await picker.getByRole('button', { name: /^Confirm/ }).click();
  await shows(ann, 'Forwarded');
  await menu(ann, 'Chats').click();
  await open(ann, 'Bo Berg');
  const forwarded = log(ann).getByRole('article').last();
  await expect
    .poll(async () => (await texts(ann)).at(-1))
    .toMatch(/^Due on Friday\nRead.*\nAsk 2\s+by Zuno AI Summary$/);
  await forwarded.locator('li li code').getByText('items[0]').waitFor();
  expect(await forwarded.getByRole('link', { name: '2' }).getAttribute('href')).toBe('https://example.test');
});
