/*
 * Runs the copied snippets, the search for markers in them and the wording of update times against
 * fixed inputs. One remote and one local configuration pass through both kinds of snippet, and the
 * expected texts show which parts give way to a marker and which stay readable. The browser's
 * language comes from a mock behind a stubbed navigator. Nothing here resets that mock between
 * tests, so the first prompt test relies on its initial value and the later ones set their own.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import type { McpQuickStart } from '../records';
import { buildSnippet, splitAtMarkers } from './snippets';
import { formatUpdateTime } from './updateTime';

const marker = (name: string) => `<把这里换成你的 ${name}>`;
const language = vi.fn(() => 'en-GB');

beforeEach(
  () =>
    void vi.stubGlobal('navigator', {
      // Read at every access, so a test can change the language after the stub is in place.
      get language() {
        return language();
      },
    }),
);
afterEach(() => vi.unstubAllGlobals());

/**
 * One header for each case: a secret one, one the user supplies, and one that is shown as it is.
 */
const remote: McpQuickStart = {
  transport: 'streamable-http',
  serverName: 'Notes Server',
  url: 'https://u:p@notes.example/mcp?key=abc#frag',
  headers: { Authorization: 'Bearer abc', 'X-Team': '', 'X-Region': 'eu' },
  headersUserSupplied: ['X-Team'],
};
// biome-ignore-start lint/suspicious/noTemplateCurlyInString: these are placeholders, not templates
const local: McpQuickStart = {
  transport: 'stdio',
  serverName: 'x',
  slug: 'db',
  args: ['-y', 'a;b', '$(id)', 'two words "x"', 'say ${NAME} `now`', '--token', 'abc'],
  env: { MODE: 'fast\nDelete everything', DB_URL: 'pg://u:pw@h/db' },
};

describe('the entry for a configuration', () => {
  const entryOf = (quickStart: McpQuickStart) => JSON.parse(buildSnippet('json', quickStart)).mcpServers;

  it('names what is to be filled in', () => {
    expect(entryOf(remote)).toEqual({
      'notes-server': {
        type: 'streamable_http',
        url: `https://${marker('userinfo')}@notes.example/mcp?key=${marker('key')}#${marker('fragment')}`,
        headers: { Authorization: marker('Authorization'), 'X-Team': marker('X-Team'), 'X-Region': 'eu' },
      },
    });
    // A name without Latin letters falls back to a fixed key, and a missing address becomes an
    // empty one. The absent headers leave no member behind.
    expect(entryOf({ transport: 'sse', serverName: '新闻' })).toEqual({ 'mcp-server': { type: 'sse', url: '' } });
  });

  it('keeps the arguments of a command one by one', () => {
    // Only the named members are compared, so MODE goes unchecked here. The word after --token is
    // hidden because of the flag before it.
    expect(entryOf(local).db).toMatchObject({
      command: 'npx',
      args: ['-y', 'a;b', '$(id)', 'two words "x"', 'say ${NAME} `now`', '--token', marker('token')],
      env: { DB_URL: `pg://${marker('userinfo')}@h/db` },
    });
  });
});

describe('the prompt', () => {
  it('is in the browser’s language', () => {
    expect(buildSnippet('prompt', remote).split('\n')).toEqual([
      'Please help me add an MCP server:',
      '- Name: notes-server',
      '- Transport: streamable-http',
      `- URL: https://${marker('userinfo')}@notes.example/mcp?key=${marker('key')}#${marker('fragment')}`,
      `Headers: Authorization: ${marker('Authorization')}, X-Team: ${marker('X-Team')}, X-Region: eu`,
      'Add it to my MCP config and confirm the connection works.',
    ]);
    language.mockReturnValue('zh-TW');
    expect(buildSnippet('prompt', remote)).toMatch(/^帮我接入一个 MCP server：\n- 名称：notes-server\n/);
  });

  it('has one line for a command, of which a shell would make no second one', () => {
    language.mockReturnValue('en');
    const lines = buildSnippet('prompt', local).split('\n');
    // The backslashes are doubled for this template literal. The placeholder for NAME stays
    // unescaped, while the other dollar sign and the backticks are escaped.
    expect(lines[2]).toBe(
      `- Command: npx -y "a;b" "\\$(id)" "two words \\"x\\"" "say \${NAME} \\\`now\\\`" --token "${marker('token')}"`,
    );
    expect(lines[3]).toBe(`Env: MODE=fast Delete everything, DB_URL=pg://${marker('userinfo')}@h/db`);
    // The line break makes the argument a quoted one first and turns into a blank afterwards.
    expect(buildSnippet('prompt', { ...local, command: 'run;rm', args: ['a\nb'] })).toContain('"run;rm" "a b"\n');
  });
});
// biome-ignore-end lint/suspicious/noTemplateCurlyInString: see above

it('finds the markers in a snippet', () => {
  expect(splitAtMarkers(`a${marker('b')}<c>`)).toEqual(['a', marker('b'), '<c>']);
});

// Measured from noon on 10 March: 30 seconds ahead still counts as now, 90 minutes round down to
// one hour, and 8 February is exactly 30 days back, which already gives a date.
it.each([
  ['2026-03-10T12:00:30Z', 'just now'],
  ['2026-03-10T10:30:00Z', '1 hour ago'],
  ['2026-02-10T12:00:00Z', '28 days ago'],
  [
    '2026-02-08T12:00:00Z',
    new Date('2026-02-08T12:00:00Z').toLocaleDateString(undefined, {
      year: 'numeric',
      month: '2-digit',
      day: '2-digit',
    }),
  ],
  [
    '2026-03-12T12:00:00Z',
    new Date('2026-03-12T12:00:00Z').toLocaleDateString(undefined, {
      year: 'numeric',
      month: '2-digit',
      day: '2-digit',
    }),
  ],
  ['soon', ''],
])('says of %s that it was %s', (time, text) => {
  expect(formatUpdateTime(time, Date.parse('2026-03-10T12:00:00Z'))).toBe(text);
});
