/*
 * Shared ground for the composer tests: sample files, actions on the field, and a look at what the
 * service holds. A test begins with `openShowcase`, acts through `paste`, `attach` or the
 * keyboard, and ends with `expectStored`, which reads the same chat as another member.
 */
import { SAMPLE_GROUPS } from '@service/sample/sampleIds';
import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { field, log, open, start } from '../chat/steps';
import type { Service } from '../support/profile';

/**
 * The shape Playwright accepts for a file that exists only in memory. `paste` builds a browser
 * `File` from the same fields.
 */
export interface TestFile {
  name: string;
  mimeType: string;
  buffer: Buffer;
}

/** Two pixels by one. */
export const PNG: TestFile = {
  name: 'a.png',
  mimeType: 'image/png',
  buffer: Buffer.from(
    'iVBORw0KGgoAAAANSUhEUgAAAAIAAAABCAIAAAB7QOjdAAAADUlEQVR4nGOot/4KRAAK5ANfX56vNAAAAABJRU5ErkJggg==',
    'base64',
  ),
};
export const PDF: TestFile = { name: 'plan.pdf', mimeType: 'application/pdf', buffer: Buffer.from('%PDF-1.4') };

/**
 * Doubles as a mark: if it is still the newest message, nothing has been sent since.
 */
export const QUESTION = 'Who brings the rope?';

/** Showcase, with a plain question by Tess at its end. */
export async function openShowcase(page: Page, service: Service): Promise<Page> {
  const payload = { type: 1, content: QUESTION };
  // Stored before the page starts, so the question is there when the chat is first shown.
  await service.message({ from: 'tess', channel_id: SAMPLE_GROUPS.showcase, channel_type: 2, payload });
  await open(await start(page), 'Showcase');
  return page;
}

/** Without the mention that a reply begins with. */
export async function replyToQuestion(page: Page): Promise<void> {
  // An earlier reply may show the same words as its quote, so the first match is taken.
  await log(page).getByText(QUESTION, { exact: true }).first().click({ button: 'right' });
  await page.getByRole('menuitem', { name: 'Reply', exact: true }).click();
  await replyBar(page).waitFor();
  // The mention must be there before the field is cleared, or it would arrive afterwards and stay.
  // Clearing leaves the quote in place.
  await field(page).getByText('@Tess Vale').waitFor();
  await page.keyboard.press('Control+a');
  await page.keyboard.press('Delete');
}

export const replyBar = (page: Page) => page.getByRole('group', { name: 'Reply', exact: true });

export const options = (page: Page) => page.getByRole('listbox').getByRole('option');

/** The field's paragraphs. */
export const lines = (page: Page) => field(page).locator('p').allTextContents();

/** A path stands for a file that lies on the disk, and may change there. */
export async function attach(page: Page, ...files: TestFile[] | string[]): Promise<void> {
  // Starts listening before the click, as the event could otherwise pass unnoticed.
  const chooser = page.waitForEvent('filechooser');
  await page.getByRole('button', { name: 'Attach files' }).click();
  await (await chooser).setFiles(files);
}

export function paste(page: Page, { text = '', html = '', file }: { text?: string; html?: string; file?: TestFile }) {
  // Arguments reach the page as plain data, so the bytes travel as an array of numbers.
  const sent = { text, html, file: file && { name: file.name, type: file.mimeType, bytes: [...file.buffer] } };
  return field(page).evaluate((element, { text, html, file }) => {
    const clipboardData = new DataTransfer();
    if (text) clipboardData.setData('text/plain', text);
    if (html) clipboardData.setData('text/html', html);
    if (file) clipboardData.items.add(new File([new Uint8Array(file.bytes)], file.name, file));
    // The browser inserts nothing for an event made by script, so what appears is the work of the
    // page's own handler.
    element.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
  }, sent);
}

/** Checks what the service has stored last in Showcase. */
export async function expectStored(service: Service, ...payloads: object[]): Promise<Record<string, unknown>[]> {
  const tess = await service.signIn('tess');
  // Asks for as many messages as are expected. The lists must match in length and order, while a
  // payload may have more properties than were named.
  const request = { channel_id: SAMPLE_GROUPS.showcase, channel_type: 2, limit: payloads.length };
  const latest = async () => {
    const { messages } = await service.call<{ messages: { payload: Record<string, unknown> }[] }>(
      tess,
      'POST',
      'message/channel/sync',
      request,
    );
    return messages.map(({ payload }) => payload);
  };
  await expect.poll(latest).toMatchObject(payloads);
  // Reads afresh after the match, so callers should have nothing else under way.
  return latest();
}
