/*
 * Checks how a connector's input becomes the body of a write, and how mapDetail and detailToForm
 * read a stored connector back. Most cases share one deliberately untidy input, with blank
 * entries, a doubled tag and untrimmed texts, so the expected values also show what gets tidied.
 * Updates build on a stored plugin with two servers and extra files. The last cases feed mapDetail
 * malformed packages and expect usable values instead of an exception.
 */
import { expect, it } from 'vitest';
import type { MarketPlugin } from '../records/plugins';
import { rawAttachment } from '../rules/attachments';
import { type McpInput, toPluginUpsert } from './connectorPackage';
import { detailToForm } from './formValues';
import { mapDetail } from './records';

// biome-ignore-start lint/suspicious/noTemplateCurlyInString: these are placeholders, not templates

const input: McpInput = {
  name: ' Trail Db ',
  category: 'Data',
  tags: [' ', 'maps', 'trail ', 'maps'],
  transport: 'stdio',
  command: 'npx',
  args: ['-y', 'trail-db'],
  env: { DB_TOKEN: 'typed', MODE: 'fast' },
  envUserSupplied: ['DB_TOKEN', 'x-api-key'],
  usageExamples: ['', 'Ask <me>'],
  faqs: [
    { question: ' ', answer: 'lost' },
    { question: ' Why? ', answer: '' },
  ],
  notes: [' Read this '],
};

/**
 * Builds a plugin whose package holds the given files as raw attachments, path to content. `more`
 * is spread last, so its members win over the defaults here.
 */
const withFiles = (files: Record<string, string>, more: Partial<MarketPlugin> = {}): MarketPlugin => ({
  plugin_id: 'p1',
  plugin_name: 'Trail Db',
  plugin_json: {
    attachments: Object.entries(files).map(([path, raw_content]) => ({ path, content_type: 'raw', raw_content })),
  },
  ...more,
});
/**
 * The raw text of one file in a body, found by its path.
 */
const fileOf = (body: ReturnType<typeof toPluginUpsert>, path: string) => rawAttachment(body.plugin.plugin_json, path);

// Compares whole strings, not parsed JSON, so a change in key order or escaping fails here too.
it('writes a new connector byte for byte the same, with no secret in it', () => {
  // The tags run from [' ', 'maps', 'trail ', 'maps'] through trimming and dropping blanks to
  // maps, trail, maps, and then lose the repeat. With no slug in the input, 'Trail Db' gives
  // 'trail-db'.
  const body = toPluginUpsert(input, { categoryId: 'c1' });
  // Blank examples go before the numbering, so 'Ask <me>', second in the input, becomes 'Example
  // 1'.
  expect(body).toMatchObject({
    plugin: {
      plugin_name: 'Trail Db',
      category_id: 'c1',
      tags: ['maps', 'trail'],
      icon: '',
      visibility: 'private',
      manifest_json: {
        name: 'trail-db',
        description: '',
        labels: ['maps', 'trail'],
        examples: [{ title: 'Example 1', input: 'Ask <me>' }],
      },
      plugin_json: { connector: { type: 'mcp', source: 'connector.trail-db' } },
    },
    relations: [],
  });
  // The typed value of DB_TOKEN gives way to a placeholder, and x-api-key gets one although `env`
  // doesn't hold it. Keys come out sorted and < and > escaped. A question that is blank drops its
  // whole entry, but ' Why? ' keeps its spaces, while notes are trimmed.
  expect(body.plugin.plugin_json.attachments?.map(({ path, raw_content }) => [path, raw_content])).toEqual([
    [
      'mcp.json',
      '{"mcpServers":{"trail-db":{"args":["-y","trail-db"],"command":"npx","env":{"DB_TOKEN":"${DB_TOKEN}","MODE":"fast","x-api-key":"${X_API_KEY}"},"type":"stdio"}}}',
    ],
    ['connector/tools.json', '[]'],
    ['connector/examples.json', '["Ask \\u003cme\\u003e"]'],
    ['connector/faqs.json', '[{"answer":"","question":" Why? "}]'],
    ['connector/notes.json', '["Read this"]'],
  ]);
});

/**
 * The manifest's name picks 'pad' as the connector's own server although 'backup' stands first. Of
 * the files, the notes have a newer version in each update, README.md is foreign but kept, and the
 * last three paths fail the path check.
 */
const stored = withFiles(
  {
    'mcp.json': JSON.stringify({
      mcpServers: { backup: { url: 'https://b' }, pad: { transport: 'sse', url: 'https://a', timeout: 30 } },
    }),
    'connector/notes.json': '["old"]',
    'README.md': '# Hi',
    '../x': '',
    '/etc/x': '',
    'a\\b': '',
  },
  { manifest_json: { name: 'pad' }, icon: '📝', visibility: 'system' },
);

// Renaming 'pad' to 'new-pad' moves the server: its timeout of 30 comes along, while the old
// transport and url go because the input decides those. 'backup' stays untouched.
it('keeps in an update what the form doesn’t know', () => {
  const body = toPluginUpsert({ ...input, slug: 'New Pad', env: undefined, envUserSupplied: undefined }, { stored });
  expect(body.plugin).toMatchObject({ plugin_id: 'p1', icon: '📝', visibility: 'system' });
  expect(JSON.parse(fileOf(body, 'mcp.json') ?? '')).toEqual({
    mcpServers: {
      backup: { url: 'https://b' },
      'new-pad': { type: 'stdio', command: 'npx', args: ['-y', 'trail-db'], timeout: 30 },
    },
  });
  // The first four files are the connector's own and come in a fixed order. The notes, fifth,
  // appear once because the stored file of that path is left out, and the unsafe paths are gone.
  expect(body.plugin.plugin_json.attachments?.map(({ path }) => path).slice(4)).toEqual([
    'connector/notes.json',
    'README.md',
  ]);
  // An empty icon counts as given, since only a missing one falls back to what is stored.
  expect(toPluginUpsert({ ...input, icon: '', visibility: 'space' }, { stored }).plugin).toMatchObject({
    icon: '',
    visibility: 'space',
  });
});

// 'backup' belongs to another server and would be overwritten. 'pad' is the connector's own
// present name, so keeping it is no clash.
it('refuses a name that another server of the connector has', () => {
  expect(() => toPluginUpsert({ ...input, slug: 'backup' }, { stored })).toThrow('This name is already taken');
  expect(() => toPluginUpsert({ ...input, slug: 'pad' }, { stored })).not.toThrow();
});

// A placeholder comes back as an empty value plus its name in `envUserSupplied`, which is what
// lets the second write produce the same placeholders.
it('reads back what it has written', () => {
  const { plugin } = toPluginUpsert(input);
  const form = detailToForm(mapDetail({ ...plugin, visibility: 'private', plugin_id: 'p1' }, new Map()));
  expect(form).toMatchObject({
    name: 'Trail Db',
    slug: 'trail-db',
    transport: 'stdio',
    args: ['-y', 'trail-db'],
    env: { DB_TOKEN: '', MODE: 'fast', 'x-api-key': '' },
    envUserSupplied: ['DB_TOKEN', 'x-api-key'],
    headers: {},
    notes: ['Read this'],
  });
  // A second pass must change nothing, or opening and saving a form would alter the package.
  expect(toPluginUpsert({ ...form, visibility: undefined }).plugin.plugin_json).toEqual(plugin.plugin_json);
});

// Each row holds a title, a plugin and the part of `quickStart` to expect. A manifest name that
// matches no server, like 'gone', falls back to the first one. A number turns into text, an object
// in `args` is dropped, and one in `env` leaves its name with an empty value.
it.each<[string, object, object]>([
  ['without a package', withFiles({}), { transport: 'stdio', serverName: 'Trail Db' }],
  ['whose package is no JSON', withFiles({ 'mcp.json': '{' }), { transport: 'stdio', serverName: 'Trail Db' }],
  [
    'that names no transport, only an address',
    withFiles({ 'mcp.json': '{"mcpServers":{"a":{"url":"https://a"},"b":{}}}' }, { manifest_json: { name: 'gone' } }),
    { transport: 'streamable-http', serverName: 'a', url: 'https://a' },
  ],
  [
    'whose configuration holds other things than texts',
    withFiles({
      'mcp.json': '{"mcpServers":{"a":{"command":{},"args":[1,{},"x"],"env":{"N":1,"O":{}},"headers":[]}}}',
    }),
    { transport: 'stdio', command: undefined, args: ['1', 'x'], env: { N: '1', O: '' }, headers: {} },
  ],
])('reads a connector %s', (_case, plugin, quickStart) => {
  expect(mapDetail(plugin as MarketPlugin, new Map()).quickStart).toMatchObject(quickStart);
});

// Entries that are no objects vanish from the tools, and a list that isn't one reads as empty. An
// empty `icon_url` gives way to `icon`, an empty `review_id` counts as none, and a missing
// visibility reads as 'space'.
it('draws only texts out of a stranger’s lists', () => {
  const files = {
    'connector/tools.json': '[{"name":{},"description":7,"inputSchema":{}},"x",null]',
    'connector/faqs.json': '{"question":"a"}',
    'connector/notes.json': '["a",{}]',
  };
  const plugin = withFiles(files, {
    manifest_json: { description: {} as string },
    icon_url: '',
    icon: 'i',
    review_id: '',
  });
  expect(mapDetail(plugin, new Map())).toMatchObject({
    slogan: '',
    icon: 'i',
    visibility: 'space',
    reviewId: undefined,
    tools: [{ name: '', description: '7', inputSchema: {} }],
    faqs: [],
    notes: ['a'],
  });
});
// biome-ignore-end lint/suspicious/noTemplateCurlyInString: see above
