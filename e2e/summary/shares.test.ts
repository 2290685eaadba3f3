/*
 * Summaries shared into a chat are opened from their cards and by their own addresses. A reader
 * gets the shared copy, or the summary itself if they may see it, and the tests tell the two apart
 * by what the page offers. The later tests give the page content, a card and an address that it
 * must not simply follow. They look at the resulting HTML and at the requests, since neither shows
 * in the visible text.
 */
import { SAMPLE_GROUPS, SAMPLE_SHARES, SAMPLE_SPACES } from '@service/sample/sampleIds';
import { expect } from 'vitest';
import { log, open, start } from '../chat/steps';
import { test } from '../support/journey';
import { button, heading, menu, press, shows } from '../support/steps';

/**
 * `hasText` matches anywhere in the message, which is enough as long as no other message in the
 * chat mentions the title.
 */
const cardOf = (page: Parameters<typeof log>[0], title: string) =>
  log(page).getByRole('article').filter({ hasText: title });

test('a shared summary opens from its card: the copy, or for whoever may see it the summary itself', async ({
  newProfile,
}) => {
  const ann = await start(await newProfile({ user: 'ann' }));
  await open(ann, '全员');
  await cardOf(ann, 'Interview notes').getByRole('button', { name: 'View all' }).click();
  const dialog = ann.getByRole('dialog', { name: 'Full summary' });
  await dialog.getByRole('heading', { name: 'Questions' }).waitFor();
  await dialog.getByRole('button', { name: 'View summary details' }).click();
  await heading(ann, 'Interview notes').waitFor();
  // The address names the share and its space, and nothing of the summary's own id.
  expect(ann.url()).toMatch(new RegExp(`/s/share/${SAMPLE_SHARES.interviews}\\?sp=${SAMPLE_SPACES.acme}$`));

  await press(ann, 'Back to chat');
  // The same button as on the first card, but this summary is open to Ann: the page has "Continue
  // refining", which belongs to the summary and not to a copy.
  await cardOf(ann, 'Route card decisions').getByRole('button', { name: 'View summary details' }).click();
  await button(ann, 'Continue refining').waitFor();
  expect(await ann.title()).toContain('Route card decisions');
});

test('a shared summary has its own address, from which the back button leads on', async ({ newProfile }) => {
  const ann = await start(await newProfile({ user: 'ann' }));
  // Used twice, so that the address is left once from within the running app and once after a
  // reload.
  const openShare = async () => {
    await open(ann, '全员');
    await cardOf(ann, 'Interview notes').getByRole('button', { name: 'View summary details' }).click();
    await heading(ann, 'Interview notes').waitFor();
  };
  await openShare();
  await ann.goBack();
  await heading(ann, 'Interview notes').waitFor({ state: 'detached' });
  await openShare();
  await ann.reload();
  await heading(ann, 'Interview notes').waitFor();
  // Loaded by its address, the share stands alone, without the app's menu.
  expect(await menu(ann, 'AI Summary').count()).toBe(0);
  // The entry before the share is the chat, so going back has to start the app again around it.
  await ann.goBack();
  await menu(ann, 'AI Summary').waitFor();
});

test('a shared text loads nothing and leads only to the web', async ({ newProfile, service }) => {
  const [channel_id, channel_type] = [SAMPLE_GROUPS.everyone, 2];
  // One of each kind: a picture, a mail link, a relative link, a link to the web and raw HTML.
  const content =
    '![A picture](/nothing.png) [mail](mailto:a@b.test) [here](/x) [there](https://zuno.test/) <b>bold</b>';
  const { share_id } = await service.summaryShare({ task_id: 1, channel_id, channel_type, content });
  const ann = await newProfile({ user: 'ann' });
  await ann.goto(`/s/share/${share_id}?sp=${SAMPLE_SPACES.acme}`);
  const text = ann.locator('.vz-share__text');
  // What isn't allowed as a link or picture remains as its words, the picture by its description.
  await text.getByText(/A picture mail here there/).waitFor();
  // Comparing the whole HTML also fixes the attributes: a new tab, with no opener and no referrer.
  expect(await text.locator('a').evaluateAll((links) => links.map((link) => link.outerHTML))).toEqual([
    '<a href="https://zuno.test/" target="_blank" rel="noopener noreferrer">there</a>',
  ]);
  // The picture would have loaded something, and the raw tag would have become an element.
  expect(await text.locator('img, b').count()).toBe(0);
});

test('a card can’t lead into a space that isn’t the user’s', async ({ newProfile, service }) => {
  // The card claims another space than the one it is posted in, and a title that isn't the
  // summary's.
  const card = { type: 15, title: 'Come and see', task_id: 1, preview: 'Look', space_id: SAMPLE_SPACES.fullHouse };
  await service.message({ from: 'bo', channel_id: SAMPLE_GROUPS.everyone, channel_type: 2, payload: card });
  const ann = await start(await newProfile({ user: 'ann' }));
  await open(ann, '全员');
  await cardOf(ann, 'Come and see').getByRole('button', { name: 'View full summary' }).click();
  // The heading is that of summary 1 in the user's own space, not the one written on the card.
  await heading(ann, 'Route card decisions').waitFor();
  const requests = await service.requests('summary/api/v1/');
  // A set of one: each recorded request to the summary service carried the user's space, none the
  // card's.
  expect(new Set(requests.map(({ headers }) => headers['x-space-id']))).toEqual(new Set([SAMPLE_SPACES.acme]));
});

test('the address of a share that doesn’t exist says so', async ({ newProfile, service }) => {
  const ann = await newProfile({ user: 'ann' });
  await ann.goto(`/s/share/nothing?sp=${SAMPLE_SPACES.acme}`);
  await shows(ann, 'This share is unavailable, expired, or you do not have access');
  // Counted after the message is shown, so the first attempts are over and "Retry" must add
  // exactly one.
  const asked = (await service.requests('summary/api/v1/summary-shares')).length;
  await press(ann, 'Retry');
  await expect.poll(async () => (await service.requests('summary/api/v1/summary-shares')).length).toBe(asked + 1);
});
