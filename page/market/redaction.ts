// Takes the secrets out of a server's configuration before it is shown: what stands in an address, an argument, an
// environment variable or a header may be somebody's key.
import { parseForeignJson } from '@/imClient/foreignJson';
import { isJsonObject, type JsonObject } from '@/imClient/frames';
import { isPlaceholder, isSecretKey } from './rules/secrets';

/** Answers what stands in the place of the value of that name. */
export type Mask = (name: string) => string;

const MASK = '••••••';
const OPAQUE_VALUE: Mask = () => MASK;
const OPAQUE_URL: Mask = () => 'REDACTED';

/** Masks the fragment, the parameters and the login in an address. Placeholders stay. */
export function redactUrlDeep(url: string, mask: Mask): string {
  if (isPlaceholder(url)) return url;
  const [address = ''] = url.split('#', 1);
  const fragment = url.slice(address.length);
  const shown = address
    .replace(/([?&])([^=&]*)(?:=([^&]*))?/g, (parameter, separator: string, name: string, value?: string) =>
      value === undefined || isPlaceholder(decode(value)) ? parameter : `${separator}${name}=${mask(decode(name))}`,
    )
    // A password may hold an "@" itself, so the last one counts.
    .replace(/^((?:[a-z][a-z0-9+.-]*:)*\/\/)[^/?]*@/i, (_login, start: string) => `${start}${mask('userinfo')}@`);
  return shown + (fragment.length > 1 ? `#${mask('fragment')}` : fragment);
}

function decode(text: string): string {
  try {
    return decodeURIComponent(text);
  } catch {
    return text;
  }
}

/** The next argument after one of these is a header or a variable with its value. */
const VALUE_INJECT_FLAGS = ['--header', '-H', '--headers', '--env', '-e'];

const FLAG = /^--?([\w.-]+)$/;
const ASSIGNMENT = /^([\w.-]+)=(.*)$/s;
const HEADER_PAIR = /^([A-Za-z][A-Za-z0-9-]*): ?(.+)$/s;

/** Masks what the arguments of a command give away, one for one. */
export function redactArgs(args: readonly unknown[], mask: Mask): string[] {
  /** The flag before, if it takes a secret. */
  let flag: string | undefined;
  return args.map((argument) => {
    const before = flag;
    flag = undefined;
    if (typeof argument !== 'string') return mask('value');
    if (before !== undefined) return redactFlagValue(before, argument, mask);
    const [, name = ''] = FLAG.exec(argument) ?? [];
    if (isSecretKey(name) || VALUE_INJECT_FLAGS.includes(argument)) flag = argument;
    return redactArgument(argument, mask);
  });
}

function redactFlagValue(flag: string, value: string, mask: Mask): string {
  if (isPlaceholder(value)) return value;
  // Only here does a name come first: a key given to "--token" can itself end in "=".
  const pair = VALUE_INJECT_FLAGS.includes(flag) ? redactPair(value, mask) : undefined;
  return pair ?? mask(flag.replace(/^--?/, ''));
}

/** A variable or a header with its value. Undefined for anything else. */
function redactPair(text: string, mask: Mask): string | undefined {
  const [, variable, value] = ASSIGNMENT.exec(text) ?? [];
  if (variable && value) return isPlaceholder(value) ? text : `${variable}=${mask(variable)}`;
  const [, header, content = ''] = HEADER_PAIR.exec(text) ?? [];
  if (header) return isPlaceholder(content) ? text : `${header}: ${mask(header)}`;
  return undefined;
}

function redactArgument(argument: string, mask: Mask): string {
  const [, name, value = ''] = ASSIGNMENT.exec(argument) ?? [];
  if (name) {
    const isSecret = name.startsWith('-') || isSecretKey(name);
    if (!isSecret) return `${name}=${redactText(value, mask)}`;
    return value === '' || isPlaceholder(value) ? argument : `${name}=${mask(name.replace(/^--?/, ''))}`;
  }
  const [, header = ''] = HEADER_PAIR.exec(argument) ?? [];
  if (isSecretKey(header)) return redactPair(argument, mask) ?? argument;
  return redactText(argument, mask);
}

/** A value that isn't secret by its name can still be an address with a login in it. */
export function redactText(text: string, mask: Mask): string {
  return /:\/\/|^\/\/|\?/.test(text) ? redactUrlDeep(text, mask) : text;
}

/**
 * An MCP configuration as JSON with every secret masked and every unknown field left out. Undefined when it isn't
 * built as expected, since it could then not be shown safely.
 */
export function redactMcpConfig(text: string): string | undefined {
  if (!text.trim()) return text;
  const servers = serversIn(text);
  const entries = Object.entries(servers ?? {});
  if (!servers || !entries.every((entry): entry is [string, JsonObject] => isJsonObject(entry[1]))) return undefined;
  const mcpServers = Object.fromEntries(entries.map(([name, server]) => [name, redactServer(server)]));
  return JSON.stringify({ mcpServers }, null, 2);
}

function serversIn(text: string): JsonObject | undefined {
  try {
    const config: unknown = parseForeignJson(text);
    return isJsonObject(config) && isJsonObject(config.mcpServers) ? config.mcpServers : undefined;
  } catch {
    return undefined;
  }
}

const texts = (value: unknown) => (Array.isArray(value) ? value.filter((item) => typeof item === 'string') : undefined);
const ofType = (type: string) => (value: unknown) => (typeof value === type ? value : undefined);

/** The fields that are shown, in this order. One of an unexpected type is left out. */
const SHOWN_FIELDS: Record<string, (value: unknown) => unknown> = {
  type: ofType('string'),
  transport: ofType('string'),
  command: ofType('string'),
  cwd: ofType('string'),
  disabled: ofType('boolean'),
  timeout: ofType('number'),
  url: (value) => (typeof value === 'string' ? redactUrlDeep(value, OPAQUE_URL) : undefined),
  args: (value) => (Array.isArray(value) ? redactArgs(value, OPAQUE_VALUE) : undefined),
  autoApprove: texts,
  alwaysAllow: texts,
  env: maskValues,
  headers: maskValues,
};

function redactServer(server: JsonObject): JsonObject {
  return Object.fromEntries(Object.entries(SHOWN_FIELDS).map(([name, show]) => [name, show(server[name])]));
}

function maskValues(values: unknown): JsonObject | undefined {
  if (!isJsonObject(values)) return undefined;
  return Object.fromEntries(Object.entries(values).map(([name, value]) => [name, maskValue(value)]));
}

function maskValue(value: unknown): unknown {
  return value === '' || (typeof value === 'string' && isPlaceholder(value)) ? value : MASK;
}
