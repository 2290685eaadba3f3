/*
 * Takes the connector form through its three uses: publishing a new connector, submitting a new
 * version and editing an existing one. The journeys walk between the steps of the dialog, then
 * compare what the page says with the plugins that reached the service. A save is an upsert
 * request, and its attachments hold the configuration and the readme, so most checks on stored
 * content read those files.
 */
import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import type { JsonObject } from '@/imClient/frames';
import { test } from '../support/journey';
import type { Service } from '../support/profile';
import { button, field, press, shows } from '../support/steps';
import { card, MARKET, openMine, openReviews, row } from './steps';

/**
 * Uploaded as the icon; its length is later compared with that of the stored icon.
 */
const ONE_PIXEL = Buffer.from('R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7', 'base64');

const form = (page: Page, title: string) => page.getByRole('dialog', { name: title });

/**
 * The steps of the form are buttons in list items, which lets a journey go back to an earlier one
 * without passing through those between.
 */
const step = (page: Page, name: string) => page.getByRole('listitem').getByRole('button', { name });

/** Each field of a kind, in the order in which they stand. */
const fields = (page: Page, placeholder: string) => page.getByPlaceholder(placeholder, { exact: true });

/**
 * Leaves the manual form open at its first step.
 */
async function startConnector(page: Page): Promise<Page> {
  await openMine(page, 'mcp');
  await press(page, 'Publish MCP');
  await page.getByTestId('mcp-publish-method-manual').click();
  await form(page, 'Publish MCP').waitFor();
  return page;
}

/**
 * Types just the attachments. The other properties that the journeys read, such as icon and
 * plugin_id, come from JsonObject.
 */
interface StoredPlugin extends JsonObject {
  plugin_json: { attachments: { path: string; raw_content: string }[] };
}

/** What was saved, oldest first. */
const savedPlugins = async (service: Service) =>
  (await service.requests(`${MARKET}plugins/upsert`)).map(({ body }) => (body as { plugin: StoredPlugin }).plugin);

/**
 * Gives undefined when there is no plugin or no attachment at that path, so a comparison fails
 * instead of throwing.
 */
const fileOf = (plugin: StoredPlugin | undefined, path: string) =>
  plugin?.plugin_json.attachments.find((file) => file.path === path)?.raw_content;

test('a pasted configuration becomes a draft that holds no secret', async ({ newProfile, service }) => {
  const ann = await startConnector(await newProfile({ user: 'ann' }));
  await ann.getByRole('radio', { name: 'Import from JSON' }).check();
  // One value looks real and the other is a placeholder in angle brackets. Neither may be taken
  // over: both are filled in again in the next step.
  const env = { DB_TOKEN: 'real', MODE: '<MODE>' };
  const server = { command: 'npx', args: ['-y', 'trail-db'], env };
  await field(ann, 'Import from JSON').fill(JSON.stringify({ mcpServers: { 'Trail Db': server } }));
  await shows(ann, 'Env values were ignored — please fill them in the next step.');
  await press(ann, 'Parse and fill');
  await shows(ann, 'Filled 6 fields');

  await press(ann, 'Next');
  const switches = ann.getByRole('switch', { name: 'User fills locally' });
  // DB_TOKEN comes first and is left to each user; MODE comes last and has a value shared by all.
  expect([await switches.first().isChecked(), await switches.last().isChecked()]).toEqual([true, false]);
  // A value is typed although the switch leaves it to the user. It must not be saved: the file
  // gets a reference to DB_TOKEN in its place, while the value of MODE is kept as typed.
  await fields(ann, 'Value').first().fill('secret');
  await fields(ann, 'Value').last().fill('fast');
  await press(ann, 'Next');
  await press(ann, 'Save draft');
  await shows(ann, 'Created');
  await row(ann, 'Trail Db').getByText('Draft').waitFor();
  const [plugin] = await savedPlugins(service);
  // The text is compared, not the parsed object, so the order of the keys counts too. The name
  // Trail Db has become the key trail-db, and the type stdio has been added.
  expect(fileOf(plugin, 'mcp.json')).toBe(
    // biome-ignore lint/suspicious/noTemplateCurlyInString: it stands for a value that each user supplies.
    '{"mcpServers":{"trail-db":{"args":["-y","trail-db"],"command":"npx","env":{"DB_TOKEN":"${DB_TOKEN}","MODE":"fast"},"type":"stdio"}}}',
  );
  // Looks through the whole plugin, since the value could also have ended up in another field or
  // attachment.
  expect(JSON.stringify(plugin)).not.toContain('secret');
});

test('a connector takes its tools from the server, and one whose publication failed isn’t made twice', async ({
  newProfile,
  service,
}) => {
  const ann = await startConnector(await newProfile({ user: 'ann' }));
  // Next without a name must stay on the step and say what is needed.
  await press(ann, 'Next');
  await shows(ann, 'Name is required');
  await field(ann, 'Name').fill('Notes Demo');
  await ann.locator('input[type=file]').setInputFiles({ name: 'a.gif', mimeType: 'image/gif', buffer: ONE_PIXEL });
  await press(ann, 'Next');

  await field(ann, 'Service URL').fill(`${service.origin}/demo-mcp/notes`);
  await press(ann, 'Test / fetch tools');
  await shows(ann, 'Fetched 3 tools');
  await shows(ann, 'Truncated description of 1 tool to 500 characters — please review before saving');
  // The second address answers without a tool list. The three tools fetched from the first must
  // remain, which the names read below prove.
  await field(ann, 'Service URL').fill(`${service.origin}/demo-mcp/empty`);
  await press(ann, 'Test / fetch tools');
  await shows(ann, 'This MCP does not expose a tool list.');
  // What stands in an input is a property and not text of the document, so it is read in the page.
  const names = await fields(ann, 'Tool name').evaluateAll((all) => all.map((one) => (one as HTMLInputElement).value));
  expect(names).toEqual(['list_notes', 'read_note', 'search_notes']);

  await press(ann, 'Next');
  // The audience and the changelog belong to Basics, but Publish stands in Docs. Hence the way
  // there and back: first to see that the organization demands a changelog, then to supply it.
  await step(ann, 'Basics').click();
  await ann.getByRole('radio', { name: 'My organization' }).check();
  await step(ann, 'Docs').click();
  expect(await button(ann, 'Publish').isDisabled()).toBe(true);
  await shows(ann, 'A changelog is required to submit for review');
  await step(ann, 'Basics').click();
  await field(ann, 'Changelog').fill('The first one');
  await step(ann, 'Docs').click();
  // Publishing sends an upsert and then a publish request. The fault meets the second of them,
  // once, so the plugin is already stored when the failure is shown.
  await service.fault({
    path: `${MARKET}plugins/publish`,
    status: 500,
    body: { error: { message: 'Not now' } },
    times: 1,
  });
  await press(ann, 'Publish');
  await shows(ann, 'Not now Draft saved — retrying will not create a duplicate plugin.');
  await press(ann, 'Publish');
  await shows(ann, 'Submitted, waiting for an org admin to review');
  await form(ann, 'Publish MCP').waitFor({ state: 'detached' });
  expect(await row(ann, 'Notes Demo').count()).toBe(1);
  await row(ann, 'Notes Demo').getByText('In review').waitFor();
  const saved = await savedPlugins(service);
  // The first save has no id yet, and the retry carries the one it was given. Without it the
  // service would be asked for a second plugin.
  expect(saved.map(({ plugin_id }) => typeof plugin_id)).toEqual(['undefined', 'string']);
  // The stored icon is an address that can be fetched, and it returns as many bytes as were
  // uploaded.
  expect(await (await fetch(String(saved[1]?.icon))).arrayBuffer()).toHaveProperty('byteLength', ONE_PIXEL.length);
});

test('the organization sees a new version once it is approved', async ({ newProfile, service }) => {
  const ann = await openMine(await newProfile({ user: 'ann' }), 'mcp');
  await press(ann, 'Publish a new version of Weather Feed');
  await field(ann, 'Summary').fill('Now with wind.');
  // A new version can't change the category or the icon.
  expect(await ann.getByRole('combobox', { name: 'Category' }).isDisabled()).toBe(true);
  expect(await button(ann, /^Icon/).count()).toBe(0);
  await step(ann, 'Docs').click();
  // The form proposes 1.0.1. A lower number such as 0.9.0 is refused, and 1.1.0 is accepted.
  expect(await field(ann, 'Version').inputValue()).toBe('1.0.1');
  await field(ann, 'Version').fill('0.9.0');
  await shows(ann, 'Version can only stay the same or go up');
  await field(ann, 'Version').fill('1.1.0');
  await field(ann, 'Changelog').fill('Wind');
  // Looked up inside the dialog, because names match by part and without regard to case: the row's
  // button for publishing a new version would fit as well.
  await form(ann, 'New version').getByRole('button', { name: 'New version' }).click();
  await shows(ann, 'Submitted, waiting for an org admin to review');
  // A new version doesn't pass through the upsert that drafts and edits use.
  expect(await savedPlugins(service)).toEqual([]);

  // Chen looks before and after Bo's approval. Until then the market keeps the old summary,
  // although Ann's submission has been accepted.
  const chen = await newProfile({ user: 'chen' });
  await chen.goto('/mcp-market/mcp?keyword=weather');
  await card(chen, 'Weather Feed').getByText('The forecast for a route, hour by hour.').waitFor();
  const bo = await openReviews(await newProfile({ user: 'bo' }));
  await press(bo, 'Approve Weather Feed');
  await row(bo, 'Weather Feed').waitFor({ state: 'detached' });
  await chen.reload();
  await card(chen, 'Weather Feed').getByText('Now with wind.').waitFor();
});

test('an edit keeps what the form doesn’t show, and another audience makes it a draft', async ({
  newProfile,
  service,
}) => {
  const ann = await openMine(await newProfile({ user: 'ann' }), 'mcp');
  await press(ann, 'Edit Scratch Pad');
  await step(ann, 'Docs').click();
  // As long as the audience is unchanged the last step offers Save and no Publish. After the
  // change below the same place offers Save draft.
  await button(ann, 'Save').waitFor();
  expect(await button(ann, 'Publish').count()).toBe(0);

  await step(ann, 'Basics').click();
  // The stored configuration already has a second server under the key backup, so this key would
  // overwrite it and is refused.
  await field(ann, 'Server key').fill('backup');
  await ann.getByRole('radio', { name: 'My organization' }).check();
  await ann.getByText('Changing the audience returns this plugin to a draft').waitFor();
  await step(ann, 'Docs').click();
  await press(ann, 'Save draft');
  await shows(ann, 'This name is already taken');
  await step(ann, 'Basics').click();
  await field(ann, 'Server key').fill('scratch-pad');
  await step(ann, 'Docs').click();
  await press(ann, 'Save draft');
  await shows(ann, 'Saved');
  await row(ann, 'Scratch Pad').getByText('Draft').waitFor();
  await button(ann, 'Publish Scratch Pad').waitFor();

  // The rest is empty, which shows that the refused attempt sent no upsert at all.
  const [plugin, ...others] = await savedPlugins(service);
  expect([plugin?.icon, others]).toEqual(['📝', []]);
  // The timeout, the second server and the text of the readme weren't touched in the form, and
  // must come through the edit unharmed. A missing file would make the parse throw.
  expect(JSON.parse(fileOf(plugin, 'mcp.json') ?? '')).toMatchObject({
    mcpServers: { 'scratch-pad': { timeout: 30 }, backup: { url: 'https://backup.example/mcp' } },
  });
  expect(fileOf(plugin, 'README.md')).toContain('Start it once by hand');
});
