/*
 * Tests the rule for double clicks by itself, on bare elements laid over the login page. layCases
 * puts one element for each case on the page and records which pointer, mouse and click events get
 * as far as the document. The tests click or tap and compare that record with ALL, PRESS or
 * NOTHING. What is missing from it was held back before it reached the document. The cases are
 * addressed by their place in the list, so changing the order also changes what the later tests
 * hit.
 */
import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { test } from '../support/journey';
import { loginForm } from '../support/steps';
import { clickTwice, unhurried } from './steps';

/**
 * The events of one full click in their order, joined by blanks just as the record is, so that the
 * strings can be compared directly.
 */
const ALL = 'pointerdown mousedown click';
/**
 * The press gets through but the click doesn't: no deed is done, yet dragging can begin.
 */
const PRESS = 'pointerdown mousedown';
const NOTHING = '';
const stays = () => {};

/** What is clicked, what becomes of it between two clicks, and what gets through of the second. */
const CASES: [what: string, html: string, change: (hit: HTMLElement) => void, through: string][] = [
  ['a control, which has done its deed and may be dragged', '<button></button>', stays, PRESS],
  ['a twin in its place', '<button></button>', (hit) => hit.replaceWith(hit.cloneNode()), NOTHING],
  ['a text field in its place', '<a></a>', (hit) => hit.replaceWith(document.createElement('textarea')), NOTHING],
  ['bare ground in its place', '<button></button>', (hit) => hit.remove(), NOTHING],
  ['a control in place of a text', '<p></p>', (hit) => hit.replaceWith(document.createElement('button')), NOTHING],
  ['a text, of which it selects a word', '<p></p>', stays, ALL],
  ['a field', '<input>', stays, ALL],
  ['a step', '<button data-each-click></button>', stays, ALL],
  ['a step by its icon', '<button><i data-each-click>+</i></button>', stays, ALL],
];

/** Lays what the cases click over the page, and answers what has reached any of it since the last call. */
async function layCases(page: Page): Promise<() => Promise<string>> {
  // The app has to be running before anything is laid over it, as it is the app's handling of
  // clicks that is tested.
  await page.goto('/');
  await loginForm(page).waitFor();
  const events = await page.evaluateHandle(
    (all) => {
      const stage = document.createElement('div');
      stage.style.cssText = 'position: fixed; inset: 0; z-index: 9; background: white';
      stage.innerHTML = all.join('');
      for (const [place, hit] of [...stage.children].entries()) {
        hit.id = `case-${place}`;
        // Places are 80 pixels apart and elements 60 wide, so they don't overlap. The middle of
        // case 6 is at 6 * 80 + 30 = 510.
        hit.setAttribute('style', `position: absolute; left: ${place * 80}px; width: 60px; height: 60px; margin: 0`);
      }
      document.body.append(stage);
      const events: string[] = [];
      for (const type of ['pointerdown', 'mousedown', 'click'])
        document.addEventListener(type, () => events.push(type), true);
      return events;
    },
    CASES.map(([, html]) => html),
  );
  // Emptying the list on each call keeps one case's events out of the next.
  return () => events.evaluate((all) => all.splice(0).join(' '));
}

test('the second half of a double click reaches only what the first one hit, and does no deed twice', async ({
  newProfile,
}) => {
  const page = await newProfile(unhurried());
  const arrived = await layCases(page);
  const seen: [string, string][] = [];
  for (const [place, [what, , change]] of CASES.entries()) {
    const hit = page.locator(`#case-${place}`);
    await clickTwice(hit, () => hit.evaluate(change));
    // Cuts off the first click, which gets through in full. Of 'pointerdown mousedown click
    // pointerdown mousedown' the last two words remain, and an empty text if the second click was
    // held back entirely.
    seen.push([what, (await arrived()).slice(ALL.length).trim()]);
  }
  expect(seen).toEqual(CASES.map(([what, , , through]) => [what, through]));
  // A press that is held back must not focus the text field that has come into its place either.
  expect(await page.evaluate(() => document.activeElement?.tagName)).not.toBe('TEXTAREA');
});

test('a finger that comes down a little beside its first tap still continues it', async ({ newProfile }) => {
  const page = await newProfile({ ...unhurried(), hasTouch: true });
  const arrived = await layCases(page);
  // The second tap is 12 pixels to the right and 10 down, still on case 0, which reaches from 0 to
  // 60. Its click is held back like that of a double click.
  for (const [x, y] of [
    [30, 30],
    [42, 40],
  ] as const)
    await page.touchscreen.tap(x, y);
  expect(await arrived()).toBe(`${ALL} ${PRESS}`);
});

test('a finger’s first tap on a button that can’t be seen does nothing, unlike one on a transparent input', async ({
  newProfile,
}) => {
  // Even the quickest second tap comes too late to continue the first.
  const page = await newProfile({ hasTouch: true, haste: 1000 });
  const arrived = await layCases(page);
  const tap = async (place: number) => {
    await page.locator(`#case-${place}`).evaluate((hit) => hit.style.setProperty('opacity', '0'));
    // Taps by coordinates, as the element is fully transparent by now.
    await page.touchscreen.tap(place * 80 + 30, 30);
    return arrived();
  };
  // The order matters. The first tap on the button gives no click and the second does; the tap on
  // the input comes in between, so the last one counts as a first tap again.
  expect([await tap(0), await tap(0), await tap(6), await tap(0)]).toEqual([PRESS, ALL, ALL, PRESS]);
});

test('a click elsewhere, a later one and the keyboard are never held back', async ({ newProfile }) => {
  const page = await newProfile(unhurried());
  const arrived = await layCases(page);
  const [one, other] = [page.locator('#case-0'), page.locator('#case-1')];
  await one.click();
  await other.click();
  expect(await arrived()).toBe(`${ALL} ${ALL}`);
  await page.keyboard.press('Enter');
  // Enter presses the button clicked last and causes a click without any pointer. It gets through
  // although it follows that click directly.
  expect(await arrived()).toBe('click');

  // Made without unhurried, so here the two clicks count as separate ones. With it, the same
  // button lets only the press of the second through.
  const later = await newProfile();
  const arrivedLater = await layCases(later);
  await clickTwice(later.locator('#case-0'));
  expect(await arrivedLater()).toBe(`${ALL} ${ALL}`);
});
