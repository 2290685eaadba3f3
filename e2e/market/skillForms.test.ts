/*
 * Takes skills through their forms: upload, draft, review, a further version, an edit, and forms
 * that are left halfway. The helpers open a form, put a package built in memory into it and press
 * its buttons, while further profiles play the reviewer or the visitor of the market. What the
 * page can't show, such as whether a second attempt reuses the draft, is read from the request
 * bodies that the service kept. Many steps wait for a text first because parsing and saving go on
 * in the background.
 */
import { encodePng } from '@service/sample/png';
import type { Locator, Page } from 'playwright-core';
import { expect } from 'vitest';
import { holdRequests } from '../chat/steps';
import { test } from '../support/journey';
import type { Service } from '../support/profile';
import { press, shows } from '../support/steps';
import {
  actionsOf,
  askedFor,
  card,
  MARKET,
  marketEntry,
  openMarkets,
  openMine,
  openReviews,
  row,
  skillPackage,
} from './steps';

/**
 * Made in memory, so the file chooser gets bytes and no file on disk is needed.
 */
const picture = { name: 'icon.png', mimeType: 'image/png', buffer: encodePng(300, 200, () => 0x34c759) };

/**
 * The label differs between the form for a first upload and the one for a later version; the
 * pattern leaves its middle open to fit both. Setting files again replaces the earlier choice.
 */
const choose = (dialog: Locator, file: ReturnType<typeof skillPackage>) =>
  dialog.getByLabel(/^Select .*Skill package file$/).setInputFiles(file);

/**
 * Finds any button of the dialog, not just those that save. The exact name matters: by default a
 * part is enough, and "Save" would also fit "Save draft".
 */
const save = (dialog: Locator, name: string) => dialog.getByRole('button', { name, exact: true });

/**
 * The cast checks nothing, so the fields stay unknown and are only compared.
 */
const bodies = async (service: Service, path: string) =>
  (await service.requests(MARKET + path)).map(({ body }) => body as Record<string, unknown>);

/**
 * The locator is looked up anew at each use. A test can therefore close the dialog, open it again
 * and go on with the locator it already has.
 */
async function openForm(page: Page): Promise<Locator> {
  await press(page, 'Publish Skill');
  await page.getByRole('menuitem', { name: /^Manual Upload/ }).click();
  return page.getByRole('dialog', { name: 'Publish Skill' });
}

/** Uploads a package and says what it is. */
async function fill(form: Locator, file = skillPackage('demo-skill')): Promise<void> {
  // Nothing here waits for the parsing. A caller that depends on its result has to wait for it, by
  // the text it shows or by a button that becomes enabled.
  await choose(form, file);
  await form.getByRole('textbox', { name: 'Display Name' }).fill('Demo');
  await form.getByRole('combobox', { name: 'Category' }).selectOption({ label: 'Writing' });
}

test('a skill is uploaded, turned down with a reason, and listed in the end', async ({ newProfile }) => {
  const chen = await openMine(await newProfile({ user: 'chen' }), 'skills');
  const uploads: Record<string, string>[] = [];
  // Has to listen before the form is used, as the files go out while it is being filled in.
  chen.on('request', (request) => request.method() === 'PUT' && uploads.push(request.headers()));
  const form = await openForm(chen);
  await fill(form);
  await form.getByText('SKILL.md parsed · English name demo-skill').waitFor();
  // Not awaited yet: the chooser opens only through the click on the next line, so waiting here
  // would never end.
  const chooser = chen.waitForEvent('filechooser');
  await save(form, 'Upload Icon').click();
  await (await chooser).setFiles(picture);
  await chen.getByRole('dialog', { name: 'Crop Icon' }).getByRole('button', { name: 'OK' }).click();
  await form.getByRole('radio', { name: 'My organization' }).check();
  await save(form, 'Publish').click();
  await shows(chen, 'Submitted, waiting for an org admin to review');
  // First the package, then the cropped icon, and neither upload carries a token header.
  expect(uploads.map((headers) => [headers['content-type'], headers.token])).toEqual([
    ['application/zip', undefined],
    ['image/png', undefined],
  ]);
  await row(chen, 'demo-skill').getByText('In review').waitFor();
  // While a request is in review, the owner can take it back or delete the skill, but neither edit
  // it nor publish it again.
  expect(await actionsOf(chen, 'demo-skill')).toEqual([
    'Cancel the review request for demo-skill',
    'Delete demo-skill',
  ]);

  const bo = await openReviews(await newProfile({ user: 'bo' }));
  // Reviewers see the display name, Demo, whereas the owner's list goes by the name in SKILL.md,
  // demo-skill.
  await press(bo, 'Reject Demo');
  const question = bo.getByRole('dialog', { name: 'Reject request' });
  // A reason of blanks counts as none, so the question stays open and asks for one.
  await question.getByRole('textbox', { name: 'Reject reason' }).fill('  ');
  await save(question, 'Confirm reject').click();
  await question.getByText('Please enter a reject reason').waitFor();
  await question.getByRole('textbox', { name: 'Reject reason' }).fill('Too vague');
  await save(question, 'Confirm reject').click();
  await row(bo, 'Demo').waitFor({ state: 'detached' });

  // The rejection happened in bo's browser. Leaving the tab and coming back brings chen's list up
  // to date; bo does the same with two menu entries further down.
  for (const name of ['Connector', 'Skill']) await chen.getByRole('tab', { name }).click();
  await row(chen, 'demo-skill').getByText('Reject reason: Too vague').waitFor();
  await press(chen, 'Publish demo-skill');
  await row(chen, 'demo-skill').getByText('In review').waitFor();
  await marketEntry(bo, 'Skills').click();
  await marketEntry(bo, 'Publication management').click();
  await press(bo, 'Approve Demo');
  await row(bo, 'Demo').waitFor({ state: 'detached' });
  await marketEntry(bo, 'Skills').click();
  // Sorted by date, the skill just approved stands on the first page and needs no scrolling.
  await press(bo, 'Latest');
  await card(bo, 'Demo').locator('img').waitFor();
});

test('a publication that fails leaves a draft, which the next attempt takes', async ({ newProfile, service }) => {
  const chen = await openMine(await newProfile({ user: 'chen' }), 'skills');
  const form = await openForm(chen);
  await fill(form);
  // With times at 1 the first attempt fails and the second gets through.
  const failure = { status: 500, body: { error: { message: 'Not now.' } }, times: 1 };
  await service.fault({ path: `${MARKET}plugins/publish`, ...failure });
  await save(form, 'Publish').click();
  await form.getByText('Not now. Draft saved — retrying will not create a duplicate plugin.').waitFor();
  // The draft is already in the list behind the form, which is still open for the next attempt.
  await chen.getByTitle('Demo', { exact: true }).waitFor();
  await save(form, 'Publish').click();
  await row(chen, 'demo-skill').getByText('Published').waitFor();
  expect(await row(chen, 'demo-skill').count()).toBe(1);
  // Both attempts import. The first has no plugin_id, as nothing exists yet; the second names the
  // draft and the same parse task, so the package needn't be uploaded again and the list keeps one
  // row.
  const [first, second] = await bodies(service, 'plugins/import');
  expect([first?.plugin_id, second?.parse_task_id]).toEqual([undefined, first?.parse_task_id]);
  expect(second?.plugin_id).toEqual(expect.any(String));
});

test('a package that can’t be used says why, and takes the one before it along', async ({ newProfile, service }) => {
  const ann = await openMine(await newProfile({ user: 'ann' }), 'skills');
  const form = await openForm(ann);
  // The content is a proper zip and only the name is wrong. The refusal comes before anything is
  // sent, as the empty list of uploads shows.
  await choose(form, { ...skillPackage('a'), name: 'a.tar.gz' });
  await form.getByText('Invalid file format').waitFor();
  expect(await service.requests(`${MARKET}skill_uploads`)).toEqual([]);

  await fill(form);
  // Waits until the good package counts. Otherwise the disabled buttons below could simply mean
  // that it was still being parsed.
  await expect.poll(() => save(form, 'Save draft').isEnabled()).toBe(true);
  await choose(form, skillPackage(undefined));
  await form.getByText('The package holds no SKILL.md.').waitFor();
  expect([await save(form, 'Save draft').isEnabled(), await save(form, 'Publish').isEnabled()]).toEqual([false, false]);
  // The path leads out of the folder that the package would be unpacked into.
  await choose(form, skillPackage('b', { files: { '../x': 'out' } }));
  await form.getByText('The package holds an unsafe path.').waitFor();

  // What was typed is still there, and the next good package is saved.
  await choose(form, skillPackage('good'));
  await expect.poll(() => form.getByRole('textbox', { name: 'Display Name' }).inputValue()).toBe('Demo');
  expect(await form.getByRole('alert').count()).toBe(0);
});

test('a new version takes the place of the listed one only when it is approved', async ({ newProfile, service }) => {
  const ann = await openMine(await newProfile({ user: 'ann' }), 'skills');
  await press(ann, 'Publish a new version of release-notes');
  const form = ann.getByRole('dialog', { name: 'New version' });
  const version = form.getByRole('textbox', { name: 'Version' });
  // The form proposes the next version after 1.2.9. The last part is raised as a number, 9 to 10,
  // and doesn't carry over into 1.3.0.
  expect(await version.inputValue()).toBe('1.2.10');
  await choose(form, skillPackage('other'));
  await form.getByText('The name in SKILL.md must remain release-notes. Current value: other').waitFor();
  // This package states no version, so the proposed 1.2.10 stays in the field.
  await choose(form, skillPackage('release-notes', { text: 'Writes them in verse.' }));
  await form.getByText('New version parsed · English name release-notes').waitFor();
  expect(await version.inputValue()).toBe('1.2.10');
  // Lower than the listed 1.2.9, thus refused. 1.2.10 passes although as plain text it would sort
  // before 1.2.9: the parts are compared as numbers.
  await version.fill('1.2.8');
  await form.getByText('Version can only stay the same or go up').waitFor();
  await version.fill('1.2.10');
  await form.getByRole('textbox', { name: 'Changelog' }).fill('In verse');
  await save(form, 'New version').click();
  await shows(ann, 'Submitted, waiting for an org admin to review');

  const bo = await openMarkets(await newProfile({ user: 'bo' }));
  // Serves for the market's dialog and the reviewer's alike, since both bear the skill's title.
  // The text inside tells which version is shown: the old one until the approval, the new one
  // after it.
  const detail = bo.getByRole('dialog', { name: 'Release notes' });
  await card(bo, 'Release notes').click();
  await detail.getByText('Ask for whatever is missing, in one question.').waitFor();
  await bo.keyboard.press('Escape');
  await marketEntry(bo, 'Publication management').click();
  await row(bo, 'Release notes').getByText('v1.2.9 → v1.2.10').waitFor();
  await press(bo, 'Release notes');
  await detail.getByText('Writes them in verse.').waitFor();
  // The second click of the pair must not send a second decision; the count of POST requests below
  // proves it.
  await save(detail, 'Approve and list').dblclick();
  await row(bo, 'Release notes').waitFor({ state: 'detached' });
  const decisions = (await service.requests(`${MARKET}plugins/review_requests/`)).filter(
    ({ method }) => method === 'POST',
  );
  expect(decisions).toHaveLength(1);
  await marketEntry(bo, 'Skills').click();
  await card(bo, 'Release notes').click();
  await detail.getByText('Writes them in verse.').waitFor();
});

test('an edit keeps what it doesn’t show, and saves the tag that is still being typed', async ({
  newProfile,
  service,
}) => {
  const ann = await openMine(await newProfile({ user: 'ann' }), 'skills');
  await press(ann, 'Edit my-snippets');
  const form = ann.getByRole('dialog', { name: 'Edit my-snippets' });
  // The tag is typed but not confirmed with Enter. Saving has to take it along, next to the tag
  // "text" that was there before.
  await form.getByRole('combobox', { name: 'Tags' }).fill('quick');
  expect(await save(form, 'Publish').count()).toBe(0);
  await save(form, 'Save').click();
  await shows(ann, 'Saved');
  const [upsert] = await bodies(service, 'plugins/upsert');
  // The upsert sends the plugin as a whole, so fields that the user didn't touch have to be in it
  // as well.
  expect(upsert?.plugin).toMatchObject({ tags: ['text', 'quick'], icon: '', visibility: 'private' });
  expect(await askedFor(service, 'plugins/detail')).toHaveLength(2);

  await press(ann, 'Edit my-snippets');
  // A wider audience turns saving into publishing: Publish appears, but stays disabled until the
  // changelog is filled in.
  await form.getByRole('radio', { name: 'My organization' }).check();
  await form.getByText(/^Changing the audience returns this plugin to a draft;/).waitFor();
  expect(await save(form, 'Publish').isEnabled()).toBe(false);
  await form.getByRole('textbox', { name: 'Changelog' }).fill('For everybody');
  await save(form, 'Publish').click();
  await row(ann, 'my-snippets').getByText('In review').waitFor();
});

test('what was left behind neither returns nor touches the next form', async ({ newProfile }) => {
  const ann = await openMine(await newProfile({ user: 'ann' }), 'skills');
  const form = await openForm(ann);
  // A handler that does nothing leaves the request hanging, so the form stays at "Parsing...". It
  // catches one request; the packages chosen later are parsed as usual.
  await ann.route('**/skill_parse_tasks/**', () => {}, { times: 1 });
  const dropped = ann.waitForEvent('requestfailed');
  await choose(form, skillPackage('late'));
  await form.getByText('Parsing...').first().waitFor();
  await save(form, 'Cancel').click();
  await save(form, 'Continue Uploading').click();
  await save(form, 'Cancel').click();
  await save(form, 'Confirm Leave').click();
  // Leaving the form aborts the hanging request, which the browser reports as failed.
  expect((await dropped).url()).toContain('skill_parse_tasks');

  await openForm(ann);
  await form.getByText('Upload Skill package (.zip / .skill)').waitFor();
  await fill(form);
  // Holds the import back, so that the first form is closed and the second one filled in while the
  // draft is still being saved.
  const release = await holdRequests(ann, '**/plugins/import');
  await save(form, 'Save draft').click();
  await ann.keyboard.press('Escape');
  await openForm(ann);
  await choose(form, skillPackage('next'));
  await form.getByRole('textbox', { name: 'Display Name' }).fill('Next');
  release();
  await shows(ann, 'Draft saved');
  await ann.getByTitle('Demo', { exact: true }).waitFor();
  // The late answer announces and lists its draft, but must not reset the form that is open now.
  expect(await form.getByRole('textbox', { name: 'Display Name' }).inputValue()).toBe('Next');
});
