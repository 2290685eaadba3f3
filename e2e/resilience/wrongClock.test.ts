/*
 * Checks a page whose clock runs three hours ahead of the service's. shiftClock replaces Date in
 * the page before its scripts run, and an event sent from the test later takes the shift back to
 * zero. Messages that arrive around an outage are then checked on both sides of that change.
 */
import { expect } from 'vitest';
import { menuItem, openMenu } from '../base/steps';
import { duringOutage, message, open, send, seqOf, start, writeToAnn } from '../chat/steps';
import { test } from '../support/journey';

/** Puts the page's clock that far ahead of the service's, until it is told to set it right. */
function shiftClock(ms: number): void {
  const RightDate = Date;
  let shift = ms;
  const now = () => RightDate.now() + shift;
  // Only “now” is moved: Date.now() and new Date() without values get the shift, while a date
  // built from given values stays as it is.
  globalThis.Date = new Proxy(RightDate, {
    construct: (target, values) => Reflect.construct(target, values.length > 0 ? values : [now()]),
    get: (target, name) => (name === 'now' ? now : Reflect.get(target, name)),
  });
  window.addEventListener('set-clock-right', () => {
    shift = 0;
  });
}

test('a clock that is ahead hides no “Recall”, and no message once it is set right', async ({
  newProfile,
  service,
}) => {
  const page = await newProfile({ user: 'ann' });
  // 3 * 3,600,000 ms are three hours. The function is sent to the page as source, so it can use
  // nothing from this module.
  await page.addInitScript(shiftClock, 3 * 3_600_000);
  await start(page);
  await open(page, 'Bo Berg');
  await send(page, 'Sent a moment ago');
  await expect.poll(() => seqOf(message(page, 'Sent a moment ago'))).not.toBeNull();
  await openMenu(page, 'Sent a moment ago');
  await menuItem(page, 'Recall').waitFor();
  await page.keyboard.press('Escape');

  await duringOutage(service, [page], () => writeToAnn(service, 'bo', 'While the clock was ahead'));
  await message(page, 'While the clock was ahead').waitFor();
  await page.evaluate(() => window.dispatchEvent(new Event('set-clock-right')));
  await duringOutage(service, [page], () => writeToAnn(service, 'bo', 'Once it was set right'));
  await message(page, 'Once it was set right').waitFor();
});
