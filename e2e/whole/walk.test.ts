/*
 * Follows Ann through the desktop program, from making a group to finding and citing what was said
 * in it. The first test builds its group through the window; the other two have the service create
 * one of the same name, with a fixed set of messages, before Ann signs in. The shared constants
 * tie what is sent there to what is later forwarded, searched for and cited.
 */
import { pdf } from '@service/sample/officeFiles';
import { SAMPLE_SPACES } from '@service/sample/sampleIds';
import { actAs } from '@service/testing/sampleService';
import type { Page } from 'playwright-core';
import { candidate, say } from '../base/steps';
import { field, log, message, open, send } from '../chat/steps';
import { attach, options } from '../composer/steps';
import { chooseInMenu, highlighted } from '../conversation/viewSteps';
import { panel as found, keywordField } from '../globalSearch/steps';
import { openFile, reads } from '../preview/steps';
import { chooseTab } from '../search/channelSteps';
import { startSignedIn } from '../shell/steps';
import { say as ask, cards } from '../summary/workbenchSteps';
import type { DesktopProgram } from '../support/DesktopProgram';
import { test } from '../support/desktop';
import type { Service } from '../support/profile';
import { field as entry, press } from '../support/steps';
import { chat } from '../threads/steps';

// One story in three chapters, each in a window of its own, so that a busy machine has time for all.

const WALK = 'Ridge walk';
const AGREED = 'Agreed: we meet at the old mill.';

test('a new group plans a walk with a colleague, a bot and a map', async ({ desktop }) => {
  const ann = await startSignedIn(desktop, 'ann');
  await press(ann, 'New');
  await ann.getByRole('menuitem', { name: 'Start group chat' }).click();
  await entry(ann, 'Group name').fill(WALK);
  for (const name of ['Bo Berg', 'Helper']) await ann.getByRole('checkbox', { name }).click();
  await press(ann, 'Confirm');
  await chat(ann, WALK).waitFor();

  for (const name of ['Bo Berg', 'Helper']) {
    await ann.keyboard.type(`@${name.slice(0, 2)}`);
    await options(ann).getByText(name).click();
  }
  // The line break is typed as Enter, which sends the message together with both mentions.
  await ann.keyboard.type('which way?\n');
  await log(ann).getByRole('button', { name: '@Bo Berg' }).first().waitFor();
  await log(ann).getByRole('heading', { name: 'You asked' }).waitFor();

  // The PDF is built in memory around one known sentence, so the preview can be checked for
  // exactly that text.
  const map = pdf('map.pdf', [{ lines: ['Over the ridge, and back along the river.'] }]);
  await attach(ann, { name: map.name, mimeType: map.contentType, buffer: Buffer.from(map.bytes()) });
  await field(ann).press('Enter');
  await openFile(ann, map.name);
  await reads(ann, 'Over the ridge, and back along the river.');
});

/** Opens the group, in which the three have agreed. */
async function openAgreement(desktop: DesktopProgram, service: Service): Promise<Page> {
  const bo = await actAs(service, 'bo', SAMPLE_SPACES.acme);
  const { group_no } = await bo.post<{ group_no: string }>('group/create', {
    name: WALK,
    members: ['ann'],
    space_id: SAMPLE_SPACES.acme,
  });
  // Each message is awaited before the next one is sent, which keeps the agreement last.
  for (const text of ['Who brings the map?', 'I will bring it.', AGREED]) await say(service, 'bo', group_no, text);

  const ann = await startSignedIn(desktop, 'ann');
  await ann.getByRole('tab', { name: 'Recent' }).click();
  await open(ann, WALK);
  return ann;
}

test('what the group agrees on is passed on, discussed and found again', async ({ desktop, service }) => {
  const ann = await openAgreement(desktop, service);
  await chooseInMenu(message(ann, AGREED), 'Forward');
  await candidate(ann, '陈晨').click();
  await press(ann, 'Confirm (1)');

  await chooseInMenu(message(ann, AGREED), 'Create thread');
  await entry(ann, 'Topic name').fill('The way there');
  await press(ann, 'Create');
  await chat(ann, 'The way there').waitFor();
  await send(ann, 'There is a bus at six.');
  await message(ann, 'There is a bus at six.').waitFor();

  await press(ann, 'Search');
  await chooseTab(ann, 'Chat');
  // These words are part of the agreed sentence, which by now stands in two chats: the group and
  // the one it was forwarded to. The hit in the other chat shows that the forwarded copy arrived;
  // the hit in the group is the one to follow.
  await keywordField(ann).fill('old mill');
  await found(ann).getByRole('button', { name: '陈晨' }).waitFor();
  await found(ann).getByRole('button', { name: WALK }).click();
  await press(ann, 'Locate in chat');
  // The jump has to end at the agreed message itself, not merely in the right chat.
  await highlighted(ann).getByText(AGREED).waitFor();
});

test('a summary cites what the group has agreed on', async ({ desktop, service }) => {
  const ann = await openAgreement(desktop, service);
  await chat(ann, WALK).getByRole('button', { name: 'AI Summary' }).click();
  await ask(ann, 'Summarize what we agreed');
  await cards(ann, /^Summary preview/).waitFor();
  await press(ann, 'Save as summary');
  await press(ann, 'OK');
  // Picks the list item that quotes the agreement and presses the raised mark in it, the citation
  // that leads back to the source message.
  await ann.getByRole('listitem').filter({ hasText: AGREED }).locator('sup').getByRole('button').click();
  await press(ann, 'Open original →');
  await highlighted(ann).getByText(AGREED).waitFor();
});
