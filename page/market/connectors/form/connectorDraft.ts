// What the connector form holds while it is filled in, and every rule on the way to a stored connector.
import { cutText } from '@/framework/format/cutText';
import { t } from '@/framework/text/i18n';
import type { ChosenVisibility } from '../../parts/VisibilityField';
import { isSecretKey } from '../../rules/secrets';
import { slugifyServerName } from '../../rules/slug';
import type { McpProbeRequest } from '../connectorApi';
import type { McpInput } from '../connectorPackage';
import { type ConnectorFormValues, detailToForm, EMPTY } from '../formValues';
import type { ImportedServerFields } from '../importParser';
import type { McpDetail, McpTool } from '../records';
import { isRemote } from '../transport';
import { entriesFromWire, entriesToWire, type KvEntry } from './kvEntries';
import { validateMcpTags } from './tagRules';

type Steps = ['basics', 'connection', 'docs'];
export type Step = Steps[number];
export const STEPS: Steps = ['basics', 'connection', 'docs'];

/** In UTF-16 units, as the fields count. A value that was stored longer may be opened but not saved. */
export const MAXLEN = {
  name: 64,
  slogan: 200,
  url: 2048,
  command: 256,
  arg: 512,
  headerKey: 128,
  headerValue: 1024,
  toolName: 64,
  text: 500,
} as const;

type MapFields = 'env' | 'envUserSupplied' | 'headers' | 'headersUserSupplied';

export interface ConnectorDraft extends Omit<ConnectorFormValues, MapFields> {
  /** What `argsText` began with. They count until it changes, since an argument may hold line breaks or be blank. */
  args: string[];
  /** One argument a line. */
  argsText: string;
  envRows: readonly KvEntry[];
  headerRows: readonly KvEntry[];
  /** Until the user types a slug it follows the name. */
  isSlugTyped: boolean;
}

export function draftOf(detail?: McpDetail): ConnectorDraft {
  const { env, envUserSupplied, headers, headersUserSupplied, ...values } = detail ? detailToForm(detail) : EMPTY;
  return {
    ...values,
    visibility: declaredVisibilityOf(detail),
    argsText: values.args.join('\n'),
    envRows: entriesFromWire(env, envUserSupplied),
    headerRows: entriesFromWire(headers, headersUserSupplied),
    isSlugTyped: values.slug !== '',
  };
}

/**
 * What may be stored outside the form: a secret can stand in any field that says how the server is reached. Whatever of
 * that isn't as the service has it comes back empty, or the old connection would pass for the new one. So does the field
 * beside it that has to be filled in: nobody would be asked for an argument that is missing.
 */
export function withoutConnection(draft: ConnectorDraft, stored: ConnectorDraft) {
  const { url, command, args, argsText, envRows, headerRows, ...rest } = draft;
  const hasOtherArgs = argsText !== stored.argsText;
  const hasOtherEnv = isOther(envRows, stored.envRows);
  const hasOtherHeaders = isOther(headerRows, stored.headerRows);
  return {
    ...rest,
    ...((url !== stored.url || hasOtherHeaders) && { url: '' }),
    ...((command !== stored.command || hasOtherArgs || hasOtherEnv) && { command: '' }),
    ...(hasOtherArgs && { argsText: '' }),
    ...(hasOtherEnv && { envRows: withoutValues(stored.envRows) }),
    ...(hasOtherHeaders && { headerRows: withoutValues(stored.headerRows) }),
  };
}

type Rows = readonly KvEntry[];
const isOther = (rows: Rows, stored: Rows) => JSON.stringify(rows) !== JSON.stringify(stored);
const withoutValues = (rows: Rows) => rows.map((row) => ({ ...row, value: '' }));

/** Nothing for a connector that the platform publishes: the user can't choose that. */
function declaredVisibilityOf(detail: Pick<McpDetail, 'visibility'> | undefined): ChosenVisibility | undefined {
  if (!detail) return 'private';
  return detail.visibility === 'private' || detail.visibility === 'space' ? detail.visibility : undefined;
}

export function withName(draft: ConnectorDraft, name: string): ConnectorDraft {
  return { ...draft, name, slug: draft.isSlugTyped ? draft.slug : slugifyServerName(name) };
}

/** Keeps only what a slug may hold. Hyphens at the ends stay while one types. */
export function withSlug(draft: ConnectorDraft, typed: string): ConnectorDraft {
  const slug = typed
    .toLowerCase()
    .replace(/\s+/g, '-')
    .replace(/[^a-z0-9-]/g, '')
    .replace(/-+/g, '-');
  return { ...draft, slug, isSlugTyped: true };
}

function argumentsOf({ args, argsText }: Pick<ConnectorDraft, 'args' | 'argsText'>): string[] {
  return argsText === args.join('\n') ? args : argumentLines(argsText);
}

const argumentLines = (argsText: string): string[] =>
  argsText
    .split(/\r?\n/)
    .map((line) => line.trim())
    .filter(Boolean);

/** What a pasted configuration would fill in. It never replaces what the user has typed. */
export function planImport(draft: ConnectorDraft, fields: ImportedServerFields) {
  const { name, slug, transport, command, args = [], envKeys = [], url, headerKeys = [] } = fields;
  const patch: Partial<ConnectorDraft> = {};
  let count = 0;
  function take(applies: boolean, change: Partial<ConnectorDraft>): void {
    if (!applies) return;
    count++;
    Object.assign(patch, change);
  }
  const isBlank = (text: string) => text.trim() === '';
  const reachesRemote = isRemote(transport ?? draft.transport);

  if (name) take(isBlank(draft.name), { name: cutText(name, MAXLEN.name) });
  if (slug) take(!draft.isSlugTyped && isBlank(draft.slug), { slug: slug.slice(0, MAXLEN.name), isSlugTyped: true });
  if (transport) take(transport !== draft.transport, { transport });
  if (command) take(isBlank(draft.command), { command: command.slice(0, MAXLEN.command) });
  take(args.length > 0 && isBlank(draft.argsText), { args, argsText: args.join('\n') });
  if (url) take(isBlank(draft.url), { url: url.slice(0, MAXLEN.url) });
  take(envKeys.length > 0 && draft.envRows.length === 0 && !reachesRemote, { envRows: envKeys.map(namedEntry) });
  take(headerKeys.length > 0 && draft.headerRows.length === 0 && reachesRemote, {
    headerRows: headerKeys.map(namedEntry),
  });
  return { patch, count };
}

const namedEntry = (key: string): KvEntry => ({ key, value: '', userSupplied: isSecretKey(key) });

export interface Problem {
  text: string;
  /** Where the user can mend it. */
  step: Step;
}

/** The first thing that keeps the connector from being saved. A new version keeps its category, or goes without one. */
export function findProblem(draft: ConnectorDraft, isNewVersion = false): Problem | undefined {
  const basics = (text: string): Problem => ({ text, step: 'basics' });
  const connection = (text: string): Problem => ({ text, step: 'connection' });

  const tagProblem = validateMcpTags(draft.tags);
  if (tagProblem) return basics(tagProblem);
  if (!draft.name.trim()) return basics(t('mcp.create.nameRequired'));
  if (!isNewVersion && !draft.category.trim()) return basics(t('mcp.create.categoryRequired'));

  if (isRemote(draft.transport)) {
    if (!draft.url.trim()) return connection(t('mcp.create.urlRequired'));
    const text = tooLongEntry(draft.headerRows);
    return text ? connection(text) : undefined;
  }
  if (!draft.command.trim()) return connection(t('mcp.create.commandRequired'));
  if (argumentLines(draft.argsText).some((argument) => argument.length > MAXLEN.arg)) {
    return connection(t('mcp.create.argTooLong', { values: { max: MAXLEN.arg } }));
  }
  const text = tooLongEntry(draft.envRows);
  return text ? connection(text) : undefined;
}

function tooLongEntry(entries: readonly KvEntry[]): string | undefined {
  for (const { key, value } of entries) {
    const name = key.trim();
    if (!name) continue;
    if (name.length > MAXLEN.headerKey) {
      return t('mcp.create.headerKeyTooLong', { values: { max: MAXLEN.headerKey } });
    }
    if (value.length > MAXLEN.headerValue) {
      return t('mcp.create.headerValueTooLong', { values: { max: MAXLEN.headerValue } });
    }
  }
  return undefined;
}

/** Without a new icon the stored one stays, unless the user has removed it. */
export function toInput(draft: ConnectorDraft, newIcon: string | undefined): McpInput {
  const { argsText, envRows, headerRows, isSlugTyped, ...values } = draft;
  const env = entriesToWire(envRows);
  const headers = entriesToWire(headerRows);
  return {
    ...values,
    icon: newIcon ?? (draft.icon ? undefined : ''),
    slug: slugifyServerName(draft.slug.trim() || draft.name),
    args: argumentsOf(draft),
    env: env.values,
    envUserSupplied: env.userSupplied,
    headers: headers.values,
    headersUserSupplied: headers.userSupplied,
    tools: draft.tools.filter((tool) => tool.name.trim() !== ''),
  };
}

export function toProbeRequest(draft: ConnectorDraft): McpProbeRequest {
  const { transport, url, command } = draft;
  return transport === 'stdio'
    ? { transport, command, args: argumentsOf(draft), env: entriesToWire(draft.envRows).values }
    : { transport, url, headers: entriesToWire(draft.headerRows).values };
}

/** Tools as a server tells of them, with descriptions that the form can hold. */
export function takeProbedTools(tools: readonly McpTool[]): { tools: McpTool[]; cut: number } {
  return {
    tools: tools.map((tool) => ({ ...tool, description: clampToolDescription(tool.description) })),
    cut: tools.filter(({ description }) => (description?.length ?? 0) > MAXLEN.text).length,
  };
}

/** A server may leave the description out, or send null. */
function clampToolDescription(description: string | null | undefined): string {
  const text = description ?? '';
  return text.length > MAXLEN.text ? `${cutText(text, MAXLEN.text - 1)}…` : text;
}
