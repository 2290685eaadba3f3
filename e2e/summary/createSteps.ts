/*
 * Steps that bring a page to the creation form or the agent chat and work their controls.
 * openAgentChat builds on openCreation, and both wait for their text field, so a test can type as
 * soon as they return. chooseChats needs one of these pages to be open.
 */
import type { Page } from 'playwright-core';
import type { Service } from '../support/profile';
import { button, field, menu, press } from '../support/steps';

/** The creation page of a space without the workbench, in the right pane. */
export async function openCreation(page: Page, service: Service): Promise<void> {
  // The setting has to change before the page loads, so that it starts without the workbench.
  await service.summary({ capabilities: { enabled: false } });
  await page.goto('/');
  await menu(page, 'AI Summary').click();
  await topic(page).waitFor();
}

export const topic = (page: Page) =>
  field(page, "Enter a topic to summarize, e.g., this week's project progress, customer feedback");

/** The same page as a chat with the agent. */
export async function openAgentChat(page: Page, service: Service): Promise<void> {
  await openCreation(page, service);
  await press(page, 'New summary');
  await page.getByRole('menuitem', { name: 'Agent Summary' }).click();
  await agentField(page).waitFor();
}

export const agentField = (page: Page) =>
  field(page, 'Type your question, press Enter to send (Shift+Enter for a new line)');

export async function chooseChats(page: Page, ...names: string[]): Promise<void> {
  await press(page, 'Select chats');
  await page.getByRole('tab', { name: 'All groups' }).click();
  // Exact names keep a chat from matching others that merely contain its name.
  for (const name of names) await page.getByRole('checkbox', { name, exact: true }).click();
  await press(page, 'OK');
  // The dialog has to be gone before the next step, or it could still cover the page or be taken
  // for the next one.
  await page.getByRole('dialog').waitFor({ state: 'detached' });
}

/**
 * Takes in each checkbox of the dialog, options such as "Include archived threads" too, which
 * matters when they are counted or indexed.
 */
export const boxes = (page: Page) => page.getByRole('dialog').getByRole('checkbox');

export const send = (page: Page) => button(page, 'Quick summary');
