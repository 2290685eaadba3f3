/*
 * Three journeys through the contacts page: browsing, filtering and searching the list, switching
 * spaces while answers are late or fail, and working in a person's profile. Each opens a profile
 * of its own and compares the drawn rows as plain lines of text. Requests are held or failed
 * either in the browser, by a route, or in the service, by a fault, and this has to be in place
 * before the step that sends them.
 */
import { SAMPLE_SPACES } from '@service/sample/sampleIds';
import { expect } from 'vitest';
import { holdRequests } from '../chat/steps';
import { contacts } from '../mainWindow/steps';
import { test } from '../support/journey';
import { button, chooseInSwitcher, press, shows } from '../support/steps';
import { bodiesOf, entry, openContacts, openProfile, profile, rowsIn } from './directorySteps';

test('the directory lists a space by letter, keeps each filter’s place and finds by pinyin', async ({
  newProfile,
  service,
}) => {
  await service.presence({ uid: 'scout', online: true });
  const page = await openContacts(await newProfile({ user: 'mia' }));
  const rows = () => rowsIn(contacts(page));
  for (const name of ['Group chats (1)', 'Added AI (1)', 'All contacts (125)', 'People 122']) {
    await button(page, name).waitFor();
  }
  expect((await rows()).slice(0, 4)).toEqual(['G Gate AI', 'L Ledger AI', 'M Member 001', 'Member 002']);
  // The list counts 125 contacts but draws fewer than 60 rows at a time, so a row near the end
  // exists only after scrolling there.
  expect((await rows()).length).toBeLessThan(60);

  await entry(page, 'Gate').press('ArrowDown');
  await expect.poll(() => page.locator(':focus').innerText()).toMatch(/^Ledger/);
  await entry(page, 'Ledger').blur();
  await page.mouse.move(300, 500);
  await page.mouse.wheel(0, 10_000);
  await expect
    .poll(async () => (await rows()).slice(-4))
    .toEqual(['Member 120', 'O Omar Reed', 'S Scout AI', 'Z 张三 Admin']);
  await entry(page, 'Scout').getByRole('img', { name: 'Online', exact: true }).waitFor();
  // The position on screen stands for the scroll offset. Going to the three AI rows and back must
  // put the row at the very same place, which a list that starts again from the top would not.
  const place = await entry(page, '张三').boundingBox();
  await press(page, 'AI 3');
  await expect.poll(rows).toEqual(['G Gate AI', 'L Ledger AI', 'S Scout AI']);
  await press(page, 'All 125');
  await expect.poll(() => entry(page, '张三').boundingBox()).toEqual(place);

  const search = contacts(page).getByRole('searchbox');
  await search.focus();
  const inputMethod = await page.context().newCDPSession(page);
  // An open composition, with the caret behind its nine characters. The text is already in the
  // input but must not be searched for yet, so the empty result may not show until insertText
  // commits the name.
  await inputMethod.send('Input.imeSetComposition', { text: "zhang'san", selectionStart: 9, selectionEnd: 9 });
  await expect.poll(() => search.inputValue()).toBe("zhang'san");
  expect(await page.getByText('No related contacts found').count()).toBe(0);
  await inputMethod.send('Input.insertText', { text: '张三' });
  await expect.poll(rows).toEqual(['Contacts 张三']);
  await search.fill('zhangsan');
  await expect.poll(rows).toEqual(['Contacts 张三']);
  // The full pinyin finds the name, its initials alone do not.
  await search.fill('zs');
  await shows(page, 'No related contacts found');
  await search.fill('CREW');
  await entry(page, 'Crew').click();
  await shows(page, '126 members');
  await press(page, 'Open group chat');
  await page.getByRole('main').getByRole('heading', { name: 'Crew' }).waitFor();
});

test('a late answer shows nothing under another space, and a failed list costs no other', async ({
  newProfile,
  service,
}) => {
  const page = await newProfile({ user: 'ann' });
  const members = `**/space/${SAMPLE_SPACES.acme}/members*`;
  // Acme's members are held back before the page loads, and the wait for the bots request makes
  // sure that loading has begun when the space is switched.
  const release = await holdRequests(page, members);
  await Promise.all([page.waitForRequest('**/robot/space_bots*'), page.goto('/contacts')]);
  await chooseInSwitcher(page, 'Blue Lab');
  await entry(page, '陈晨').waitFor();
  // The wait for the response has to start before the release, or the answer could pass unnoticed.
  // Once it has arrived, the rows must still be those of Blue Lab.
  await Promise.all([page.waitForResponse(members), release()]);
  await press(page, 'People 1');
  expect(await rowsIn(contacts(page))).toEqual(['C 陈晨 Owner']);

  await service.fault({ method: 'GET', path: 'robot/my_bots', status: 500, times: 1 });
  await chooseInSwitcher(page, 'Acme');
  await entry(page, 'Bo Berg').waitFor();
  // The failure of one list raises no alert among all contacts; it shows, with its Retry, under
  // Added AI.
  expect(await page.getByRole('alert').count()).toBe(0);
  await press(page, 'Added AI');
  await press(page, 'Retry');
  await button(page, 'Added AI (1)').waitFor();
});

test('a profile recovers from a failed load, saves a remark, hides the phone and leads to the chat', async ({
  newProfile,
  service,
}) => {
  const page = await newProfile({ user: 'mia', permissions: ['clipboard-read', 'clipboard-write'] });
  await openContacts(page);
  await page.route('**/users/zhang?*', (route) => route.fulfill({ status: 500 }), { times: 1 });
  await openProfile(page, '张三');
  await press(page, 'Retry');

  await press(page, 'Edit remark');
  await page.keyboard.press('Escape');
  await press(page, 'Edit remark');
  // Typed without a click, so Edit remark itself has to focus the field. The blanks around the
  // name are cut before sending: "  Boss " is saved as "Boss".
  await page.keyboard.type('  Boss ');
  await service.fault({ method: 'PUT', path: 'friend/remark', status: 400, body: { msg: 'Not now' }, times: 1 });
  await page.keyboard.press('Enter');
  await shows(page, 'Not now');
  // Nothing is typed again after the refusal, so the field must have kept the remark.
  await press(page, 'Save');
  await shows(page, 'Remark updated');
  expect((await bodiesOf(service, 'PUT', 'friend/remark')).at(-1)).toEqual({ uid: 'zhang', remark: 'Boss' });
  await profile(page).getByRole('heading', { name: 'Boss' }).waitFor();
  expect(await profile(page).innerText()).toMatch(/Nickname: 张三/);
  expect(await profile(page).getByText('Set remark').count()).toBe(0);

  // This looks at the whole markup, so hiding the number by style alone would fail.
  expect(await page.content()).not.toContain('13800000000');
  await press(page, 'Click to view');
  await press(page, '13800000000');
  await shows(page, 'Copied');
  // The button shows the bare number, but the copy carries the +86 prefix.
  expect(await page.evaluate(() => navigator.clipboard.readText())).toBe('+86 13800000000');

  await press(page, 'Send message');
  await page.getByRole('main').getByRole('heading', { name: 'Boss' }).waitFor();
  expect(await profile(page).count()).toBe(0);
});
