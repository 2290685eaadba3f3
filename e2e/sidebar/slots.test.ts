/*
 * Runs the sidebar with the two slots that testSlots.tsx fills: a search with two fixed hits, and
 * a dialog for new groups. The first test clicks each hit and checks which chat opens and where
 * its row stands. The second opens the dialog from the header and from a category, and the title
 * of the dialog shows which category was handed over.
 */
import { SAMPLE_SPACES } from '@service/sample/sampleIds';
import { expect } from 'vitest';
import { conversations, row } from '../chat/steps';
import { journeyWithModule } from '../support/journeyWithModule';
import { press } from '../support/steps';
import { choose, namesIn, newcomer, section, sectionHead, startFollowing } from './steps';

const test = journeyWithModule(new URL('./testSlots.tsx', import.meta.url), 'testSlots');

test('a hit of the search opens its chat and brings the row into view', async ({ newProfile, service }) => {
  await service.populate({ space_id: SAMPLE_SPACES.acme, people: 60, chat_with: 'ann' });
  const ann = await startFollowing(await newProfile(newcomer()));
  const scroller = ann.locator('#vz-conversationlist');

  for (const [hit, name] of [
    ['A message', '全员'],
    ['A friend', 'Bo Berg'],
  ] as const) {
    await press(ann, 'Search');
    await press(ann, hit);
    await ann.getByRole('region', { name, exact: true }).waitFor();
    await row(ann, name).and(ann.locator('[aria-current]')).waitFor();
    expect([(await namesIn(conversations(ann)))[0], await scroller.evaluate((list) => list.scrollTop)]).toEqual([
      name,
      0,
    ]);
    // Leaves the list scrolled down for the next hit, whose check for a scrollTop of 0 then proves
    // that the list was moved.
    await scroller.evaluate((list) => list.scrollTo({ top: 2000 }));
  }
});

test('groups are started from the header and from a category', async ({ newProfile, service }) => {
  const ann = await startFollowing(await newProfile(newcomer()));
  await press(ann, 'New');
  expect(await ann.getByRole('menuitem').allTextContents()).toEqual(['Create category', 'Start group chat']);
  await ann.getByRole('menuitem', { name: 'Start group chat' }).click();
  await ann.getByRole('dialog', { name: 'New group in no category' }).getByRole('button', { name: 'Cancel' }).click();

  await choose(sectionHead(ann, 'Later'), 'New group chat in this section');
  // The dialog creates nothing itself, so a second session of ann puts the group into the category
  // before OK reports success.
  const phone = { ...(await service.signIn('ann')), spaceId: SAMPLE_SPACES.acme };
  await service.call(phone, 'PUT', 'groups/everyone/category', { category_id: 'later' });
  await ann.getByRole('dialog', { name: 'New group in later' }).getByRole('button', { name: 'OK' }).click();
  await expect.poll(() => namesIn(section(ann, 'Later'))).toEqual(['全员']);
});
