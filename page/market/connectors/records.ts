import { isJsonObject, type JsonObject } from '@/imClient/frames';
import { type ListedPlugin, mapListedPlugin } from '../parts/listedPlugin';
import type { MarketPlugin, WireCategory } from '../records/plugins';
import { jsonAttachment } from '../rules/attachments';
import { splitUserSupplied } from '../rules/secrets';
import { inferTransport, type Transport } from './transport';

/** A connector as lists and cards show it. */
export interface McpListItem extends ListedPlugin {
  slogan: string;
  toolCount: number;
  createdByBotUid?: string;
  updatedAt?: string;
}

export interface McpDetail extends McpListItem {
  quickStart: McpQuickStart;
  tools: McpTool[];
  usageExamples: string[];
  faqs: McpFaq[];
  notes: string[];
  createdAt?: string;
}

/** How to reach the connector's own server. */
export interface McpQuickStart {
  transport: Transport;
  serverName: string;
  /** The name that the publisher gave the server in configurations. */
  slug?: string;
  url?: string;
  command?: string;
  args?: string[];
  env?: Record<string, string>;
  /** The names whose value each user supplies. It is empty here. */
  envUserSupplied?: string[];
  headers?: Record<string, string>;
  headersUserSupplied?: string[];
}

/** Further fields that the server gave are kept. */
export interface McpTool extends JsonObject {
  name: string;
  description: string;
}

export interface McpFaq {
  question: string;
  answer: string;
}

export interface McpTag {
  name: string;
  count?: number;
}

/** The categories of a space, from name to id and back. */
export interface CategoryMaps {
  keyToId: ReadonlyMap<string, string>;
  idToKey: ReadonlyMap<string, string>;
  /** As they came. */
  wire: readonly WireCategory[];
}

export function mapCategories(wire: readonly WireCategory[]): CategoryMaps {
  return {
    keyToId: new Map(wire.map((category) => [category.name, category.category_id])),
    idToKey: new Map(wire.map((category) => [category.category_id, category.name])),
    wire,
  };
}

export function mapListItem(plugin: MarketPlugin, idToKey: CategoryMaps['idToKey']): McpListItem {
  return {
    ...mapListedPlugin(plugin, idToKey),
    slogan: textOf(plugin.manifest_json?.description) ?? '',
    toolCount: plugin.tool_count ?? 0,
    createdByBotUid: plugin.created_by_bot_id,
    updatedAt: plugin.updated_at,
  };
}

export function mapDetail(plugin: MarketPlugin, idToKey: CategoryMaps['idToKey']): McpDetail {
  const { plugin_json: content } = plugin;
  const list = (name: string) => listOf(jsonAttachment(content, `connector/${name}.json`));
  return {
    ...mapListItem(plugin, idToKey),
    quickStart: quickStartOf(plugin),
    tools: list('tools').filter(isJsonObject).map(toTool),
    usageExamples: list('examples').filter(isText),
    faqs: list('faqs').filter(isJsonObject).map(toFaq),
    notes: list('notes').filter(isText),
    createdAt: plugin.created_at,
  };
}

interface StoredServers {
  /** The connector's own one. */
  main?: JsonObject;
  mainKey: string;
  others: JsonObject;
}

/** The servers of a stored package. The connector's own is the one that the manifest names, else the first. */
export function storedServers({ plugin_json, manifest_json }: MarketPlugin): StoredServers {
  const stored = jsonAttachment(plugin_json, 'mcp.json');
  const servers = isJsonObject(stored) && isJsonObject(stored.mcpServers) ? stored.mcpServers : {};
  const named = manifest_json?.name;
  const mainKey = isText(named) && Object.hasOwn(servers, named) ? named : (Object.keys(servers)[0] ?? '');
  const { [mainKey]: main, ...others } = servers;
  return { main: isJsonObject(main) ? main : undefined, mainKey, others };
}

function quickStartOf(plugin: MarketPlugin): McpQuickStart {
  const { main = {}, mainKey } = storedServers(plugin);
  const env = splitUserSupplied(textsByName(main.env));
  const headers = splitUserSupplied(textsByName(main.headers));
  return {
    transport: inferTransport(main) ?? 'stdio',
    serverName: mainKey || (plugin.plugin_name ?? ''),
    slug: textOf(plugin.manifest_json?.name),
    url: textOf(main.url),
    command: textOf(main.command),
    args: Array.isArray(main.args) ? main.args.flatMap((argument) => textOf(argument) ?? []) : undefined,
    env: env.values,
    envUserSupplied: env.userSupplied,
    headers: headers.values,
    headersUserSupplied: headers.userSupplied,
  };
}

// A package can also be written by hand, so nothing in it is sure to have the right form.

const isText = (value: unknown): value is string => typeof value === 'string';

const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : []);

/** A number or a switch in a configuration means its text. */
function textOf(value: unknown): string | undefined {
  return isText(value) || typeof value === 'number' || typeof value === 'boolean' ? String(value) : undefined;
}

function textsByName(value: unknown): Record<string, string> {
  const entries = Object.entries(isJsonObject(value) ? value : {});
  return Object.fromEntries(entries.map(([name, member]) => [name, textOf(member) ?? '']));
}

const toTool = (tool: JsonObject): McpTool => ({
  ...tool,
  name: textOf(tool.name) ?? '',
  description: textOf(tool.description) ?? '',
});

const toFaq = ({ question, answer }: JsonObject): McpFaq => ({
  question: textOf(question) ?? '',
  answer: textOf(answer) ?? '',
});
