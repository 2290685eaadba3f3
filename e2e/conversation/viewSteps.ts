import { SAMPLE_GROUPS } from '@service/sample/sampleIds';
import type { Locator, Page } from 'playwright-core';
import type { JsonObject } from '@/imClient/frames';
import { log } from '../chat/steps';
import type { Service } from '../support/profile';

export const SHOWCASE = { channel_id: SAMPLE_GROUPS.showcase, channel_type: 2 };

type Stored = Awaited<ReturnType<Service['message']>>;

export function sayInShowcase(service: Service, from: string, content: string, more?: JsonObject): Promise<Stored> {
  return service.message({ from, ...SHOWCASE, payload: { type: 1, content, ...more } });
}

/** The part of a payload that makes it an answer to that message. */
export function quoting({ message_id, message_seq }: Stored, content: string): JsonObject {
  return { reply: { message_id, message_seq, from_name: 'Quoted', payload: { type: 1, content } } };
}

export const quote = (page: Page, text: string) => log(page).getByRole('button', { name: `Quoted ${text}` });

export const highlighted = (page: Page) => log(page).locator('.vz-message-item--located');

export const replyBar = (page: Page) => page.getByRole('group', { name: 'Reply', exact: true });

export async function chooseInMenu(message: Locator, name: string): Promise<void> {
  await message.getByRole('group').first().click({ button: 'right' });
  await message.page().getByRole('menuitem', { name, exact: true }).click();
}

export function isWhollyInView(element: Locator): Promise<boolean> {
  return element.evaluate((node) => {
    const [box, view] = [node.getBoundingClientRect(), node.closest('[role=log]')?.getBoundingClientRect()];
    return view !== undefined && box.top >= view.top - 1 && box.bottom <= view.bottom + 1;
  });
}

export async function dropFile(target: Locator, name: string): Promise<void> {
  const dataTransfer = await target.page().evaluateHandle((fileName) => {
    const dragged = new DataTransfer();
    dragged.items.add(new File(['some bytes'], fileName, { type: 'application/pdf' }));
    return dragged;
  }, name);
  for (const type of ['dragenter', 'dragover', 'drop']) await target.dispatchEvent(type, { dataTransfer });
}
