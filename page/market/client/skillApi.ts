import { t } from '@/framework/text/i18n';
import type { PluginAttachment, PluginDetail, WireCategory } from '../records/plugins';
import {
  mapCategory,
  mapParseStatus,
  mapSkill,
  mapSkillDetail,
  mapVersion,
  normalizeTags,
  type ParseStatus,
  type Skill,
  type SkillCategory,
  type SkillTag,
  type SkillVersion,
  type WireParseTask,
  type WireVersion,
} from '../records/skills';
import type { Visibility } from '../records/vocabulary';
import { isSafeAttachmentPath } from '../rules/attachments';
import { type MarketQuery, type RequestScope, SCENE_CODE } from './marketRequest';
import { type CursorPage, cursorToPage, nextCursorOf } from './paging';
import { withReviewInvalidation } from './reviewChanges';
import { request, requestEnvelope, SkillMarketApiError } from './skillRequest';

export type SkillSort = 'comprehensive' | 'latest' | 'downloads';

export interface SkillQuery {
  q?: string;
  /** "all" stands for every category. */
  categoryId?: string;
  tags?: readonly string[];
  sort?: SkillSort;
  cursor?: string;
  limit?: number;
}

export interface SkillListScope extends RequestScope {
  /** "skill" when not given; "all" lists plugins of every kind. */
  pluginType?: string;
}

/** The fields of a skill that is being created or changed. */
export interface SkillInput {
  /** A package that the service has parsed. */
  parseTaskId?: string;
  name?: string;
  displayName?: string;
  description?: string;
  categoryId?: string;
  tags?: string[];
  visibility?: Visibility;
  version?: string;
  changelog?: string;
  /** The key of an uploaded icon, never an address. In an update the stored icon stays without it; "" removes it. */
  iconUrl?: string;
}

const SKILL_SCENE = { scene_code: SCENE_CODE, plugin_type: 'skill' };

export async function getCategories(scope?: RequestScope): Promise<SkillCategory[]> {
  const categories = await request<WireCategory[] | null>({ path: '/plugin_categories', query: SKILL_SCENE, ...scope });
  return (categories ?? []).map(mapCategory);
}

/** The skills that the user may see. */
export function getSkills(query: SkillQuery, scope?: SkillListScope): Promise<CursorPage<Skill>> {
  return listPlugins(query, false, scope);
}

/** The user's own skills, in every state. */
export function getMySkills(query: SkillQuery, scope?: SkillListScope): Promise<CursorPage<Skill>> {
  return listPlugins(query, true, scope);
}

async function listPlugins(
  query: SkillQuery,
  mine: boolean,
  { pluginType, ...scope }: SkillListScope = {},
): Promise<CursorPage<Skill>> {
  const description = { path: '/plugins', query: buildPluginListParams(query, mine, pluginType), ...scope };
  const { data, pagination } = await requestEnvelope<PluginDetail['plugin'][] | null>(description);
  const items = (data ?? []).map(mapSkill);
  const nextCursor = nextCursorOf(pagination, { page: cursorToPage(query.cursor), size: query.limit }, items.length);
  return { items, nextCursor: items.length > 0 ? nextCursor : null, total: pagination?.total ?? items.length };
}

function buildPluginListParams(query: SkillQuery, mine: boolean, pluginType = 'skill'): MarketQuery {
  const { q, categoryId, tags, sort, cursor, limit } = query;
  return {
    scene_code: SCENE_CODE,
    plugin_type: pluginType === 'all' ? undefined : pluginType,
    mode: mine ? 'mine' : undefined,
    q: q || undefined,
    category_id: categoryId && categoryId !== 'all' ? categoryId : undefined,
    tag: tags,
    sort: sort === 'latest' ? 'newest' : sort,
    page: cursorToPage(cursor),
    page_size: limit,
  };
}

interface TagScope extends RequestScope {
  /** Only tags of the user's own skills. */
  mine?: boolean;
}

/** Up to twenty tags that fit the text. */
export async function getSkillTags(text = '', { mine, ...scope }: TagScope = {}): Promise<SkillTag[]> {
  const query = { ...SKILL_SCENE, mode: mine ? 'mine' : undefined, q: text.trim() || undefined, limit: '20' };
  return (await request<SkillTag[] | null>({ path: '/plugin_tags', query, ...scope })) ?? [];
}

export async function getSkill(pluginId: string, scope?: RequestScope): Promise<Skill> {
  return mapSkillDetail((await readDetail(pluginId, scope)).plugin);
}

function readDetail(pluginId: string, scope?: RequestScope): Promise<PluginDetail> {
  const query = { plugin_id: pluginId, include_relations: false };
  return request({ path: '/plugins/detail', query, ...scope });
}

/** Counts a view of a plugin of any kind. Counting must not end the login, so a refusal is just a failure. */
export async function trackSkillView(pluginId: string): Promise<void> {
  const body = { resource_type: 'plugin', resource_id: pluginId, event_type: 'view' };
  await request({ method: 'POST', path: '/metrics/track', body, keepsLogin: true });
}

export async function getSkillMd(pluginId: string, scope?: RequestScope): Promise<string> {
  const query = { plugin_id: pluginId };
  const answer = await request<{ content?: string } | null>({
    path: '/plugins/skill_md',
    query,
    isOptional: true,
    ...scope,
  });
  return answer?.content ?? '';
}

export async function listVersions(pluginId: string, scope?: RequestScope): Promise<SkillVersion[]> {
  const query = { plugin_id: pluginId };
  const versions = await request<WireVersion[] | null>({ path: '/plugins/versions', query, ...scope });
  return (versions ?? []).map(mapVersion);
}

/** Makes a skill of a parsed package. */
export function createSkill(input: SkillInput, scope?: RequestScope): Promise<Skill> {
  return storePlugin('/plugins/import', importBody(input), scope);
}

/** Changes what the patch names. With a newly parsed package everything is replaced by the patch. */
export async function updateSkill(pluginId: string, patch: SkillInput, scope?: RequestScope): Promise<Skill> {
  if (patch.parseTaskId) return storePlugin('/plugins/import', importBody(patch, pluginId), scope);
  const { plugin: stored } = await readDetail(pluginId, scope);
  const manifest = stored.manifest_json ?? {};
  const pluginName = patch.displayName ?? stored.plugin_name ?? '';
  const tags = patch.tags ?? normalizeTags(stored.tags);
  const plugin = {
    plugin_id: pluginId,
    plugin_name: pluginName,
    plugin_type: 'skill',
    category_id: (patch.categoryId ?? stored.category_id) || undefined,
    tags,
    icon: patch.iconUrl ?? stored.icon ?? '',
    visibility: patch.visibility ?? stored.visibility,
    version: patch.version || undefined,
    manifest_json: {
      $schema: 'crewhall-plugin-manifest-2.0.json',
      plugin_name: pluginName,
      plugin_type: 'skill',
      name: patch.name ?? manifest.name ?? stored.plugin_name ?? '',
      description: patch.description ?? manifest.description ?? '',
      labels: tags,
      examples: manifest.examples ?? [],
    },
    plugin_json: {
      $schema: 'crewhall-plugin-package-2.0.json',
      attachments: (stored.plugin_json?.attachments ?? []).filter(isSentBack),
    },
  };
  return storePlugin('/plugins/upsert', { plugin, relations: [] }, scope);
}

/** The manifest is built afresh, and a stranger's path isn't passed on. */
const isSentBack = ({ path }: PluginAttachment) => path !== 'manifest.json' && isSafeAttachmentPath(path);

async function storePlugin(path: string, body: unknown, scope?: RequestScope): Promise<Skill> {
  const { plugin } = await request<PluginDetail>({ method: 'POST', path, body, ...scope });
  return mapSkillDetail(plugin);
}

export function importBody(input: SkillInput, pluginId?: string): Record<string, unknown> {
  const { displayName, name, categoryId, visibility = 'private', iconUrl } = input;
  return {
    parse_task_id: input.parseTaskId,
    plugin_id: pluginId,
    plugin_name: displayName || name,
    name,
    description: input.description,
    category_id: categoryId || undefined,
    tags: input.tags,
    visibility,
    version: input.version,
    changelog: input.changelog,
    icon: pluginId && iconUrl === undefined ? undefined : (iconUrl ?? ''),
  };
}

/** Deletes a plugin of any kind. */
export const deleteSkill = withReviewInvalidation(async (pluginId: string, scope?: RequestScope): Promise<void> => {
  await request({ method: 'POST', path: '/plugins/delete', body: { plugin_id: pluginId }, ...scope });
});

const PARSE_READS = 60;
const PARSE_WAIT_MS = 2000;

/** Starts reading an uploaded package. Answers the id of the task. */
export async function triggerParse(uploadId: string, scope?: RequestScope): Promise<string> {
  const path = `/skill_uploads/${encodeURIComponent(uploadId)}/parse`;
  const task = await request<{ skill_parse_task_id: string }>({ method: 'POST', path, ...scope });
  return task.skill_parse_task_id;
}

/** Waits for the end of a parse task, for two minutes at most. A failed task is a failure. */
export async function pollParse(taskId: string, scope?: RequestScope): Promise<ParseStatus> {
  const path = `/skill_parse_tasks/${encodeURIComponent(taskId)}`;
  for (let read = 1; read <= PARSE_READS; read++) {
    const status = mapParseStatus(await request<WireParseTask>({ path, ...scope }));
    if (status.status === 'success') return status;
    if (status.status === 'failed') throw parseFailure(status.error);
    if (read < PARSE_READS) await new Promise((resolve) => setTimeout(resolve, PARSE_WAIT_MS));
  }
  throw new SkillMarketApiError({ code: 'parse_timeout', message: t('skillMarket.errors.parseTimeout') });
}

function parseFailure(error: ParseStatus['error']): SkillMarketApiError {
  const { code, message } = error ?? { code: 'parse_failed', message: t('skillMarket.errors.parseFailed') };
  return new SkillMarketApiError({ code, message, details: error });
}
