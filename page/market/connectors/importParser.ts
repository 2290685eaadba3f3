// Reads a server's configuration that the user pastes. Of its secrets only the names are taken.
import type { TextKey } from '@/framework/text/i18n';
import { isJsonObject, type JsonObject } from '@/imClient/frames';
import { slugifyServerName } from '../rules/slug';
import { inferTransport, type Transport } from './transport';

type ImportWarning = Extract<TextKey, `mcp.create.import.warning.${string}`>;
type ImportError = Extract<TextKey, `mcp.create.import.error.${string}`>;
type ReasonOf<Key> = Key extends `mcp.create.import.error.${infer Reason}` ? Reason : never;
type ErrorReason = ReasonOf<ImportError>;

/** What a snippet says; a field that it lacks is absent. */
export interface ImportedServerFields {
  name?: string;
  slug?: string;
  transport?: Transport;
  command?: string;
  args?: string[];
  envKeys?: string[];
  url?: string;
  headerKeys?: string[];
}

export interface ImportResult {
  /** Empty with an error. */
  fields: ImportedServerFields;
  warnings: ImportWarning[];
  error?: ImportError;
}

/** JSON as it was before its way over a page or a chat, which put a fence around it and invisible signs between its words. */
export const asJson = (pasted: string) =>
  pasted
    .replace(/("(?:[^"\\]|\\.)*"?)|[\s\p{DI}]/gu, (_, text = ' ') => text)
    .trim()
    .replace(/^``` ?\w*(?!\w)(.*)```$/s, '$1');

/** Takes a map of servers under `mcpServers`, a single server, or a map of servers that stands alone. */
export function parseImportJSON(pasted: string): ImportResult {
  const json = asJson(pasted);
  if (!json) return failed('empty');
  let document: unknown;
  try {
    document = JSON.parse(json);
  } catch {
    return failed('invalidJson');
  }
  if (!isJsonObject(document)) return failed('notObject');

  if (Object.hasOwn(document, 'mcpServers')) {
    const { mcpServers } = document;
    if (!isJsonObject(mcpServers)) return failed('mcpServersInvalid');
    return readFirst(Object.entries(mcpServers), 'mcpServersEmpty');
  }
  if (SERVER_MEMBERS.some((name) => Object.hasOwn(document, name))) {
    const { fields, warnings } = readServer(document);
    const isServer = fields.name ?? fields.command ?? fields.url;
    return isServer ? { fields, warnings } : failed('noRecognizedFields');
  }
  const servers = Object.entries(document).filter(([, value]) => isServerLike(value));
  return readFirst(servers, 'unknownFormat');
}

const SERVER_MEMBERS = ['command', 'url', 'name', 'transport'];

const failed = (reason: ErrorReason): ImportResult => ({
  fields: {},
  warnings: [],
  error: `mcp.create.import.error.${reason}`,
});

function isServerLike(value: unknown): boolean {
  return isJsonObject(value) && Boolean(filledText(value.url) ?? filledText(value.command));
}

function readFirst(servers: [name: string, server: unknown][], errorWhenNone: ErrorReason): ImportResult {
  const [first, ...others] = servers;
  if (!first) return failed(errorWhenNone);
  const [key, server] = first;
  if (!isJsonObject(server)) return failed('serverConfigInvalid');
  const { fields, warnings } = readServer(server);
  return {
    fields: { name: key, ...fields, slug: slugifyServerName(key) },
    warnings: others.length > 0 ? ['mcp.create.import.warning.multipleServers', ...warnings] : warnings,
  };
}

function readServer(server: JsonObject): Pick<ImportResult, 'fields' | 'warnings'> {
  const fields: ImportedServerFields = {
    name: filledText(server.name),
    transport: inferTransport(server),
    command: filledText(server.command),
    args: Array.isArray(server.args) ? server.args.flatMap(toArgument) : undefined,
    envKeys: namesIn(server.env),
    url: filledText(server.url),
    headerKeys: namesIn(server.headers),
  };
  const warnings: ImportWarning[] = [];
  if (hasRealValue(server.env)) warnings.push('mcp.create.import.warning.envValuesDropped');
  if (hasRealValue(server.headers)) warnings.push('mcp.create.import.warning.headerValuesDropped');
  const present = Object.entries(fields).filter(([, value]) => value !== undefined);
  return { fields: Object.fromEntries(present), warnings };
}

function filledText(value: unknown): string | undefined {
  return typeof value === 'string' && value.trim() ? value.trim() : undefined;
}

function toArgument(value: unknown): string[] {
  if (typeof value === 'string') return value.trim() ? [value] : [];
  return typeof value === 'number' || typeof value === 'boolean' ? [String(value)] : [];
}

function namesIn(value: unknown): string[] | undefined {
  const names = isJsonObject(value) ? Object.keys(value) : [];
  return names.length > 0 ? names : undefined;
}

/** Whether the user loses a value that they may have to look up again. */
function hasRealValue(value: unknown): boolean {
  const values = isJsonObject(value) ? Object.values(value) : [];
  return values.some((text) => typeof text === 'string' && !isPlaceholderValue(text));
}

/** What documentation writes where a secret belongs. */
const PLACEHOLDERS = [
  /^$/,
  /^<.*>$/s,
  /^\$\{.*\}$/s,
  /^your[-_\s]/i,
  // The usual beginnings of API keys and tokens, without a value
  /^(sk|pk|xoxb|ghp)[-_]?x{3,}$/i,
  /<[A-Z_][A-Z0-9_]*>/,
];

function isPlaceholderValue(value: string): boolean {
  const text = value.trim();
  return PLACEHOLDERS.some((pattern) => pattern.test(text));
}
