/*
 * Drives the mail page as the user ann and checks both ends of each step: what the list, the
 * reader and the sidebar show, and which requests reached the test service. Mails and faults are
 * planted through `service`, and the page is then used through the step helpers. Where requests
 * are counted, the number is taken before the action, so that earlier ones do not blur the result.
 * Figures such as 65 messages and 5 unread come from the sample data, and later counts in a test
 * build on the steps before them.
 */
import { setTimeout } from 'node:timers/promises';
import { SAMPLE_SPACES } from '@service/sample/sampleIds';
import { expect } from 'vitest';
import { test } from '../support/journey';
import { chooseInSwitcher, field, mainWindow, menu, press, shows, typeAtOnce } from '../support/steps';
import { composer, write } from './composeSteps';
import {
  askedLists,
  folder,
  GATEWAY,
  list,
  mail,
  mails,
  markedFolder,
  openMail,
  reader,
  readerBody,
  SUPPORT,
  seen,
  sidebar,
} from './mailSteps';

test('the inbox opens by itself, and reading, searching and turning pages ask for no more than they need', async ({
  newProfile,
  service,
}) => {
  const ann = await openMail(await newProfile({ user: 'ann' }));
  await list(ann, 'Inbox').getByText('65 messages').waitFor();
  // A page holds 30 mails, so 65 make three: 30, 30 and 5.
  await list(ann, 'Inbox').getByText('1 / 3').waitFor();
  // The sidebar entry reads as the folder's name followed by its unread count, which each mail
  // opened below lowers by one.
  expect(await markedFolder(ann)).toMatch(/^Inbox\s*5$/);
  expect(await folder(ann, 'Archive').count()).toBe(0);
  const [first] = await askedLists(service);
  expect(first?.query).toEqual({ mailbox: 'Inbox', limit: '30', offset: '0' });
  expect(first?.headers['x-zuno-mailbox-id']).toBeTruthy();

  // The mail that is selected by itself stays unread until it is answered.
  await reader(ann, 'Map tiles stay grey in the valley').waitFor();
  // The reader is already showing the mail here, so an empty list proves that showing it alone
  // sends no change.
  expect(await seen(service, 'PATCH', 'messages/')).toEqual([]);
  await press(ann, 'Reply');
  await expect.poll(() => markedFolder(ann)).toMatch(/^Inbox\s*4$/);
  await ann.getByRole('button', { name: 'Cancel' }).last().click();
  await mail(ann, 'Group ticket: names of the travellers').click();
  await expect.poll(() => markedFolder(ann)).toMatch(/^Inbox\s*3$/);
  const markedRead = { addKeywords: ['\\Seen'], removeKeywords: [] };
  // Exactly two changes are allowed, one for the mail replied to and one for the mail clicked.
  // Marking either of them twice would fail here.
  expect((await seen(service, 'PATCH', 'messages/')).map(({ body }) => body)).toEqual([markedRead, markedRead]);

  await list(ann, 'Inbox').getByRole('button', { name: 'Next' }).click();
  await list(ann, 'Inbox').getByText('2 / 3').waitFor();
  // Taken while page 2 is open, so that the slice below holds just the requests that came after
  // it.
  const asked = (await askedLists(service)).length;
  await typeAtOnce(ann.getByRole('searchbox', { name: 'Search mail' }), 'ridge');
  await list(ann, 'Inbox').getByText('1 / 1').waitFor();
  const queries = (await askedLists(service)).slice(asked).map(({ query }) => query);
  // Typing the word may cost one search request and no more. Its offset is 0 although page 2 was
  // open, so a search starts at the first page again. Requests without a search are left out,
  // because the list also asks again by itself.
  expect(queries.filter(({ search }) => search)).toEqual([
    { mailbox: 'Inbox', search: 'ridge', limit: '30', offset: '0' },
  ]);
});

test('new mail appears without a spinner, and a star is the same in the list and in the reader', async ({
  newProfile,
  service,
}) => {
  const page = await newProfile({ user: 'ann' });
  // The fake clock has to be in place before the mail page loads. Otherwise its timers would be
  // real ones, which `runFor` cannot fire.
  await page.clock.install();
  const ann = await openMail(page);
  await mail(ann, 'Is there a dark theme?').click();
  await expect.poll(() => readerBody(ann).innerText()).toContain('late in the evening');
  // Ten seconds of page time must bring at least one more list request although nobody touches the
  // page. The mail planted below relies on this to appear.
  const { length } = await askedLists(service);
  await ann.clock.runFor(10_000);
  await expect.poll(async () => (await askedLists(service)).length).toBeGreaterThan(length);

  await service.mail({ to: SUPPORT, from: 'ida@example.test', subject: 'Just in', text: 'Hello' });
  // A spinner could come and go between two looks from the test. The observer runs inside the page
  // and leaves its mark in the title, which stays until it is read below.
  await ann.evaluate(() => {
    const watch = new MutationObserver(() => {
      if (document.querySelector('.vz-mail-reloading__rows')) document.title = 'spinner';
    });
    watch.observe(document.body, { childList: true, subtree: true });
  });
  await ann.clock.runFor(10_000);
  await mail(ann, 'Just in').waitFor();
  // Five unread and the new one make six. Opening the mail about the theme took nothing off, as it
  // was read before: the changes listed below hold no `\\Seen`.
  await expect.poll(() => markedFolder(ann)).toMatch(/^Inbox\s*6$/);
  expect(await ann.title()).not.toBe('spinner');
  // The new mail joins the list without pushing the opened one out of the reader.
  await reader(ann, 'Is there a dark theme?').waitFor();

  const row = ann.getByRole('listitem').filter({ hasText: 'Is there a dark theme?' });
  const pane = reader(ann, 'Is there a dark theme?');
  // The star is set in the list and taken away in the reader, then looked up in the list again, so
  // each side has to follow the other.
  await row.getByRole('button', { name: 'Star', exact: true }).click();
  await pane.getByRole('button', { name: 'Unstar' }).click();
  await row.getByRole('button', { name: 'Star', exact: true, pressed: false }).waitFor();
  expect((await seen(service, 'PATCH', 'messages/')).map(({ body }) => body)).toEqual([
    { addKeywords: ['\\Flagged'], removeKeywords: [] },
    { addKeywords: [], removeKeywords: ['\\Flagged'] },
  ]);

  // Just the next change fails. The star must then go back to not pressed, and the alert must
  // stand in the list without replacing its 30 rows.
  await service.fault({ method: 'PATCH', path: `${GATEWAY}messages/`, status: 500, times: 1 });
  await row.getByRole('button', { name: 'Star', exact: true }).click();
  await list(ann, 'Inbox').getByRole('alert').waitFor();
  await row.getByRole('button', { name: 'Star', exact: true, pressed: false }).waitFor();
  expect(await mails(ann).count()).toBe(30);
});

test('a thread shows twenty mails, and a hostile HTML mail is just text', async ({ newProfile, service }) => {
  // Each part would leave its own trace if it took effect: the image a request for `tracker` at
  // the service, the error handler and the script a new title. The style, the hidden block and the
  // form must add nothing to the text.
  const html = `<style>p{color:red}</style><p>Dear customer</p><img src="${service.origin}/tracker.gif">
    <img src=x onerror="document.title='hacked'"><script>document.title='hacked'</script>
    <div style="display:none">hidden</div><form action="/"><input name="password"></form>
    <pre>total    12\n  tax     2</pre><a href="javascript:alert(1)">Pay now</a>`;
  // Nothing is clicked before the reader is examined, so this mail has to be there before the page
  // opens, to be the one selected by itself.
  await service.mail({ to: SUPPORT, from: 'evil@example.test', subject: 'Your bill', html });
  // Without these the browser would not let the page read back what was copied.
  const permissions = ['clipboard-read', 'clipboard-write'];
  const ann = await openMail(await newProfile({ user: 'ann', permissions }));
  // The paragraph, the preformatted block and the link each start a line. The block keeps its own
  // line break and its runs of spaces, and of the link just the label remains.
  const text = 'Dear customer\ntotal    12\n  tax     2\nPay now';
  // `textContent` also returns text that a style hides, so a block that was merely made invisible
  // would be noticed.
  await expect.poll(() => readerBody(ann).textContent()).toBe(text);
  await readerBody(ann).selectText();
  await ann.keyboard.press('ControlOrMeta+C');
  await expect.poll(() => ann.evaluate(() => navigator.clipboard.readText())).toBe(text);
  // An office program would join the lines of an HTML that leaves them to a style sheet.
  expect(await ann.evaluate(async () => (await navigator.clipboard.read())[0]?.types)).toEqual(['text/plain']);
  expect(await ann.title()).not.toContain('hacked');
  // The image's address points at the service itself, so an empty list shows that it was not
  // fetched.
  expect(await service.requests('tracker')).toEqual([]);

  await ann.getByRole('searchbox', { name: 'Search mail' }).fill('hut weekend');
  await mail(ann, 'Re: Hut weekend in October').first().click();
  const thread = ann.getByRole('button', { name: 'Mail thread · 20 messages' });
  await thread.click();
  expect(await ann.locator('.vz-mail-thread__entry').count()).toBe(20);
  await ann.locator('.vz-mail-thread__entry').filter({ hasText: 'Bot' }).first().waitFor();
});

test('a mail leaves the junk or the mailbox only when that succeeds, and the next one takes its place', async ({
  newProfile,
  service,
}) => {
  // 31 mails are one more than a page holds, which leaves a single mail on page 2 for the end of
  // this test. `{n}` becomes the running number, from Mail 1 to Mail 31.
  await service.mail({
    to: 'alerts@agents.acme.test',
    from: 'ida@example.test',
    subject: 'Mail {n}',
    text: 'x',
    count: 31,
  });
  const ann = await openMail(await newProfile({ user: 'ann' }));
  await folder(ann, 'Junk').click();
  // Where the list has no room beside the mail, a way leads back to it although none is left.
  const size = ann.viewportSize();
  await ann.setViewportSize({ width: 480, height: 700 });
  await mail(ann, 'You have won a mountain').click();
  await reader(ann, 'You have won a mountain').getByRole('button', { name: 'Not junk' }).click();
  await shows(ann, 'This message will return to Inbox and prizes@luckypeak.test will be trusted for this mailbox.');
  // The button in the reader only asks. The one in the dialog has the same name and does the move,
  // hence the narrower search.
  await ann.getByRole('dialog').getByRole('button', { name: 'Not junk' }).click();
  await press(ann, 'Back to messages');
  await list(ann, 'Junk').getByText('No messages here').waitFor();
  if (size) await ann.setViewportSize(size);
  await folder(ann, 'Inbox').click();
  await mail(ann, 'You have won a mountain').click();

  await ann.getByRole('button', { name: 'Delete' }).click();
  const question = ann.getByRole('dialog', { name: 'Delete this message?' });
  // The first attempt fails, so the question must stay open with an alert and can be answered
  // again. The second attempt goes through, and the reader moves on to the next mail.
  await service.fault({ method: 'DELETE', path: `${GATEWAY}messages/`, status: 503, times: 1 });
  await question.getByRole('button', { name: 'Delete' }).click();
  await question.getByRole('alert').waitFor();
  await question.getByRole('button', { name: 'Delete' }).click();
  await reader(ann, 'Is there a dark theme?').waitFor();
  expect(await mail(ann, 'You have won a mountain').count()).toBe(0);

  const chooser = ann.getByRole('button', { name: 'Switch active mailbox' });
  // Its own button only closes the list. A mail beside it opens, too.
  for (const pressed of [chooser, mail(ann, 'Map tiles stay grey in the valley')]) {
    await chooser.click();
    await pressed.click();
    expect(await chooser.getAttribute('aria-expanded')).toBe('false');
  }
  await reader(ann, 'Map tiles stay grey in the valley').waitFor();
  await chooser.click();
  await ann.getByRole('option', { name: /alerts@/ }).click();
  await list(ann, 'Inbox').getByText('31 messages').waitFor();
  // Page 2 holds just Mail 1, the oldest. Once it is deleted that page no longer exists, so the
  // list has to step back to page 1 with its 30 mails and select the newest, Mail 31.
  await ann.getByRole('button', { name: 'Next' }).click();
  await reader(ann, 'Mail 1').getByRole('button', { name: 'Delete' }).click();
  await question.getByRole('button', { name: 'Delete' }).click();
  await list(ann, 'Inbox').getByText('1 / 1').waitFor();
  await expect.poll(() => mails(ann).count()).toBe(30);
  await reader(ann, 'Mail 31').waitFor();
});

test('a space without mailboxes shows placeholders, and never a mail of the space before', async ({
  newProfile,
  service,
}) => {
  const ann = await openMail(await newProfile({ user: 'ann' }));
  // The refresh is asked in the old space and answered 1.5 seconds later, when the page has long
  // moved on to Blue Lab.
  await service.fault({ path: `${GATEWAY}messages`, delayMs: 1500 });
  await list(ann, 'Inbox').getByRole('button', { name: 'Refresh' }).click();
  await chooseInSwitcher(ann, 'Blue Lab');
  await shows(ann, 'Mailbox address unavailable');
  expect(await sidebar(ann).locator('nav button:disabled').allInnerTexts()).toEqual([
    ...['Inbox', 'Starred', 'Drafts', 'Sent', 'Trash', 'Junk'],
  ]);
  expect(await sidebar(ann).getByRole('button', { name: 'Compose' }).isDisabled()).toBe(true);
  await expect.poll(() => ann.getByText('No messages here').count()).toBe(1);
  // A wait in real time, longer than the 1500 ms delay: a late answer that is rightly dropped
  // leaves nothing on the page to wait for.
  await setTimeout(1600);
  expect(await mails(ann).count()).toBe(0);
  await press(ann, 'Create Agent mailbox');
  await field(ann, 'Mailbox name').waitFor();

  // In a narrow window the page covers the sidebar.
  await ann.setViewportSize({ width: 600, height: 600 });
  await press(ann, 'Back');
  await sidebar(ann).getByRole('button', { name: 'Manage Agent mailboxes' }).click();
  await field(ann, 'Mailbox name').waitFor();
});

test('a sent mail is followed until it has arrived, and each recipient tells how it went', async ({
  newProfile,
  service,
}) => {
  const ann = await openMail(await newProfile({ user: 'ann' }));
  const session = { ...(await service.signIn('ann')), spaceId: SAMPLE_SPACES.acme };
  const [request] = await askedLists(service);
  // The id is read from the page's own first list request, so the mail below leaves from the very
  // mailbox that is on display.
  const mailbox = request?.headers['x-zuno-mailbox-id'] ?? '';
  // Sent past the page, straight to the service, so the page learns of this mail from what it
  // loads itself.
  await fetch(`${service.apiUrl}${GATEWAY}messages`, {
    method: 'POST',
    headers: {
      'content-type': 'application/json',
      token: session.token,
      'x-space-id': session.spaceId,
      'x-zuno-mailbox-id': mailbox,
    },
    body: JSON.stringify({
      to: ['pat@example.test', 'reject@example.test'],
      cc: [],
      bcc: [],
      subject: 'Both of you',
      text: 'Hi',
      html: '',
      attachments: [],
    }),
  });
  await folder(ann, 'Sent').click();
  const panel = reader(ann, 'Both of you').getByRole('region', { name: 'Delivery' });
  // Of the two recipients `pat` gets the mail and `reject` is refused, which makes 1 of 2. No
  // refresh is pressed: the panel has to reach this state by itself.
  await panel.getByText('Delivered to 1 of 2 recipients').waitFor();
  await panel.getByText('Not delivered · The recipient mail server rejected the message').waitFor();
  await mail(ann, 'Both of you').getByText('Partially delivered').waitFor();
});

test('the back and forward buttons bring the mail and take it away, whichever menu lies beside it', async ({
  newProfile,
}) => {
  const ann = await openMail(await newProfile({ user: 'ann' }));
  await folder(ann, 'Sent').click();
  await list(ann, 'Sent').waitFor();
  // One step back leaves the mail page altogether, so changing from Inbox to Sent added no step of
  // its own. Going forward again opens the Inbox, not Sent.
  await ann.goBack();
  await mainWindow(ann).waitFor();
  await expect.poll(() => mails(ann).count()).toBe(0);
  await ann.goForward();
  await list(ann, 'Inbox').waitFor();
  await expect.poll(() => markedFolder(ann)).toMatch(/^Inbox/);

  await menu(ann, 'Markets').click();
  const skills = ann.getByRole('region', { name: 'Skills', exact: true });
  await skills.waitFor();
  await ann.goBack();
  await list(ann, 'Inbox').waitFor();
  await ann.goForward();
  await skills.waitFor();
  expect(await mails(ann).count()).toBe(0);
});

test('whatever is sent, the sidebar marks the folder where it can be seen', async ({ newProfile }) => {
  // The smallest window with the wide navigation: the buttons of a draft have to fit.
  const smallest = { viewport: { width: 960, height: 600 }, storage: { 'vz-layout-navrail-width': '180' } };
  const ann = await openMail(await newProfile({ user: 'ann', ...smallest }));
  await menu(ann, 'Mail').click();
  await write(ann, { To: 'pat@example.test', Subject: 'Hello', Message: 'Hello' });
  await press(ann, 'Send');
  await mail(ann, 'Hello').waitFor();
  expect(await markedFolder(ann)).toBe('Sent');

  // Until it closes, nothing takes the place of the mail that was sent.
  await composer(ann).waitFor({ state: 'detached' });
  await folder(ann, 'Drafts').click();
  const draft = reader(ann, 'Trail 2.0: what is new');
  // Without a visible button there is no box, `x` is undefined, and the comparison fails instead
  // of passing by accident. The button has to start left of 960 - 32 = 928.
  const { x } = (await draft.getByRole('button', { name: 'Delete' }).boundingBox()) ?? {};
  expect(x).toBeLessThan(smallest.viewport.width - 32);
  await draft.getByRole('button', { name: 'Send draft' }).click();
  // Sending takes the list from Drafts to Sent, while the reader keeps the same mail and shows its
  // delivery.
  await list(ann, 'Sent').waitFor();
  await draft.getByText('Delivered', { exact: true }).waitFor();
  expect(await markedFolder(ann)).toBe('Sent');
});
