/*
 * Talks to the agent that writes summaries and checks what the chat keeps. A message goes out with
 * say, and the count of messages tells when question and answer both stand. The chat lives in the
 * browser's local storage, which the windows of one profile share; the tests follow it through
 * reloads, closed windows, saving and logging out. Saving and logging out both have to leave no
 * kept chat behind.
 */
import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { test } from '../support/journey';
import { button, heading, loginForm, logOut, press, shows, storages } from '../support/steps';
import { agentField, chooseChats, openAgentChat } from './createSteps';
import { sentTo } from './detailSteps';

const messages = (page: Page) => page.getByRole('log', { name: 'Agent Summary' }).locator('[data-role]');

async function say(page: Page, text: string): Promise<void> {
  await agentField(page).fill(text);
  await agentField(page).press('Enter');
}

/**
 * Reads the storage itself, so chats that no window shows are found as well.
 */
const keptKeys = async (page: Page) =>
  Object.keys((await storages(page)).local).filter((key) => key.startsWith('agent-chat-'));

test('a chat with the agent survives a broken stream and a reload, and becomes a summary', async ({
  newProfile,
  service,
}) => {
  const page = await newProfile({ user: 'ann' });
  await openAgentChat(page, service);
  await chooseChats(page, 'Launch');
  await say(page, 'Summarize the launch');
  await page.getByText('Retrieving chat history').waitFor();
  // One question and one answer make two messages; the next round brings them to four.
  await expect.poll(() => messages(page).count()).toBe(2);
  await press(page, 'View generation process (5 steps)');
  await page.getByText(/^Generation time: \d+s$/).waitFor();

  // Just the stream fails, and once. The page then has to get the answer from the plain chat
  // request.
  await service.fault({ path: 'summary/api/v1/agent/chat/stream', status: 503, times: 1 });
  await say(page, 'shorter');
  await expect.poll(() => messages(page).count()).toBe(4);
  const [streamed, whole] = [
    await sentTo(service, 'POST', 'agent/chat/stream'),
    await sentTo(service, 'POST', 'agent/chat'),
  ];
  // The stream was asked twice and the plain request made once. That one has to repeat the second
  // streamed body, at index 1, unchanged.
  expect(whole).toEqual([streamed[1]]);
  expect(whole[0]).toMatchObject({
    profile: 'summary',
    selected_channels: [{ chat_id: 'launch', chat_type: 'group', name: 'Launch' }],
  });

  // This loads the page anew, so the four messages must come from what was kept.
  await openAgentChat(page, service);
  await expect.poll(() => messages(page).count()).toBe(4);
  // The first OK is pressed without a title: it is refused, and the dialog stays open for the
  // second try.
  await press(page, 'Save as Summary');
  await press(page, 'OK');
  await shows(page, 'Title is required');
  await page.getByRole('dialog').getByRole('textbox').fill('Our launch');
  await press(page, 'OK');
  await shows(page, 'Summary saved');
  expect(await sentTo(service, 'POST', 'summaries/agent')).toMatchObject([{ sources: [{ source_id: 'launch' }] }]);
  await heading(page, 'Our launch').waitFor();
  expect(await keptKeys(page)).toEqual([]);
});

test('an earlier summary is quoted, looked at and built upon', async ({ newProfile, service }) => {
  const page = await newProfile({ user: 'ann' });
  await openAgentChat(page, service);
  await press(page, 'Reference summary');
  const picker = page.getByRole('dialog', { name: 'Reference a summary' });
  // All five summaries are awaited before the search, so that the single hit below is the work of
  // the filter.
  await expect.poll(() => picker.getByRole('listitem').count()).toBe(5);
  await picker.getByRole('searchbox').fill('route');
  await expect.poll(() => picker.getByRole('listitem').count()).toBe(1);
  await picker.getByRole('listitem').getByRole('button').click();
  await press(page, 'Referenced Route card decisions');
  await page
    .getByRole('complementary', { name: 'Route card decisions' })
    .getByRole('heading', { name: 'Decisions', exact: true })
    .waitFor();
  await say(page, 'shorter');
  await expect.poll(() => messages(page).count()).toBe(2);
  // A referenced summary changes the profile from summary to summary_refine and sends the id of
  // its task.
  expect(await sentTo(service, 'POST', 'agent/chat/stream')).toMatchObject([
    { profile: 'summary_refine', referenced_task_ids: [1] },
  ]);
  await press(page, 'Remove reference');
  await button(page, 'Reference summary').waitFor();
});

test('each window goes on with its own chat, about which nobody is asked on the way out', async ({
  newProfile,
  service,
}) => {
  const first = await newProfile({ user: 'ann' });
  const second = await first.context().newPage();
  // Loads the page again in the given window and waits for the message that window is expected to
  // show.
  const goesOnWith = async (page: Page, text: string) => {
    await openAgentChat(page, service);
    await messages(page).getByText(text, { exact: true }).waitFor();
  };
  for (const page of [first, second]) await openAgentChat(page, service);
  await chooseChats(first, 'Launch');
  for (const [page, text] of [
    [first, 'one'],
    [second, 'two'],
  ] as const) {
    await say(page, text);
    await expect.poll(() => messages(page).count()).toBe(2);
  }
  await goesOnWith(first, 'one');
  await first.close();
  // With the first window closed, a new one takes over its chat, including the chosen group, while
  // the second keeps its own.
  const third = await second.context().newPage();
  await goesOnWith(third, 'one');
  await button(third, 'Remove Launch').waitFor();
  await goesOnWith(second, 'two');
  await logOut(second);
  await loginForm(second).waitFor();
  // The third window is still open during the logout. It is closed before the check, so that
  // nothing it holds on to may remain either.
  await third.close();
  expect(await keptKeys(second)).toEqual([]);
});
