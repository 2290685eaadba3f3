/*
 * Gives the tests of spaces a dialog entry, a focus check and a ready space. The space and its
 * code are made through the service alone, so the owner needs no page.
 */
import type { Page } from 'playwright-core';
import type { Service } from '../support/profile';
import { switcher } from '../support/steps';

export async function enterInvite(page: Page, text: string): Promise<void> {
  await page.getByRole('textbox', { name: 'Invite code' }).fill(text);
  // Submits by keyboard, which leaves the focus in the dialog.
  await page.keyboard.press('Enter');
}

export const switcherHasFocus = (page: Page) => switcher(page).evaluate((button) => button === document.activeElement);

/** A further space, open to anyone with its code. */
export async function foundSpace(service: Service, owner: string, name: string) {
  const session = await service.signIn(owner);
  const { space_id: id } = await service.call<{ space_id: string }>(session, 'POST', 'space/create', { name });
  const { invite_code: code } = await service.call<{ invite_code: string }>(session, 'POST', `space/${id}/invite`, {});
  return { id, code };
}
