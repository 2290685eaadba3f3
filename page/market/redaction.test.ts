/*
 * Pins down what the redaction hides and what it must leave readable, for addresses, for command
 * arguments and for whole MCP configurations. The tables pair an input with its exact output,
 * placeholders such as ${KEY} included, which have to survive. A timed test guards the patterns
 * against slow matching.
 */
import { describe, expect, it } from 'vitest';
import { redactArgs, redactMcpConfig, redactUrlDeep } from './redaction';

/**
 * Puts the name into the mask, so an expected text also proves which name the code handed over.
 */
const mask = (name: string) => `<${name}>`;

// biome-ignore-start lint/suspicious/noTemplateCurlyInString: these are placeholders, not templates

it.each([
  ['https://a.example/mcp?key=abc&zone=eu&flag#top', 'https://a.example/mcp?key=<key>&zone=<zone>&flag#<fragment>'],
  ['https://a.example/mcp?key=${KEY}&b=%24%7BB%7D#', 'https://a.example/mcp?key=${KEY}&b=%24%7BB%7D#'],
  ['https://a.example/?n%61me=1&%=2', 'https://a.example/?n%61me=<name>&%=<%>'],
  ['//u:p@ss@host/a@b', '//<userinfo>@host/a@b'],
  ['jdbc:pg://u:pw@host/db', 'jdbc:pg://<userinfo>@host/db'],
  ['https://host/@scope?to=a@b', 'https://host/@scope?to=<to>'],
  ['${URL}', '${URL}'],
  ['', ''],
])('redacts the address %s', (url, shown) => {
  // In the rows, %24%7BB%7D decodes to ${B} and therefore stays, and n%61me is decoded for the
  // mask only, not in the address. The login ends at the last "@" before the path: "u:p@ss" goes
  // as a whole.
  expect(redactUrlDeep(url, mask)).toBe(shown);
});

it.each<[unknown[], string[]]>([
  [
    ['--api-key', 'abc', '--verbose', 'abc'],
    ['--api-key', '<api-key>', '--verbose', 'abc'],
  ],
  [
    ['--token', 'dXNlcjpwdw=='],
    ['--token', '<token>'],
  ],
  [
    ['--token', '${TOKEN}', 'x'],
    ['--token', '${TOKEN}', 'x'],
  ],
  [
    ['-e', 'MODE=fast', '--env', 'T=${T}', '-e', 'BARE'],
    ['-e', 'MODE=<MODE>', '--env', 'T=${T}', '-e', '<e>'],
  ],
  [
    ['-H', 'X-Zone: eu', 'Authorization: Bearer a', 'Accept: text/html'],
    ['-H', 'X-Zone: <X-Zone>', 'Authorization: <Authorization>', 'Accept: text/html'],
  ],
  [
    ['--name=value', 'DB_PASSWORD=pw', 'mode=fast', '--empty=', 'KEY=${KEY}'],
    ['--name=<name>', 'DB_PASSWORD=<DB_PASSWORD>', 'mode=fast', '--empty=', 'KEY=${KEY}'],
  ],
  [
    ['DB_URL=pg://u:pw@h', 'https://h?x=1', 'what?'],
    ['DB_URL=pg://<userinfo>@h', 'https://h?x=<x>', 'what?'],
  ],
  [
    ['--token', 7, 'plain'],
    ['--token', '<value>', 'plain'],
  ],
])('redacts the arguments %j', (args, shown) => {
  // Compares the whole list, as arguments are masked one for one. The same "abc" is hidden after
  // --api-key and kept after --verbose.
  expect(redactArgs(args, mask)).toEqual(shown);
});

it.each([
  ['addresses', () => redactUrlDeep('?'.repeat(200_000), mask)],
  ['arguments', () => redactArgs([`//${'a'.repeat(200_000)}`, `${'a-'.repeat(100_000)}!`], mask)],
])('takes no time for hostile %s', (_case, redact) => {
  const start = performance.now();
  redact();
  // Inputs of 200,000 characters take linear work far less than this, while a pattern that
  // backtracks quadratically would exceed it.
  expect(performance.now() - start).toBeLessThan(500);
});

describe('a configuration', () => {
  // The "secret" beside mcpServers checks that unknown fields at the top are left out too.
  const config = (server: unknown) => JSON.stringify({ mcpServers: { demo: server }, other: 'secret' });

  it('shows known fields only, and no value of a header or variable', () => {
    const shown = redactMcpConfig(
      config({
        cwd: '/srv',
        timeout: 30,
        apiKey: 'secret',
        command: 'run',
        disabled: 'yes',
        url: 'https://h/?key=secret',
        args: ['--key', 'secret'],
        alwaysAllow: ['read', 7],
        env: JSON.parse('{"__proto__":"secret","MODE":"${MODE}","EMPTY":"","N":7}'),
      }),
    );
    // The hidden values share one word, so this single check covers the address, the arguments,
    // the variables and the unknown fields.
    expect(shown).not.toContain('secret');
    // Checked in the text, since __proto__ in the object literal below would set a prototype and
    // not describe a field.
    expect(shown).toContain('"__proto__": "••••••"');
    expect(JSON.parse(shown ?? '').mcpServers.demo).toMatchObject({
      command: 'run',
      cwd: '/srv',
      timeout: 30,
      url: 'https://h/?key=REDACTED',
      args: ['--key', '••••••'],
      alwaysAllow: ['read'],
      env: { MODE: '${MODE}', EMPTY: '', N: '••••••' },
    });
    // Its value "yes" is no boolean, so the field is dropped.
    expect(Object.keys(JSON.parse(shown ?? '').mcpServers.demo)).not.toContain('disabled');
  });

  it.each(['no JSON', '[]', '{"servers":{}}', '{"mcpServers":[]}', config([]), config(null)])(
    'isn’t shown when it is %s',
    (text) => {
      expect(redactMcpConfig(text)).toBeUndefined();
    },
  );

  it('may be empty', () => {
    expect(redactMcpConfig(' ')).toBe(' ');
  });
});
// biome-ignore-end lint/suspicious/noTemplateCurlyInString: see above
