/*
 * Feeds pasted text to `parseImportJSON` and compares fields, warnings and errors. The first table
 * covers the shapes a configuration may have, the next tests the characters that copying adds,
 * then come the refusals and the handling of secrets.
 */
import { expect, it } from 'vitest';
import { parseImportJSON } from './importParser';

const server = { command: 'npx' };

it.each<[string, unknown, object]>([
  [
    'a map of servers',
    { mcpServers: { 'GitHub Server': server } },
    { name: 'GitHub Server', slug: 'github-server', command: 'npx', transport: 'stdio' },
  ],
  [
    'one server',
    { name: ' Notes ', url: 'https://a' },
    { name: 'Notes', url: 'https://a', transport: 'streamable-http' },
  ],
  [
    'servers beside other members',
    { first: { url: ' ' }, second: server },
    { name: 'second', slug: 'second', command: 'npx', transport: 'stdio' },
  ],
  [
    'a key that objects treat specially',
    JSON.parse('{"mcpServers":{"__proto__":{"command":"npx"}}}'),
    { name: '__proto__', slug: 'proto', command: 'npx', transport: 'stdio' },
  ],
  ['a transport under another name', { url: 'https://a', type: 'SSE' }, { url: 'https://a', transport: 'sse' }],
  [
    'an underscore in the transport',
    { command: 'x', protocol_type: 'streamable_http' },
    { command: 'x', transport: 'streamable-http' },
  ],
  ['an unknown transport', { name: 'a', transport: 'pigeon' }, { name: 'a' }],
  [
    'arguments of all sorts',
    { command: 'x', args: ['-y ', ' ', 3, true, null, {}] },
    { command: 'x', args: ['-y ', '3', 'true'], transport: 'stdio' },
  ],
  [
    'members of the wrong type',
    { command: 'x', args: {}, env: [], headers: null, url: 7 },
    { command: 'x', transport: 'stdio' },
  ],
])('reads %s', (_case, document, fields) => {
  // A row also shows what must be absent: a single server gets no slug, because only the key in a
  // map gives one, and an unknown transport is dropped without a warning.
  expect(parseImportJSON(JSON.stringify(document))).toEqual({ fields, warnings: [] });
});

it.each([
  ['an invisible sign at either end', '\ufeff{"command":"a"}\u200b'],
  ['a web page’s indentation', '{\n\u00a0\u00a0"command":\u2002"a"\u2060\n}'],
  ['a fence', '\u200e``` json\n{"command":"a"}\n``` '],
])('reads what is pasted with %s', (_case, text) => {
  // JSON allows few kinds of white space, so each foreign sign outside a text becomes a plain
  // space before the ends are trimmed and the fence is taken off.
  expect(parseImportJSON(text).fields).toEqual({ command: 'a', transport: 'stdio' });
});

it('leaves the signs within a text alone', () => {
  // The escaped quote must not end the text early, or the signs after it would be turned into
  // spaces.
  expect(parseImportJSON('{"command":"a","args":["\\"\u00a0```\u200d"]}').fields.args).toEqual(['"\u00a0```\u200d']);
});

it.each([
  [' \n\u200b', 'empty'],
  ['{"a":', 'invalidJson'],
  ['[]', 'notObject'],
  ['null', 'notObject'],
  ['{"mcpServers":null}', 'mcpServersInvalid'],
  ['{"mcpServers":{}}', 'mcpServersEmpty'],
  ['{"mcpServers":{"a":"npx","b":{"env":{"A":"b"}}}}', 'serverConfigInvalid'],
  ['{"transport":7}', 'noRecognizedFields'],
  ['{"a":{"b":1},"c":[]}', 'unknownFormat'],
])('refuses %s', (text, reason) => {
  // Where `mcpServers` holds several entries the first one decides: `a` is no object, so the
  // usable form of `b` isn't tried.
  expect(parseImportJSON(text)).toEqual({ fields: {}, warnings: [], error: `mcp.create.import.error.${reason}` });
});

it('takes the names of secrets and says when it leaves a value behind', () => {
  const parse = (env: object, headers: object = {}) =>
    parseImportJSON(JSON.stringify({ a: { ...server, env, headers }, b: server }));
  // The 7 is no text and so never counts as a lost value, but its name is still taken.
  const placeholders = ['', '<YOUR_TOKEN>', '$' + '{T}', 'your-key', 'SK_xxxx', 'Bearer <TOKEN>', 7];
  const harmless = parse(Object.fromEntries(placeholders.map((value, index) => [`K${index}`, value])));
  expect(harmless.fields.envKeys).toHaveLength(placeholders.length);
  expect(harmless.warnings).toEqual(['mcp.create.import.warning.multipleServers']);

  // Near misses: `yours` is not `your` with a separator, and `sk_abc` lacks the run of x.
  const real = parse({ A: 'yours truly', B: 'sk_abc' }, { Authorization: 'Bearer abc' });
  // Searches the whole result, so a value can't slip through in a warning either.
  expect(JSON.stringify(real)).not.toMatch(/truly|abc/);
  expect(real.fields).toMatchObject({ envKeys: ['A', 'B'], headerKeys: ['Authorization'] });
  expect(real.warnings).toEqual([
    'mcp.create.import.warning.multipleServers',
    'mcp.create.import.warning.envValuesDropped',
    'mcp.create.import.warning.headerValuesDropped',
  ]);
});
