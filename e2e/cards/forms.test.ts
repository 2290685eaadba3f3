/*
 * Drives forms inside cards in a browser page and checks both what the reader sees and what
 * reaches the service. Each test opens the Pilot chat as ivy, lets the pilot write a card, works
 * it through locators, and then reads the recorded bodies with submissions. Where unsent input
 * matters, isLostWithPage is the probe: it is true while something typed would be lost, and false
 * once the form is empty or sent. Faults and a silent bot are set on the service before the click
 * that has to meet them.
 */
import { accessCard, cardPayload, formCard, inKilnLook } from '@service/bots/pilotCards';
import { expect } from 'vitest';
import { log, open } from '../chat/steps';
import { scrollBackTo } from '../messages/showcaseSteps';
import { test } from '../support/journey';
import { isLostWithPage, press, shows } from '../support/steps';
import { askPilot, buttonIn, cardWith, IVY, openChat, pilotWrites, submissions } from './steps';

test('a form keeps what was typed through all that happens around it, and is sent once', async ({
  newProfile,
  service,
}) => {
  const page = await openChat(await newProfile({ user: 'ivy' }), 'Pilot');
  const form = await askPilot(page, '/form');
  const title = form.getByRole('textbox', { name: 'Title' });
  // Sending with an empty title has to stop in the form. The single submission expected at the end
  // proves that this click sent nothing.
  await buttonIn(form, 'Send').click();
  await form.getByText('A task needs a title.').waitFor();
  expect(await isLostWithPage(page)).toBe(false);
  await title.fill('Hello');
  // The answer follows the content and not the fact that the field was touched: true with "Hello",
  // false again after clear.
  expect(await isLostWithPage(page)).toBe(true);
  await title.clear();
  expect(await isLostWithPage(page)).toBe(false);
  await title.fill('Hello');
  // The browser's own menu, which pastes, is not prevented.
  const rightClick = (input: Element) =>
    input.dispatchEvent(new MouseEvent('contextmenu', { bubbles: true, cancelable: true }));
  // dispatchEvent returns false if a listener called preventDefault on a cancelable event, so true
  // means that nobody did.
  expect(await title.evaluate(rightClick)).toBe(true);
  await form.getByRole('radio', { name: 'Urgent' }).check();

  // A twin with the same ids, whose choice is its own. A change of chat takes the row out of the document.
  const { message_seq } = await pilotWrites(service, inKilnLook(formCard()));
  // Both cards have the same labels, so the twin can only be told apart by the number of its
  // message.
  const urgent = log(page).locator(`[data-message-seq="${message_seq}"]`).getByRole('radio', { name: 'Urgent' });
  // The click lands 5 pixels inside the radio's parent and not on the radio. A lookup by id would
  // find the first form, so a checked radio here shows that the click stayed within its own card.
  await urgent.locator('..').click({ position: { x: 5, y: 5 } });
  expect(await urgent.isChecked()).toBe(true);
  await service.messages({ from: 'pilot', ...IVY, count: 3, text: 'More {n}' });
  await log(page).getByText('More 3').waitFor();
  expect(await title.inputValue()).toBe('Hello');
  await open(page, 'Ops');
  await open(page, 'Pilot');
  await scrollBackTo(page, title);
  expect(await title.inputValue()).toBe('Hello');

  // The second click of the pair must not send again. toMatchObject also compares the length of an
  // array, so two submissions would fail below.
  await buttonIn(form, 'Send').dblclick();
  await form.getByText('Received').waitFor();
  await form.getByText('Hello').waitFor();
  expect(await submissions(service)).toMatchObject([
    { channel_id: 'pilot', channel_type: 1, action_id: 'send', inputs: { title: 'Hello', priority: 'urgent' } },
  ]);
});

test('a form whose card is edited goes on where its user was, but not once it was sent', async ({
  newProfile,
  service,
}) => {
  const page = await openChat(await newProfile({ user: 'ivy' }), 'Pilot');
  // Builds the same card with the same ids for each count, so an edit changes only the first text.
  // The rules start hidden in each of them.
  const standup = (count: number) => {
    const body = [
      { type: 'TextBlock', text: `${count} answered` },
      { type: 'Input.Text', id: 'done', label: 'Done' },
      { type: 'Input.ChoiceSet', id: 'mood', style: 'expanded', choices: [{ title: 'Good', value: 'good' }] },
      { type: 'TextBlock', id: 'rules', text: 'Be brief', isVisible: false },
    ];
    const actions = [
      { type: 'Action.ToggleVisibility', title: 'Rules', targetElements: ['rules'] },
      { type: 'Action.Submit', id: 'send', title: 'Send' },
    ];
    return cardPayload('Standup', { body, actions }, 'zuno/v2');
  };
  const { message_id } = await pilotWrites(service, standup(0));
  // The word "answered" is in the card at each count, so this locator still finds it after an
  // edit.
  const form = cardWith(page, 'answered');
  const done = form.getByRole('textbox', { name: 'Done' });
  // Waits until the new count is drawn, so that the keys pressed next meet the edited card and not
  // the old one.
  const answered = async (count: number) => {
    await service.edit(message_id, standup(count));
    await form.getByText(`${count} answered`).waitFor();
  };

  // Only puts the focus into the field. The keyboard then types into whatever has the focus, so
  // "Reved" arrives only if the focus outlives the edit.
  await done.click();
  await answered(1);
  await page.keyboard.type('Reved');
  await form.getByRole('radio', { name: 'Good' }).check();
  await buttonIn(form, 'Rules').click();
  // Puts the caret behind "Rev": the end of "Reved" is 5, and two steps left make 3. Typing "iew"
  // after the edit then gives "Reviewed", while a caret that had jumped to the end would give
  // "Revediew".
  for (const key of ['End', 'ArrowLeft', 'ArrowLeft']) await done.press(key);
  await answered(2);
  await page.keyboard.type('iew');
  // The user had opened the rules before the edit. They stay open, although the edited card again
  // says that they are hidden.
  await form.getByText('Be brief').waitFor();
  expect(await isLostWithPage(page)).toBe(true);

  // The submission is recorded but the bot answers nothing, so the edit to 3 is the next thing
  // that happens to the card.
  await service.bot('pilot', { answers: false });
  await buttonIn(form, 'Send').click();
  await expect.poll(() => submissions(service)).toMatchObject([{ inputs: { done: 'Reviewed', mood: 'good' } }]);
  await answered(3);
  // Once sent, the input belongs to the service, so the edited card starts with an empty form and
  // nothing is left to lose.
  expect([await done.inputValue(), await isLostWithPage(page)]).toEqual(['', false]);
});

test('a form that fails says why and can be sent again, also after a silence', async ({ newProfile, service }) => {
  const page = await newProfile({ user: 'ivy' });
  // Has to come before the chat is opened, so that the page sets its timers on this clock. runFor
  // can then pass ten seconds without waiting for them.
  await page.clock.install();
  const form = await askPilot(await openChat(page, 'Pilot'), '/form');
  const title = form.getByRole('textbox', { name: 'Title' });
  // By the keyboard, since quick clicks would pass for double clicks.
  const sendAndSee = async (complaint: string) => {
    await buttonIn(form, 'Send').press('Enter');
    await form.getByRole('alert').getByText(complaint).waitFor();
    // A refusal is no sending, so the input still counts as unsent after each complaint.
    expect(await isLostWithPage(page)).toBe(true);
  };
  // Each fault is used up by one request, in this order: the first try with "Hello" meets 503 and
  // the second meets 400.
  for (const status of [503, 400]) await service.fault({ path: 'message/card/action', status, times: 1 });

  // This text is turned down before any request is made, so both faults are still there for the
  // next two tries.
  await title.fill('x'.repeat(4097));
  await sendAndSee('Input is too long');
  await title.fill('Hello');
  await sendAndSee('Action is busy, please retry');
  await sendAndSee('Action failed, please try again later');

  await service.bot('pilot', { answers: false });
  await buttonIn(form, 'Send').press('Enter');
  await form.locator('[aria-busy=true]').waitFor();
  // The three are the 503, the 400 and the one that gets no answer. The text that was too long is
  // not among them.
  await expect.poll(() => submissions(service)).toHaveLength(3);
  await page.clock.runFor(10_000);
  await form.locator('[aria-busy=true]').waitFor({ state: 'detached' });
  // Silence is not shown as an error. The text stays in the field but no longer counts as lost,
  // since the service has it.
  expect(await form.getByRole('alert').count()).toBe(0);
  expect([await title.inputValue(), await isLostWithPage(page)]).toEqual(['Hello', false]);
  // Each try carries a token of its own, even when the input is the same as before.
  expect(new Set((await submissions(service)).map((body) => body.client_token)).size).toBe(3);
});

test('a form is sent whatever its data and patterns are, and disabled words lead nowhere', async ({
  newProfile,
  service,
}) => {
  const page = await openChat(await newProfile({ user: 'ivy' }), 'Pilot');
  const skip = { type: 'TextRun', text: 'Skip', selectAction: { type: 'Action.Submit', id: 'skip', isEnabled: false } };
  // "(" is no valid regular expression, so building one from it throws, and the field has to be
  // sent all the same. The "a" in the code field does not match its pattern, and the required
  // choice has no message of its own.
  const body = [
    { type: 'RichTextBlock', inlines: [skip] },
    { type: 'Input.Text', id: 'broken', value: 'a', regex: '(' },
    { type: 'Input.Text', id: 'code', label: 'Code', value: 'a', regex: '^\\d+$', errorMessage: 'Digits only' },
    { type: 'Input.ChoiceSet', id: 'door', style: 'expanded', isRequired: true, choices: [{ title: 'A', value: 'a' }] },
  ];
  // The data is a plain string, not an object into which the inputs could be merged. They have to
  // arrive nevertheless.
  const actions = [{ type: 'Action.Submit', id: 'go', title: 'Go', data: 'approve' }];
  await pilotWrites(service, cardPayload('Odd', { body, actions }, 'zuno/v2'));

  const form = cardWith(page, 'Skip');
  // Playwright would wait for a disabled target to become enabled. With force it clicks at once,
  // and the single submission at the end shows that nothing came of it.
  await form.getByText('Skip').click({ force: true });
  await buttonIn(form, 'Go').click();
  // It has no words for what is wrong.
  const choice = form.locator('.ac-input-validation-failed', { has: page.getByRole('radio') });
  expect(await choice.evaluate((element) => getComputedStyle(element).outlineStyle)).toBe('solid');
  await form.getByRole('radio', { name: 'A' }).check();
  // The choice is now valid but the code is still "a", so this click also ends in a complaint.
  // Only the one after "7" sends.
  await buttonIn(form, 'Go').click();
  await form.getByText('Digits only').waitFor();
  await form.getByRole('textbox', { name: 'Code' }).fill('7');
  await buttonIn(form, 'Go').click();
  await expect.poll(() => submissions(service)).toMatchObject([{ inputs: { broken: 'a', code: '7', door: 'a' } }]);
  // No click has opened another page.
  expect(page.context().pages()).toHaveLength(1);
});

test('a hidden field is no password field, into which the browser would put the login', async ({
  newProfile,
  service,
}) => {
  const page = await newProfile({ user: 'ivy' });
  // It would also fill one that was a password field only for a moment.
  await page.addInitScript(() => {
    // The browser's own accessor is kept, because the new setter must still pass the value on for
    // the field to work.
    const type = Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'type');
    const set = function (this: HTMLInputElement, value: string) {
      // The mark stays on the root element even if the type is changed back at once. The dataset
      // name becomes the attribute data-had-password-field, which is looked for below.
      if (value === 'password') document.documentElement.dataset.hadPasswordField = '';
      type?.set?.call(this, value);
    };
    // Spreading the old descriptor keeps its getter. The script is added before the chat opens, so
    // it runs ahead of the page's own scripts.
    Object.defineProperty(HTMLInputElement.prototype, 'type', { ...type, set });
  });
  await openChat(page, 'Pilot');
  const body = [{ type: 'Input.Text', id: 'pin', label: 'PIN', style: 'Password', isMultiline: true }];
  const actions = [{ type: 'Action.Submit', id: 'go', title: 'Go' }];
  await pilotWrites(service, cardPayload('Door', { body, actions }, 'zuno/v2'));

  const form = cardWith(page, 'PIN');
  // A password field has no textbox role, so this locator would not even find one.
  const pin = form.getByRole('textbox', { name: 'PIN' });
  await pin.fill('2580');
  // It has one line, even if the card asks for more.
  await pin.press('Enter');
  // The characters are hidden by style instead of by the type of the field.
  expect(await pin.evaluate((input) => getComputedStyle(input).getPropertyValue('-webkit-text-security'))).toBe('disc');
  expect(await page.locator('html[data-had-password-field]').count()).toBe(0);
  await buttonIn(form, 'Go').click();
  await expect.poll(() => submissions(service)).toMatchObject([{ inputs: { pin: '2580' } }]);
});

test('denying a request asks for the reason, once more if its card has changed meanwhile', async ({
  newProfile,
  service,
}) => {
  const page = await openChat(await newProfile({ user: 'ivy' }), 'Pilot');
  const { message_id, message_seq } = await pilotWrites(service, accessCard());
  // Goes by the message number, so it finds the button again in the card that replaces this one.
  const deny = buttonIn(log(page).locator(`[data-message-seq="${message_seq}"]`), 'Deny');
  await deny.press('Enter');
  const dialog = page.getByRole('dialog', { name: 'Deny document access request' });
  await dialog.getByText('Once denied, Tom Hale will not get view access to "Deploy runbook".').waitFor();

  // Typed without a click, so the dialog must have put the focus into its text field. Two spaces
  // are no reason, and confirming them brings the complaint.
  await page.keyboard.type('  ');
  expect(await dialog.getByRole('textbox', { name: 'Reason for denial' }).inputValue()).toBe('  ');
  await press(page, 'Confirm denial');
  await shows(page, 'Please enter a reason for denial');
  await dialog.getByRole('textbox').fill(' too broad ');
  await service.edit(message_id, inKilnLook(accessCard()));
  // Confirming before the new look is drawn could still meet the old card, and the refusal would
  // not come.
  await page.locator(`[data-message-seq="${message_seq}"] .vz-interactive-card-kiln`).waitFor();
  await press(page, 'Confirm denial');
  await shows(page, 'Your denial was not sent, because the card has changed meanwhile. Please look at it again.');
  await deny.press('Enter');
  // The reason outlives the refusal, without the spaces around it, so it need not be typed again.
  expect(await dialog.getByRole('textbox').inputValue()).toBe('too broad');
  await press(page, 'Confirm denial');

  // The card that held the focus is gone, and its message has it.
  await log(page).locator(':focus', { hasText: 'Decision: deny' }).getByText('too broad').waitFor();
  // One entry, though the denial was confirmed three times: neither the blank reason nor the one
  // for the changed card was sent.
  expect(await submissions(service)).toMatchObject([{ action_id: 'deny', inputs: { deny_reason: 'too broad' } }]);
});
