import { t } from '@/framework/text/i18n';
import { readMarket, writeMarket } from '../client/marketFailure';
import { type MarketQuery, type RequestScope, SCENE_CODE } from '../client/marketRequest';
import { withReviewInvalidation } from '../client/reviewChanges';
import { SpaceCache } from '../client/SpaceCache';
import { trackSkillView } from '../client/skillApi';
import { uploadFile } from '../client/upload';
import type { MarketPlugin, PluginDetail, WireCategory } from '../records/plugins';
import { type McpInput, type PluginUpsertBody, toPluginUpsert } from './connectorPackage';
import {
  type CategoryMaps,
  type McpDetail,
  type McpListItem,
  type McpTag,
  type McpTool,
  mapCategories,
  mapDetail,
  mapListItem,
} from './records';
import type { Transport } from './transport';

export type McpSort = 'comprehensive' | 'latest' | 'hottest';

export interface McpListQuery {
  keyword?: string;
  /** The category's name; empty for all. */
  category?: string;
  tags?: readonly string[];
  sort?: McpSort;
  /** Counts from 1. */
  page?: number;
  limit?: number;
}

/** A category that holds connectors, or the one for all of them. */
export interface McpCategoryOption {
  key: string;
  label: string;
  count: number;
}

export interface McpListResult {
  items: McpListItem[];
  total: number;
  /** The one for all first. */
  categories: McpCategoryOption[];
}

export const ALL_CATEGORIES = 'all';
const DEFAULT_PAGE_SIZE = 20;
const CONNECTORS = { scene_code: SCENE_CODE, plugin_type: 'connector' };
const WIRE_SORTS: Record<McpSort, string> = { comprehensive: 'comprehensive', latest: 'newest', hottest: 'installs' };

/** The connectors that the market offers the user. */
export function fetchMcpList(query: McpListQuery = {}, scope?: RequestScope): Promise<McpListResult> {
  return listConnectors(query, false, scope);
}

/** The user's own connectors, in every state. */
export function fetchMcpMine(query: McpListQuery = {}, scope?: RequestScope): Promise<McpListResult> {
  return listConnectors(query, true, scope);
}

async function listConnectors(query: McpListQuery, mine: boolean, scope?: RequestScope): Promise<McpListResult> {
  const { keyword = '', category = '', tags, sort = 'latest', page = 1, limit = 0 } = query;
  const reading = readCategories(scope);
  let categoryId: string | undefined;
  if (category !== '' && category !== ALL_CATEGORIES) {
    const known = await reading;
    categoryId = known.keyToId.get(category);
    if (categoryId === undefined) return { items: [], total: 0, categories: categoryOptions(known) };
  }

  const parameters: MarketQuery = {
    ...CONNECTORS,
    mode: mine ? 'mine' : undefined,
    q: keyword.trim() || undefined,
    sort: WIRE_SORTS[sort],
    tag: tags,
    page_size: limit > 0 ? limit : DEFAULT_PAGE_SIZE,
    page,
    category_id: categoryId,
  };
  const [reply, maps] = await Promise.all([
    readMarket<MarketPlugin[] | null>({ path: '/plugins', query: parameters, ...scope }),
    reading,
  ]);
  const items = (reply.data ?? []).map((plugin) => mapListItem(plugin, maps.idToKey));
  return { items, total: reply.pagination?.total ?? items.length, categories: categoryOptions(maps) };
}

function categoryOptions({ wire }: CategoryMaps): McpCategoryOption[] {
  const options = inOrder(wire).map(({ name, plugin_count: count = 0 }) => ({ key: name, label: name, count }));
  const count = options.reduce((sum, option) => sum + option.count, 0);
  const all = {
    key: ALL_CATEGORIES,
    // The locale may change while the list stands.
    get label() {
      return t('mcp.category.all');
    },
    count,
  };
  return [all, ...options.filter((option) => option.count > 0)];
}

const inOrder = (wire: readonly WireCategory[]): WireCategory[] =>
  wire.toSorted((a, b) => (a.sort_order ?? 0) - (b.sort_order ?? 0));

/** The names of all categories, those without connectors too. */
export async function listConnectorCategories(scope?: RequestScope): Promise<string[]> {
  return inOrder((await readCategories(scope)).wire).map(({ name }) => name);
}

async function readCategories(scope?: RequestScope): Promise<CategoryMaps> {
  const { data } = await readMarket<unknown>({ path: '/plugin_categories', query: CONNECTORS, ...scope });
  return mapCategories(Array.isArray(data) ? data : []);
}

const categoryCache = new SpaceCache<CategoryMaps>();

/** Read once while the user stays in a space. The counts are those of that time. */
function getConnectorCategoryMaps({ spaceId }: RequestScope = {}, fresh = false): Promise<CategoryMaps> {
  return categoryCache.get('', () => readCategories({ spaceId }), { fresh, spaceId });
}

/** The id of the category that a write names. One that isn't known may be new, so the names are read once more. */
async function resolveWriteCategory(key: string, scope?: RequestScope) {
  let maps = await getConnectorCategoryMaps(scope);
  if (key && !maps.keyToId.has(key)) maps = await getConnectorCategoryMaps(scope, true);
  const categoryId = key ? maps.keyToId.get(key) : undefined;
  if (categoryId === undefined) throw new Error(t('mcp.errors.invalidRequest'));
  return { categoryId, maps };
}

export async function fetchMcpDetail(pluginId: string, scope?: RequestScope): Promise<McpDetail> {
  const [plugin, maps] = await Promise.all([readPlugin(pluginId, scope), getConnectorCategoryMaps(scope)]);
  return mapDetail(plugin, maps.idToKey);
}

async function readPlugin(pluginId: string, scope?: RequestScope): Promise<MarketPlugin> {
  const query = { plugin_id: pluginId, include_relations: false };
  const { data } = await readMarket<PluginDetail>({ path: '/plugins/detail', query, ...scope });
  return data?.plugin as MarketPlugin;
}

/** Counts a view. That may fail unnoticed. */
export async function trackMcpView(pluginId: string): Promise<void> {
  await trackSkillView(pluginId).catch(() => {});
}

interface TagOptions extends RequestScope {
  limit?: number;
  /** Only tags of the user's own connectors. */
  mode?: 'mine' | 'all';
}

export async function fetchMcpTags(keyword = '', { limit = 0, mode, ...scope }: TagOptions = {}): Promise<McpTag[]> {
  const query = {
    ...CONNECTORS,
    q: keyword.trim() || undefined,
    limit: limit > 0 ? limit : undefined,
    mode: mode === 'mine' ? mode : undefined,
  };
  const { data } = await readMarket<unknown>({ path: '/plugin_tags', query, ...scope });
  return Array.isArray(data) ? data : [];
}

/** A server to ask for its tools. */
export type McpProbeRequest =
  | { transport: Exclude<Transport, 'stdio'>; url: string; headers: Record<string, string> }
  | { transport: 'stdio'; command: string; args: readonly string[]; env: Record<string, string> };

export interface McpProbeResult {
  /** False when the server didn't answer as it should, which is no failed request. */
  ok: boolean;
  tools: McpTool[];
  serverInfo?: unknown;
  error?: { code: string; message: string };
}

interface WireProbe {
  is_ok?: boolean;
  tools?: McpTool[] | null;
  server_info?: unknown;
  error?: McpProbeResult['error'];
}

/** Has the service ask a remote server for its tools. A local one it can't start. */
export async function probeMcpTools(request: McpProbeRequest, scope?: RequestScope): Promise<McpProbeResult> {
  if (request.transport === 'stdio') {
    const error = { code: 'command_not_found', message: 'stdio probe must run in the desktop client' };
    return { ok: false, tools: [], error };
  }
  const reply = await writeMarket<WireProbe>({ method: 'POST', path: '/mcps/_probe', body: request, ...scope });
  return { ok: reply.is_ok === true, tools: reply.tools ?? [], serverInfo: reply.server_info, error: reply.error };
}

/** Answers the new plugin's id. */
export async function createMcp(input: McpInput, scope?: RequestScope): Promise<{ id: string }> {
  const { categoryId } = await resolveWriteCategory(input.category, scope);
  return { id: (await storePlugin(toPluginUpsert(input, { categoryId }), scope)).plugin_id };
}

/** Merges the input into the connector as it is stored now. */
export async function updateMcp(pluginId: string, input: McpInput, scope?: RequestScope): Promise<McpDetail> {
  const [stored, { categoryId, maps }] = await Promise.all([
    readPlugin(pluginId, scope),
    resolveWriteCategory(input.category, scope),
  ]);
  return mapDetail(await storePlugin(toPluginUpsert(input, { categoryId, stored }), scope), maps.idToKey);
}

/** The content that an update would store, for a review request. Nothing is written, and the category stays as it is. */
export async function buildConnectorReviewContent(pluginId: string, input: McpInput, scope?: RequestScope) {
  const { plugin } = toPluginUpsert(input, { stored: await readPlugin(pluginId, scope) });
  return { manifestJson: plugin.manifest_json, pluginJson: plugin.plugin_json };
}

async function storePlugin(body: PluginUpsertBody, scope?: RequestScope): Promise<MarketPlugin> {
  return (await writeMarket<PluginDetail>({ method: 'POST', path: '/plugins/upsert', body, ...scope })).plugin;
}

export const deleteMcp = withReviewInvalidation(async (pluginId: string, scope?: RequestScope): Promise<void> => {
  await writeMarket({ method: 'POST', path: '/plugins/delete', body: { plugin_id: pluginId }, ...scope });
});

/** The largest picture that the service takes for an icon. */
export const ICON_MAX_BYTES = 2 * 1024 * 1024;
const ICON_TRANSFER_MS = 120_000;

interface IconTicket {
  presigned_url?: string;
  download_url?: string;
  headers?: Record<string, string> | null;
}

/** Stores a picture and answers its address, which is a connector's `icon`. */
export async function uploadMcpIcon(file: File, scope?: RequestScope): Promise<string> {
  const body = {
    file_name: file.name || 'icon',
    file_size: file.size,
    content_type: file.type || 'application/octet-stream',
  };
  const ticket = await writeMarket<IconTicket | null>({ method: 'POST', path: '/mcp_icon_uploads', body, ...scope });
  const { presigned_url: target = '', download_url: address = '', headers } = ticket ?? {};
  for (const url of [target, address]) assertSafeUploadURL(url);
  await uploadFile(target, file, { headers: headers ?? {}, timeout: ICON_TRANSFER_MS });
  return address;
}

/** Unencrypted addresses only on this machine. */
function assertSafeUploadURL(address: string): void {
  const url = URL.parse(address);
  const isLocal = url?.protocol === 'http:' && ['localhost', '127.0.0.1'].includes(url.hostname);
  if (url?.protocol !== 'https:' && !isLocal) throw new Error(t('mcp.create.iconUploadFailed'));
}
