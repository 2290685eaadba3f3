import { setTimeout } from 'node:timers/promises';
import type { Locator } from 'playwright-core';
import type { Profile } from '../support/profile';

/** On a busy machine the halves of a double click come later than they were meant to. */
export const unhurried = (user?: string, storage?: Profile['storage']) => ({ user, storage, haste: 0.02 });

/**
 * Two single clicks at one place, as far apart as a person's. What lies there is looked up only once. The second waits
 * for what `meanwhile` waits for.
 */
export async function clickTwice(target: Locator, meanwhile?: () => Promise<unknown>): Promise<void> {
  await target.hover();
  const box = await target.boundingBox();
  if (!box) throw new Error('There is nothing to click');
  const [x, y] = [box.x + box.width / 2, box.y + box.height / 2];
  const { mouse } = target.page();
  await mouse.click(x, y);
  await Promise.all([setTimeout(150), meanwhile?.()]);
  await mouse.click(x, y);
}
