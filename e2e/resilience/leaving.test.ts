import type { Locator, Page } from 'playwright-core';
import { expect } from 'vitest';
import { setting } from '../channelSettings/steps';
import { conversations, holdRequests, log, open, row, start, writeToAnn } from '../chat/steps';
import { attach, PDF } from '../composer/steps';
import { openProfile, profile } from '../contacts/directorySteps';
import { write, writing } from '../mail/composeSteps';
import { openMail } from '../mail/mailSteps';
import { marketEntry, marketPage, openMarkets } from '../market/steps';
import { railAvatar } from '../me/steps';
import { test } from '../support/journey';
import { button, field, loginForm, logOut, menu, press, shows } from '../support/steps';

async function stay(page: Page): Promise<void> {
  const question = page.getByRole('dialog', { name: 'Leave unfinished work?' });
  await question.waitFor();
  await press(page, 'Stay');
  await question.waitFor({ state: 'detached' });
}

/** From now on, a click on the newest notification is `clickNotification`. */
async function recordNotifications(page: Page): Promise<void> {
  await page.addInitScript(() => {
    class Recorded {
      static permission = 'granted';
      constructor() {
        Object.assign(window, { lastNotification: this });
      }
      close() {}
    }
    Object.assign(window, { Notification: Recorded });
  });
}

async function clickNotification(page: Page): Promise<void> {
  await expect.poll(() => page.evaluate(() => 'lastNotification' in window)).toBe(true);
  await page.evaluate(() => Reflect.get(window, 'lastNotification').onclick());
}

test('neither Back nor a notification drops a filled form, and each way to close it asks the same', async ({
  newProfile,
  service,
}) => {
  const ann = await newProfile({ user: 'ann' });
  await recordNotifications(ann);
  await openMarkets(ann);
  await marketEntry(ann, 'My publications').click();
  await marketPage(ann, 'My publications').getByRole('tab', { name: 'Expert', exact: true }).click();
  await press(ann, 'Publish a new version of Gear Advisor');
  const changelog = field(ann, 'Changelog');
  await changelog.fill('Lighter');

  await ann.evaluate(() => history.back());
  await stay(ann);
  await ann.keyboard.press('Escape');
  await stay(ann);
  await ann.mouse.click(5, 5);
  await stay(ann);
  await press(ann, 'Cancel');
  await stay(ann);
  await ann.keyboard.type('!');
  expect(await changelog.inputValue()).toBe('Lighter!');

  await writeToAnn(service, 'bo', 'Have a look');
  await clickNotification(ann);
  await press(ann, 'Leave anyway');
  await log(ann).getByText('Have a look', { exact: true }).waitFor();
  expect(await changelog.count()).toBe(0);
});

test('Back takes a profile along with the page that it was opened from', async ({ newProfile }) => {
  const ann = await start(await newProfile({ user: 'ann' }));
  await menu(ann, 'Contacts').click();
  await openProfile(ann, 'Bo Berg');
  await press(ann, 'Edit remark');
  await field(ann, 'Remark').fill('Bobby');
  await ann.evaluate(() => history.back());
  await stay(ann);
  await ann.evaluate(() => history.back());
  await press(ann, 'Leave anyway');
  await profile(ann).waitFor({ state: 'detached' });
  await conversations(ann).waitFor();
});

test('a mail comes back with the mailbox that the service has taken away', async ({ newProfile, service }) => {
  const ann = await openMail(await newProfile({ user: 'ann' }));
  await write(ann, { To: 'pat@example.test', Message: 'Half a thought' });
  const switchMail = async (mail_on: 0 | 1, seconds: number) => {
    await service.appconfig({ mail_on });
    // The page asks again when it gets the focus, but only once in five seconds.
    await ann.clock.setSystemTime(Date.now() + seconds * 1000);
    await ann.evaluate(() => window.dispatchEvent(new Event('focus')));
    await menu(ann, 'Mail').waitFor({ state: mail_on ? 'visible' : 'detached' });
  };
  await switchMail(0, 60);
  await switchMail(1, 120);
  await menu(ann, 'Mail').click();
  await press(ann, 'Compose');
  expect(await writing(ann, 'Message').inputValue()).toBe('Half a thought');
});

test('signing out asks before it takes an attached file along', async ({ newProfile }) => {
  const ann = await start(await newProfile({ user: 'ann' }));
  await open(ann, 'Launch');
  await attach(ann, PDF);
  await logOut(ann);
  await shows(ann, 'Files attached to a message');
  await stay(ann);
  await ann.keyboard.press('Escape');
  await button(ann, 'Settings').waitFor();
  await ann.getByRole('list', { name: 'Attachments' }).getByText(PDF.name).waitFor();
  await logOut(ann);
  await press(ann, 'Log out anyway');
  await loginForm(ann).waitFor();
});

test('a file can be dropped on the open chat, but not beside it', async ({ newProfile }) => {
  const ann = await start(await newProfile({ user: 'ann' }));
  await open(ann, 'Launch');
  await ann.evaluate(() => {
    const note = ({ type, defaultPrevented, dataTransfer }: DragEvent) =>
      Object.assign(window, { [type]: defaultPrevented && dataTransfer?.dropEffect });
    for (const type of ['dragenter', 'dragover'] as const) window.addEventListener(type, note);
  });
  const devtools = await ann.context().newCDPSession(ann);
  async function drag(target: Locator): Promise<unknown> {
    const { x = 0, y = 0 } = (await target.boundingBox()) ?? {};
    const data = { items: [], files: ['/plan.pdf'], dragOperationsMask: 1 };
    for (const type of ['dragEnter', 'dragOver'] as const)
      await devtools.send('Input.dispatchDragEvent', { type, x: x + 20, y: y + 20, data });
    return ann.evaluate(() => ['dragenter', 'dragover'].map((type) => Reflect.get(window, type)).join());
  }
  expect([await drag(log(ann)), await drag(row(ann, 'Bo Berg'))]).toEqual(['copy,copy', 'none,none']);
});

interface Form {
  open(page: Page): Promise<void>;
  name: string;
  /** Of the request that saves it. */
  request: { method: string; path: string };
  leave(page: Page): Promise<unknown>;
}

const inChatInfo = (name: string) => async (page: Page) => {
  await open(page, 'Launch');
  await press(page, 'Chat info');
  await setting(page, name).click();
};

const FORMS: Record<string, Form> = {
  'a remark, closed with Escape': {
    open: inChatInfo('Remark'),
    name: 'Remark',
    request: { method: 'PUT', path: 'groups/launch/setting' },
    leave: (page) => page.keyboard.press('Escape'),
  },
  'a group’s name, left for another chat': {
    open: inChatInfo('Group chat name'),
    name: 'Group chat name',
    request: { method: 'PUT', path: 'groups/launch' },
    leave: (page) => row(page, 'Bo Berg').click(),
  },
  'the user’s own name, with a click beside the panel': {
    async open(page) {
      await railAvatar(page).click();
      await press(page, 'Edit name');
    },
    name: 'Name',
    request: { method: 'PUT', path: 'user/current' },
    leave: (page) => page.mouse.click(5, 5),
  },
  'a new thread, closed with Escape': {
    async open(page) {
      await open(page, 'Launch');
      if (!(await button(page, 'New thread').isVisible())) await press(page, 'Threads');
      await press(page, 'New thread');
    },
    name: 'Topic name',
    request: { method: 'POST', path: 'groups/launch/threads' },
    leave: (page) => page.keyboard.press('Escape'),
  },
};

test.for(Object.entries(FORMS))(
  'what the service refuses after its form was closed is there again: %s',
  async ([, form], { newProfile, service }) => {
    const ann = await start(await newProfile({ user: 'ann' }));
    await service.fault({ ...form.request, status: 400, times: 1 });
    await form.open(ann);
    await field(ann, form.name).fill('Half a thought');
    const answer = await holdRequests(ann, `**/${form.request.path}`);
    await ann.getByRole('button', { name: /^(Save|Create)$/ }).click();
    await form.leave(ann);
    answer();
    await field(ann, form.name).waitFor({ state: 'detached' });
    await ann.getByRole('alert').waitFor();

    await form.open(ann);
    expect(await field(ann, form.name).inputValue()).toBe('Half a thought');
    await ann.getByRole('button', { name: /^(Save|Create)$/ }).click();
    await field(ann, form.name).waitFor({ state: 'detached' });
  },
);

test('a form that opens while its text is being saved can be saved again, and closes', async ({ newProfile }) => {
  const ann = await start(await newProfile({ user: 'ann' }));
  const openRemark = inChatInfo('Remark');
  await openRemark(ann);
  await field(ann, 'Remark').fill('Half a thought');
  const answer = await holdRequests(ann, '**/groups/launch/setting');
  await press(ann, 'Save');
  await ann.keyboard.press('Escape');
  await openRemark(ann);
  await press(ann, 'Save');
  answer();
  await field(ann, 'Remark').waitFor({ state: 'detached' });
  await setting(ann, 'Remark').getByText('Half a thought').waitFor();
});
