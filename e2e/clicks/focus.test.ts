/*
 * Checks where the keyboard's input goes after something other than the composer was clicked or
 * opened. The usual course is to fill a composer, do a deed, type with page.keyboard, which
 * reaches whatever has the focus, and compare the composer's text. The tables DEEDS, TURNS, COVERS
 * and ASIDES pair a label with a deed. A loop runs each table in order on one page, so a deed must
 * leave the page fit for the next one, and the label names the one that failed. Depending on the
 * deed, the words belong in the composer, in another field or nowhere.
 */
import type { Locator, Page } from 'playwright-core';
import { expect } from 'vitest';
import { openMenu } from '../base/steps';
import { drawer, setting, startInSettings } from '../channelSettings/steps';
import { field, log, message, open, row, start, writeToAnn } from '../chat/steps';
import { quoting, SHOWCASE, sayInShowcase } from '../conversation/viewSteps';
import { control, frameOf, openFile, openReference, postFile, preview } from '../preview/steps';
import { test } from '../support/journey';
import { button, press } from '../support/steps';
import { buttonIn, chat, composerIn, panel } from '../threads/steps';

const assistant = (page: Page) => page.locator('.vz-workbench textarea');
const summaries = (page: Page) => page.getByTestId('summary-chat-panel-header-btn');

/**
 * Doesn't wait for the focus to arrive anywhere, so it also serves where no composer is expected
 * to get it back.
 */
async function openAndCloseSearch(page: Page): Promise<void> {
  await press(page, 'Search');
  await page.getByRole('dialog', { name: 'Search' }).getByRole('searchbox').press('Escape');
}

/**
 * The combined locator matches only while the composer itself has the focus, and waitFor retries
 * until then. Typing right after this can't outrun the return of the focus.
 */
async function searchForNothing(page: Page): Promise<void> {
  await openAndCloseSearch(page);
  await field(page).and(page.locator(':focus')).waitFor();
}

/**
 * After each of these the composer must have the focus again, with the caret where it was. They
 * share the messages that the test below sends beforehand.
 */
const DEEDS: Record<string, (page: Page) => Promise<unknown>> = {
  'copies code': (page) => log(page).getByRole('button', { name: 'Copy' }).last().click(),
  'chooses no file': async (page) => {
    // Starts to wait before the press, since the event could otherwise fire unheard. It is awaited
    // only afterwards, as the press is what causes it.
    const chooser = page.waitForEvent('filechooser');
    await press(page, 'Attach files');
    await (await chooser).setFiles([]);
  },
  'looks at the emoji': async (page) => {
    await press(page, 'Emoji');
    await page.getByRole('dialog', { name: 'Emoji' }).press('Escape');
  },
  'looks at a profile': async (page) => {
    await log(page).getByRole('button', { name: 'Sam Rivers' }).last().click();
    await page.getByRole('dialog', { name: 'User profile' }).press('Escape');
  },
  'looks at pictures': async (page) => {
    for (const name of ['noon.png', 'dusk.png']) {
      await log(page).getByRole('button', { name }).click();
      await page.getByRole('dialog', { name: 'Image viewer' }).press('Escape');
    }
  },
  'follows an answer': (page) => log(page).getByText('Let it what?').click(),
  'reads files': async (page) => {
    // The second file is opened while the preview of the first has the focus, so the way back to
    // the composer has to outlast the change of files.
    for (const name of ['notes.txt', 'more.txt']) {
      await openFile(page, name);
      // Makes sure that the preview has really taken the focus. Without this the deed could pass
      // because the focus never left the composer.
      await preview(page).locator('.vz-source:focus').waitFor();
    }
    await control(page, 'Close').click();
  },
  'searches for nothing': searchForNothing,
  'asks the assistant nothing': async (page) => {
    // The same button opens and closes the panel. The focus is awaited after both presses, so that
    // neither overtakes the other.
    await summaries(page).click();
    await assistant(page).and(page.locator(':focus')).waitFor();
    await summaries(page).click();
    await field(page).and(page.locator(':focus')).waitFor();
  },
  'slips off a button': async (page) => {
    // Pressed on the button but let go over a text, so the button gets no click. Whatever brings
    // the focus back can't depend on one.
    await log(page).getByRole('button', { name: 'Copy' }).last().hover();
    await page.mouse.down();
    await log(page).getByText('let it = be;').last().hover();
    await page.mouse.up();
  },
};

test('whoever writes and clicks a button writes on', async ({ newProfile, service }) => {
  await service.call(await service.signIn('tess'), 'PUT', 'conversation/clearUnread', { ...SHOWCASE, unread: 0 });
  // Has to be sent first, because the quotation in the next message refers to what this call
  // returns. Its text is also where the mouse is let go in one of the deeds.
  const code = await sayInShowcase(service, 'sam', '```js\nlet it = be;\n```');
  await sayInShowcase(service, 'sam', 'Be', quoting(code, 'Let it what?'));
  for (const name of ['notes.txt', 'more.txt'])
    await service.file({ from: 'sam', ...SHOWCASE, name, base64: btoa('Notes') });
  // One picture is sent under two names, once as a message of its own and once within a list of
  // contents, so that the deed can tell the two buttons apart.
  const picture = { url: 'file/preview/chat/sample/noon.png', width: 48, height: 32 };
  await sayInShowcase(service, 'sam', '', { type: 2, name: 'noon.png', ...picture });
  await sayInShowcase(service, 'sam', '', { type: 14, content: [{ type: 'image', name: 'dusk.png', ...picture }] });
  // The permission is for the deed that copies code.
  const page = await start(await newProfile({ user: 'tess', permissions: ['clipboard-write'] }));
  await open(page, 'Showcase');
  for (const [deed, act] of Object.entries(DEEDS)) {
    await field(page).fill('one three');
    // One step for each of the five letters, from the end of the text to just before the last
    // word. Typing there gives 'one two three', while a caret that had jumped to the end would
    // give 'one threetwo '.
    for (const _ of 'three') await field(page).press('ArrowLeft');
    await act(page);
    await page.keyboard.type('two ');
    expect(await field(page).innerText(), deed).toBe('one two three');
  }
});

test('whoever goes on to another file by keyboard gets back to its card', async ({ newProfile, service }) => {
  for (const name of ['notes.txt', 'more.txt']) await postFile(service, name, 'Notes');
  const page = await openReference(await newProfile({ user: 'ann' }));
  await field(page).focus();
  await openFile(page, 'notes.txt');
  const card = log(page).getByRole('button', { name: 'more.txt', exact: true });
  // Pressing a key on a locator focuses it first, so from here on the card, and no longer the
  // composer, is the place to return to.
  await card.press('Enter');
  await preview(page).getByRole('heading', { name: 'more.txt' }).waitFor();
  await control(page, 'Close').press('Enter');
  await card.and(page.locator(':focus')).waitFor();
});

test('a busy page leaves the caret and a long text where they were', async ({ newProfile }) => {
  const page = await start(await newProfile({ user: 'tess' }));
  await open(page, 'Showcase');
  // Makes each focusing of the composer slow. The listener stays for the rest of the test and so
  // affects both halves.
  await field(page).evaluate((element) =>
    element.addEventListener('focus', () => {
      const end = performance.now() + 250;
      // Spins instead of using a timer, because a timer would let the page go on meanwhile. For
      // 250 milliseconds nothing else runs on its main thread.
      while (performance.now() < end);
    }),
  );
  await field(page).fill('one three');
  for (const _ of 'three') await field(page).press('ArrowLeft');
  await searchForNothing(page);
  await page.keyboard.type('two ');
  expect(await field(page).innerText()).toBe('one two three');

  // A long text stays where it was being read over.
  await field(page).fill('line\n'.repeat(40));
  // Forty lines give the field something to scroll. Bringing the caret into view when the focus
  // returns would move it away from 200, so the exact value is compared below.
  await field(page).evaluate((element) => element.scrollTo(0, 200));
  await searchForNothing(page);
  expect(await field(page).evaluate((element) => element.scrollTop)).toBe(200);
});

/** Whoever writes in a group does this, and goes on in the field that it answers. */
const TURNS: Record<string, (page: Page) => Promise<Locator>> = {
  'asks for a summary': async (page) => {
    // The composer isn't the place to go back to here: the panel that opens has a field of its
    // own, and the deed returns it as the one to wait for.
    await summaries(page).click();
    return assistant(page);
  },
  'asks for another one': async (page) => {
    // Relies on the panel that the deed before has left open.
    await press(page, 'New session');
    return assistant(page);
  },
  'reads a file for it': async (page) => {
    // The click moves the focus to the assistant before the file is opened. On closing, the focus
    // is expected on the group in the log that names the file, and not in the composer.
    await assistant(page).click();
    await openFile(page, 'notes.txt');
    await control(page, 'Close').click();
    return log(page).getByRole('group').filter({ hasText: 'notes.txt' });
  },
  'looks for files': async (page) => {
    await press(page, 'Search chat history');
    // Goes back to the composer first, so that it is the tab alone that has to move the focus to
    // the search field.
    await field(page).click();
    await page.getByRole('tab', { name: 'Files' }).click();
    return page.getByRole('searchbox', { name: 'Search keywords' });
  },
  'mentions somebody in a thread': async (page) => {
    await press(page, 'Threads');
    await panel(page).getByRole('listitem').getByRole('button').first().click();
    await composerIn(panel(page)).waitFor();
    // With a thread open there are two composers, and the first belongs to the group. The focus is
    // put there so that the thread's button has to draw it over to its own composer.
    await field(page).first().click();
    await buttonIn(panel(page), 'Mention someone').click();
    return composerIn(panel(page));
  },
};

test('what is meant for something else never gets into a message', async ({ newProfile, service }) => {
  await service.file({ from: 'sam', ...SHOWCASE, name: 'notes.txt', base64: btoa('Notes') });
  const page = await start(await newProfile({ user: 'tess' }));
  await open(page, 'Showcase');
  for (const [deed, act] of Object.entries(TURNS)) {
    // Takes the first composer throughout, since the last deed adds a second one to the page.
    await field(page).first().fill('half');
    const meant = await act(page);
    // Without this wait the words might be typed before the focus has moved, and would then land
    // in the message.
    await meant.and(page.locator(':focus')).waitFor();
    await page.keyboard.type('words');
    expect(await field(page).first().innerText(), deed).toBe('half');
  }
});

/** Each lies over the page, so that a click beside it only closes it. */
const COVERS: Record<string, (page: Page) => Promise<unknown>> = {
  'the menu of a message': (page) => openMenu(page, 'Hello'),
  'the menu of a chat': (page) => row(page, 'Design').click({ button: 'right' }),
  'the emoji': (page) => press(page, 'Emoji'),
  'a profile': (page) => log(page).getByRole('button', { name: 'Bo Berg' }).last().click(),
  'the search': (page) => press(page, 'Search'),
  'the settings': (page) => press(page, 'Settings'),
};
/**
 * These are pressed to open or change something, after which the click goes to the composer
 * itself. The words must then arrive.
 */
const BUTTONS = ['Chat info', 'New', 'Notifications on'];

test('words that follow a click beside something open never reach anybody else', async ({ newProfile, service }) => {
  // Gives the chat a message with a known text, on which the menu can be opened.
  await writeToAnn(service, 'bo', 'Hello');
  const page = await start(await newProfile({ user: 'ann', viewport: { width: 1800, height: 800 } }));
  await open(page, 'Bo Berg');
  const chen = row(page, '陈晨');
  const title = page.getByRole('heading', { name: 'Bo Berg' });

  // Fills the composer, opens something with show, clicks the middle of target through whatever
  // lies above it, and types. It returns the composer's text: 'half' if the words were dropped,
  // 'half words' if they arrived.
  async function type(show: () => Promise<unknown>, target: Locator): Promise<string> {
    await field(page).fill('half');
    // Measured before anything is opened, while the target is still in plain view. A target 200
    // wide at x 100 is clicked at x 200.
    const { x = 0, y = 0, width = 0, height = 0 } = (await target.boundingBox()) ?? {};
    await show();
    // Clicks by coordinates, because a locator's own click would wait until nothing covers the
    // target, and here the cover is what should be hit.
    await page.mouse.click(x + width / 2, y + height / 2);
    // Typing has to wait until the cover is closed, or the words could go into the dialog itself.
    await expect.poll(() => page.getByRole('dialog').or(page.getByRole('menu')).count()).toBe(0);
    // Begins with a blank, which would press a button that had kept the focus.
    await page.keyboard.type(' words');
    return field(page).innerText();
  }

  for (const [cover, show] of Object.entries(COVERS)) {
    // Whoever clicks another chat's row may mean to write there, so the words are dropped. A click
    // on the title of the open chat leaves no such doubt, and they go on into its composer.
    expect(await type(() => show(page), chen), cover).toBe('half');
    expect(await type(() => show(page), title), cover).toBe('half words');
  }
  // The row of the chat that is already open, a button of its composer and a tab of the list don't
  // point to another recipient either.
  expect(await type(() => press(page, 'Emoji'), row(page, 'Bo Berg'))).toBe('half words');
  expect(await type(() => press(page, 'Emoji'), button(page, 'Attach files'))).toBe('half words');
  expect(await type(() => press(page, 'Emoji'), page.getByRole('tab', { name: /^Following/ }))).toBe('half words');
  // One that leads to a field of its own.
  await press(page, 'Search chat history');
  // The tab stands for a search with its own field, so the words may be meant for that and stay
  // out of the message.
  expect(await type(() => press(page, 'Emoji'), page.getByRole('tab', { name: 'Files' }))).toBe('half');
  // A look at that chat's menu doesn't open it by the next blank.
  expect(await type(() => press(page, 'Emoji'), chen)).toBe('half');
  // Closed by the keyboard this time. The blank that follows must not act on the row.
  await chen.click({ button: 'right' });
  await page.keyboard.press('Escape');
  await page.keyboard.type(' words');
  expect(await field(page).innerText()).toBe('half');
  // One at the message's own chat leads back to it.
  await openMenu(page, 'Hello');
  await page.keyboard.press('Escape');
  await page.keyboard.type(' words');
  expect(await field(page).innerText()).toBe('half words');
  for (const name of BUTTONS) expect(await type(() => press(page, name), field(page)), name).toBe('half words');
});

const reaction = (group: Locator) => group.getByRole('button', { name: /^👍 Sam/ });
const toLatest = (group: Locator) => buttonIn(group, 'Go to the latest message');
/**
 * Away from the end of the log, so that the button leading to the latest message is offered.
 */
const scrollUp = (group: Locator) => group.getByRole('log').evaluate((list) => list.scrollTo(0, 0));

/** Beside a thread that is half written, somebody does this in its group. */
const ASIDES: Record<string, (group: Locator) => Promise<unknown>> = {
  // The button can take a second press, so a blank that reached it would undo the reaction. The
  // check after the loop looks for that.
  reacts: (group) => reaction(group).click(),
  'looks at pictures and a history': async (group) => {
    for (const name of ['noon.png', 'dusk.png', 'Chat history']) {
      // The last match is taken, as earlier messages may hold a button of the same name.
      await group.getByRole('button', { name }).last().click();
      await group.page().getByRole('dialog').press('Escape');
    }
  },
  'reads two files': async (group) => {
    for (const name of ['notes.txt', 'plan.txt']) await openFile(group.page(), name);
    await control(group.page(), 'Close').click();
  },
  'unfolds an answer': (group) => group.getByRole('button', { name: 'Expand 2 discussions' }).click(),
  'goes to the latest message and searches for nothing': async (group) => {
    await scrollUp(group);
    await toLatest(group).click();
    // The button that was clicked vanishes here, and only then is the search opened, so the focus
    // can't simply go back to it.
    await toLatest(group).waitFor({ state: 'hidden' });
    await openAndCloseSearch(group.page());
  },
};

test('words that may be meant for a thread or its group get into neither, and their blanks press nothing', async ({
  newProfile,
  service,
}) => {
  const picture = { type: 'image', url: 'file/preview/chat/sample/noon.png', width: 48, height: 32 };
  const content = ['noon.png', 'dusk.png'].map((name) => ({ ...picture, name }));
  for (const said of ['Let me look', 'Found it']) await sayInShowcase(service, 'helper', said);
  await sayInShowcase(service, 'sam', '', { type: 14, content });
  await sayInShowcase(service, 'sam', '', { type: 11, msgs: [] });
  for (const name of ['notes.txt', 'plan.txt'])
    await service.file({ from: 'sam', ...SHOWCASE, name, base64: btoa('Notes') });
  await service.call(await service.signIn('tess'), 'PUT', 'conversation/clearUnread', { ...SHOWCASE, unread: 0 });
  const page = await start(await newProfile({ user: 'tess', viewport: { width: 1800, height: 800 } }));
  await open(page, 'Showcase');
  await press(page, 'Threads');
  await panel(page).getByRole('listitem').getByRole('button').first().click();
  // The wide window leaves room for the group and the thread side by side, and so for two
  // composers.
  const [group, thread] = [chat(page, 'Showcase'), composerIn(panel(page))];
  for (const [deed, act] of Object.entries(ASIDES)) {
    await thread.fill('half');
    await act(group);
    await page.keyboard.type(' words');
    // The first text is the group's and the second the thread's. Neither may have taken the words,
    // as it is unclear which was meant.
    expect(await field(page).allTextContents(), deed).toEqual(['', 'half']);
    // A blank that pressed the button used last would have opened its dialog or file again.
    expect(await page.getByRole('dialog').or(preview(page)).count(), deed).toBe(0);
  }
  // Both this and the unfolded answer below would have been reversed by a second press.
  expect(await reaction(group).getAttribute('aria-pressed')).toBe('true');
  await group.getByRole('button', { name: 'Collapse 2 discussions' }).waitFor();

  // A click on the other messages that only closes something.
  await thread.fill('half');
  await buttonIn(panel(page), 'Emoji').click();
  // Forced, because the open emoji dialog may cover the log and the click would otherwise wait for
  // a clear view. The point near the corner keeps off the messages' own buttons.
  await group.getByRole('log').click({ position: { x: 9, y: 9 }, force: true });
  await page.keyboard.type(' words');
  // Unlike the deeds above, this click did nothing but close something that the thread had opened,
  // so the words go on in the thread.
  expect(await field(page).allTextContents()).toEqual(['', 'half words']);

  // The keyboard goes on from the button that it has pressed.
  await scrollUp(group);
  await toLatest(group).press('Enter');
  // Enter was pressed on a button of the group, so its own composer gets the focus, although the
  // thread was written in last.
  await composerIn(group).and(page.locator(':focus')).waitFor();
});

test('one undo too many takes nothing out of a message', async ({ newProfile }) => {
  const page = await start(await newProfile({ user: 'tess' }));
  await open(page, 'Showcase');
  await press(page, 'Search chat history');
  await field(page).fill('half');
  // Nothing has been typed into this field, so there is nothing of its own to undo. The keystroke
  // must not reach back to the text in the composer.
  await page.getByRole('searchbox', { name: 'Search keywords' }).press('Control+z');
  expect(await field(page).innerText()).toBe('half');

  await press(page, 'New');
  await page.getByRole('menuitem', { name: 'Start group chat' }).click();
  const dialog = page.getByRole('dialog');
  // Leaves out the checkboxes, so that the two places below are text fields.
  const fields = dialog.locator('input:not([type=checkbox])');
  // Typed key by key, so that each field has an input of its own to undo.
  for (const place of [0, 1]) await fields.nth(place).pressSequentially('a');
  // A form is undone as a whole.
  for (const _ of 'aa') await page.keyboard.press('Control+z');
  expect(await fields.evaluateAll((all) => all.map((input) => (input as HTMLInputElement).value))).toEqual(['', '']);
  // The one too many: the form is empty by now, and the composer behind it must keep its text.
  await dialog.press('Control+z');
  expect(await page.locator('.ProseMirror').innerText()).toBe('half');
});

test('a file that takes the focus while it loads gives it back, and is shown', async ({ newProfile, service }) => {
  // An unfinished call, which the page below completes three times with delays of 0, 100 and 200
  // milliseconds. The field thus reaches for the focus repeatedly, and not just at the start.
  const grab = 'setTimeout(() => document.querySelector("input").focus(), ';
  await postFile(
    service,
    'form.html',
    `Sign up <input><script>${grab}0); ${grab}100); ${grab}200, window.done = 1)</script>`,
  );
  const page = await openReference(await newProfile({ user: 'ann' }));
  await field(page).fill('half');
  await openFile(page, 'form.html');
  await expect
    .poll(() =>
      frameOf(page)
        .locator('input')
        .evaluate(() => 'done' in window),
    )
    .toBe(true);
  await field(page).and(page.locator(':focus')).waitFor();
  // Giving the focus back must not cost the file its preview.
  await frameOf(page).getByText('Sign up').waitFor();
});

test('whoever ticks one of those found goes on to the next name', async ({ newProfile }) => {
  const page = await start(await newProfile({ user: 'ann' }));
  await press(page, 'New');
  await page.getByRole('menuitem', { name: 'Start group chat' }).click();
  const box = page.getByRole('dialog').locator('.vz-search-box');
  const search = box.getByRole('searchbox');
  const bo = page.getByRole('checkbox', { name: 'Bo Berg' });
  // The magnifier belongs to the field.
  await box.click({ position: { x: 16, y: 16 } });
  // Arrives in the search only if the click beside the text has focused it.
  await page.keyboard.type('bo');
  await bo.click();
  await page.keyboard.type('Ann Lee');
  // The value is exactly the new name and not 'boAnn Lee', so the old search doesn't have to be
  // deleted by hand.
  expect(await search.inputValue()).toBe('Ann Lee');
  await page.getByText('1 selected').waitFor();

  // The keyboard goes through the list.
  await search.fill('bo');
  // A key on the checkbox, unlike a click, leaves the focus there. Otherwise nobody could go
  // through the list by keyboard.
  await bo.press(' ');
  await bo.and(page.locator(':focus')).waitFor();
});

test('whoever writes can select text from a name on', async ({ newProfile, service }) => {
  await service.call(await service.signIn('tess'), 'PUT', 'conversation/clearUnread', { ...SHOWCASE, unread: 0 });
  await sayInShowcase(service, 'sam', 'first words');
  const page = await start(await newProfile({ user: 'tess' }));
  await open(page, 'Showcase');
  await field(page).focus();
  await message(page, 'first words')
    .getByText('Sam Rivers')
    .first()
    .hover({ position: { x: 1, y: 8 } });
  // Pressed on the very edge of the name and dragged into the text. If the press were cancelled to
  // keep the focus in the composer, the browser would start no selection.
  await page.mouse.down();
  await log(page).getByText('first words').hover();
  await page.mouse.up();
  expect(await page.evaluate(() => String(getSelection()))).toContain('Sam Rivers');
});

test('a finger that presses a button brings up no keyboard on the screen', async ({ newProfile, service }) => {
  await sayInShowcase(service, 'sam', '```js\nlet it = be;\n```');
  const page = await start(await newProfile({ user: 'tess', hasTouch: true, permissions: ['clipboard-write'] }));
  await open(page, 'Showcase');
  await field(page).focus();
  const copy = log(page).getByRole('button', { name: 'Copy' }).last();
  await copy.tap();
  // With a finger the button keeps the focus. Handing it to the composer, as happens after a click
  // with the mouse, would call up the keyboard on the screen.
  await copy.and(page.locator(':focus')).waitFor();
});

test('keys scroll what was pressed last, which shows no ring', async ({ newProfile }) => {
  const page = await startInSettings(await newProfile({ user: 'mia', viewport: { width: 960, height: 600 } }));
  const row = setting(page, 'Group chat name');
  // The row's distance from the top serves as a measure of scrolling: it shrinks as the content
  // moves up.
  const top = async () => (await row.boundingBox())?.y ?? 0;
  const before = await top();
  await drawer(page).click({ position: { x: 5, y: 200 } });
  await page.keyboard.press('End');
  // Polled, since scrolling may take a while. A row that started at 300 has to get above 200.
  await expect.poll(top).toBeLessThan(before - 100);
  expect(await page.locator(':focus').evaluate((area) => getComputedStyle(area).outlineStyle)).toBe('none');
});
