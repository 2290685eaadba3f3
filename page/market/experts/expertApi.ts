/*
 * Reads and changes the experts and squads of the market, which the service stores as plugins, and
 * maps its records to what the pages show. An entry is fetched together with the category names of
 * its kind; its skills and members are then found through its relations, each with a read of its
 * own. Category lists are kept in a cache that the searches and details share. Changing the
 * visibility reads the stored entry first and sends all of it back.
 */
import { fetchWithinOrigin } from '@/framework/rest/fetchWithinOrigin';
import { type Bytes, readBounded } from '@/framework/rest/readBounded';
import { CODE_TEXTS, type CodeTexts, MarketReadError, readMarket, writeMarket } from '../client/marketFailure';
import {
  type MarketEnvelope,
  type MarketQuery,
  type MarketRequest,
  marketAddress,
  type RequestScope,
  SCENE_CODE,
  sessionHeaders,
} from '../client/marketRequest';
import { withReviewInvalidation } from '../client/reviewChanges';
import { SpaceCache } from '../client/SpaceCache';
import type { MarketPlugin, PluginDetail, WireCategory, WireRelation } from '../records/plugins';
import type { ReviewSnapshot } from '../records/reviews';
import type { Visibility } from '../records/vocabulary';
import {
  type ExpertDetail,
  type ExpertKind,
  type ExpertListItem,
  type ExpertSkill,
  mapExpert,
  mapExpertSkill,
  mapMember,
  mapSpec,
  mapTeam,
  type SquadDetail,
  type SquadMember,
} from './records';

export type ExpertSort = 'comprehensive' | 'latest' | 'installs';

export interface ExpertQuery {
  kind: ExpertKind;
  /** Only the user's own, in every state. */
  mine?: boolean;
  /**
   * Trimmed before it is sent; blank words count as none.
   */
  keyword?: string;
  /** The category's name; empty for all. */
  category?: string;
  tags?: readonly string[];
  /**
   * Without one, the order is left to the service.
   */
  sort?: ExpertSort;
  /** Counts from 1. */
  page?: number;
}

export interface ExpertPage {
  items: ExpertListItem[];
  /**
   * The service's count over all pages, or the number of items here when it gives none.
   */
  total: number;
}

/**
 * Sent with each search. ExpertsVM also reckons with it whether a page follows: of 101 experts,
 * page 1 covers 100, so there is a second page and no third.
 */
export const EXPERT_PAGE_SIZE = 100;

/** What the service's refusals of a change mean here. */
export const EXPERT_CODE_TEXTS: CodeTexts = { ...CODE_TEXTS, CONFLICT: 'mcp.errors.nameTaken' };

/**
 * Both kinds are plugins to the service, which tells them apart by this type.
 */
const typeOf = (kind: ExpertKind) => (kind === 'squad' ? 'expert_team' : 'expert');

/**
 * Lets a read be marked as optional, which readTarget does for what a relation points to.
 */
interface ReadScope extends RequestScope, Pick<MarketRequest, 'isOptional'> {}

/**
 * Every read here comes this way, apart from the download of a skill's files.
 */
function read<Data>(path: string, query: MarketQuery, scope?: ReadScope): Promise<MarketEnvelope<Data>> {
  return readMarket({ path, query, ...scope }, { knowsMissing: true });
}

/**
 * Callers know a category by its name, but the service filters by its id, so the name is looked up
 * first. One that stays unknown gives an empty page; searching without the filter instead would
 * list experts of every category.
 */
export async function listExperts(query: ExpertQuery, scope?: RequestScope): Promise<ExpertPage> {
  const { kind, mine, keyword = '', category = '', tags, sort, page = 1 } = query;
  const categoryId = category ? await findCategoryId(kind, category) : undefined;
  if (category && !categoryId) return { items: [], total: 0 };

  const parameters = {
    scene_code: SCENE_CODE,
    plugin_type: typeOf(kind),
    mode: mine ? 'mine' : undefined,
    q: keyword.trim() || undefined,
    tag: tags,
    sort: sort === 'latest' ? 'newest' : sort,
    page,
    page_size: EXPERT_PAGE_SIZE,
    category_id: categoryId,
  };
  // The categories are read without the scope: its signal belongs to this caller, while the answer
  // may be shared with others.
  const [{ data, pagination }, categories] = await Promise.all([
    read<MarketPlugin[] | null>('/plugins', parameters, scope),
    readCategories(kind),
  ]);
  const names = namesById(categories);
  // The answer can be null, which lists nothing.
  const items = (data ?? []).map((plugin) => mapExpert(plugin, names));
  return { items, total: pagination?.total ?? items.length };
}

/** A category that isn't known may be new, so the names are read once more. */
async function findCategoryId(kind: ExpertKind, category: string): Promise<string | undefined> {
  const isWanted = ({ name }: WireCategory) => name === category;
  const known = (await readCategories(kind)).find(isWanted);
  // The second read happens only when the first finds nothing, so a known name costs no further
  // request.
  return (known ?? (await readCategories(kind, { fresh: true })).find(isWanted))?.category_id;
}

/**
 * Kept by kind, since experts and squads have separate categories. Callers that ask at the same
 * time can share one request.
 */
const categoryCache = new SpaceCache<WireCategory[]>();

/**
 * With fresh, an answer that is already kept won't do. Anything but a list counts as no
 * categories, so callers can go through the result unchecked.
 */
function readCategories(kind: ExpertKind, options?: { fresh: boolean }): Promise<WireCategory[]> {
  const load = async () => {
    const query = { scene_code: SCENE_CODE, plugin_type: typeOf(kind) };
    const { data } = await read<unknown>('/plugin_categories', query);
    return Array.isArray(data) ? data : [];
  };
  return categoryCache.get(kind, load, options);
}

const namesById = (categories: readonly WireCategory[]) =>
  new Map(categories.map(({ category_id, name }) => [category_id, name]));

export interface ExpertCategory {
  name: string;
  count: number;
}

/** The categories that hold something now. */
export async function listExpertCategories(kind: ExpertKind): Promise<ExpertCategory[]> {
  // Counts change as experts come and go, so a kept answer won't do here. A category without a
  // count is taken as 0 and left out with the empty ones.
  const categories = await readCategories(kind, { fresh: true });
  return categories.map(({ name, plugin_count: count = 0 }) => ({ name, count })).filter(({ count }) => count > 0);
}

interface TagQuery extends Pick<ExpertQuery, 'kind' | 'mine' | 'keyword'> {}

/**
 * The words are trimmed as in listExperts. An answer that isn't a list gives no tags.
 */
export async function listExpertTags({ kind, mine, keyword = '' }: TagQuery, scope?: RequestScope): Promise<string[]> {
  const query = {
    plugin_type: typeOf(kind),
    scene_code: SCENE_CODE,
    mode: mine ? 'mine' : undefined,
    q: keyword.trim() || undefined,
  };
  const { data } = await read<{ name: string }[] | null>('/plugin_tags', query, scope);
  return Array.isArray(data) ? data.map(({ name }) => name) : [];
}

/**
 * The skills have to wait for the entry, whose relations name them. In the result, later parts win
 * over equal fields of earlier ones, and the kind is set last.
 */
export async function getExpert(id: string, scope?: RequestScope): Promise<ExpertDetail> {
  const { plugin, relations, item } = await readListed(id, 'agent', scope);
  return { ...item, ...mapSpec(plugin, await loadSkills(relations, scope)), kind: 'agent' };
}

/**
 * Each member is read with its own skills, so 3 members with 2 skills each take 1 + 3 + 6 = 10
 * reads of details. Only the members that are left reach mapTeam.
 */
export async function getSquad(id: string, scope?: RequestScope): Promise<SquadDetail> {
  const { plugin, relations, item } = await readListed(id, 'squad', scope);
  const members = await loadTargets(relations, 'expert_team_expert', (relation) => loadMember(relation, scope));
  return { ...item, ...mapTeam(plugin, members), members, kind: 'squad' };
}

/**
 * The entry and the names don't depend on each other and are read at once. The kind only chooses
 * the list of categories.
 */
async function readListed(id: string, kind: ExpertKind, scope?: RequestScope) {
  const [detail, categories] = await Promise.all([readDetail(id, scope), readCategories(kind)]);
  return { ...detail, item: mapExpert(detail.plugin, namesById(categories)) };
}

/**
 * A member that is gone rejects here and is left out by loadTargets of the squad. A missing skill
 * is left out one level below, so it doesn't cost the squad its member.
 */
async function loadMember(relation: WireRelation, scope?: RequestScope): Promise<SquadMember> {
  const { plugin, relations } = await readTarget(relation, scope);
  return mapMember(plugin, relation, await loadSkills(relations, scope));
}

/**
 * The last argument of readTarget is false because only the plugin of a skill is used, not its
 * relations.
 */
function loadSkills(relations: readonly WireRelation[], scope?: RequestScope): Promise<ExpertSkill[]> {
  return loadTargets(relations, 'expert_skill', async (relation) =>
    mapExpertSkill((await readTarget(relation, scope, false)).plugin),
  );
}

/** All at once, in the order of the relations. What was deleted meanwhile is left out; any other failure is one. */
async function loadTargets<Target>(
  relations: readonly WireRelation[],
  type: string,
  load: (relation: WireRelation) => Promise<Target>,
): Promise<Target[]> {
  // Sorting comes before the reads. The outcomes keep the order of their input, whichever answer
  // arrives first.
  const wanted = inOrder(relations).filter(({ relation_type }) => relation_type === type);
  // Promise.all would reject at the first failure, even if it only says that one target is gone.
  const outcomes = await Promise.allSettled(wanted.map(load));
  // An empty array drops its entry: found, notfound, found gives two targets. With a server
  // failure among them, that failure is thrown and nothing is returned.
  return outcomes.flatMap((outcome) => {
    if (outcome.status === 'fulfilled') return [outcome.value];
    if (outcome.reason instanceof MarketReadError && outcome.reason.kind === 'notfound') return [];
    throw outcome.reason;
  });
}

/**
 * Sorts a copy, so the relations that were read keep their order. One without a number counts as
 * 0, and equal numbers stay as they came.
 */
const inOrder = (relations: readonly WireRelation[]): WireRelation[] =>
  relations.toSorted((a, b) => (a.sort_order ?? 0) - (b.sort_order ?? 0));

/** Its deletion is no news: the relation stays. */
function readTarget({ target_plugin_id: id }: WireRelation, scope?: RequestScope, withRelations?: boolean) {
  // isOptional stands after the scope so that nothing in the scope can replace it.
  return readDetail(id, { ...scope, isOptional: true }, withRelations);
}

async function readDetail(id: string, scope?: ReadScope, withRelations = true): Promise<Required<PluginDetail>> {
  const query = { plugin_id: id, include_relations: withRelations };
  const { plugin, relations } = (await read<PluginDetail>('/plugins/detail', query, scope)).data as PluginDetail;
  // Callers can rely on a list, also when the answer has no relations or they weren't asked for.
  return { plugin, relations: relations ?? [] };
}

/** Writes everything back as it is stored, with only the visibility changed. */
export async function updateExpertVisibility(id: string, visibility: Visibility, scope?: RequestScope): Promise<void> {
  const { plugin: stored, relations } = await readDetail(id, scope);
  // An empty category goes out as undefined, not as an empty id. Tags, publisher and icon that
  // were never stored are sent as empty values.
  const plugin = {
    plugin_id: id,
    plugin_name: stored.plugin_name,
    plugin_type: stored.plugin_type,
    category_id: stored.category_id || undefined,
    tags: stored.tags ?? [],
    publisher: stored.publisher ?? '',
    icon: stored.icon ?? '',
    visibility,
    manifest_json: stored.manifest_json,
    plugin_json: stored.plugin_json,
  };
  const body = {
    plugin,
    relations: relations.map(({ relation_id, target_plugin_id, relation_type, sort_order, data }) => ({
      relation_id,
      target_plugin_id,
      relation_type,
      sort_order,
      data,
    })),
  };
  await writeMarket({ method: 'POST', path: '/plugins/upsert', body, ...scope }, EXPERT_CODE_TEXTS);
}

/** What is stored now, numbered afresh, for a review request. */
export async function loadExpertReviewSnapshot(id: string, scope?: RequestScope): Promise<ReviewSnapshot> {
  const { plugin, relations } = await readDetail(id, scope);
  // The numbers are positions after sorting: stored orders of 3, 3 and 8 become 0, 1 and 2.
  // Snapshots of the same relations are therefore equal even if the stored numbers have gaps.
  return {
    content: { manifestJson: plugin.manifest_json, pluginJson: plugin.plugin_json },
    relations: inOrder(relations).map((relation, sortOrder) => ({
      targetPluginId: relation.target_plugin_id,
      relationType: relation.relation_type,
      sortOrder,
      relationId: relation.relation_id,
      data: relation.data,
    })),
  };
}

/**
 * Refusals get the same texts as those of a change of visibility.
 */
export const deleteExpert = withReviewInvalidation(async (id: string, scope?: RequestScope): Promise<void> => {
  const body = { plugin_id: id };
  await writeMarket({ method: 'POST', path: '/plugins/delete', body, ...scope }, EXPERT_CODE_TEXTS);
});

/**
 * 20 MiB, which is 20,971,520 bytes: the bound that readBounded is given.
 */
const MAX_SKILL_PACKAGE_BYTES = 20 * 1024 * 1024;
/**
 * Half a minute, passed along beside the caller's own signal.
 */
const PACKAGE_FETCH_TIMEOUT_MS = 30_000;

/** The files of a skill as a zip archive. */
export function fetchSkillPackage(skillId: string, signal: AbortSignal): Promise<Bytes> {
  // The answer is an archive and not the JSON envelope that readMarket returns, so the address and
  // the session headers are put together here.
  const address = marketAddress({ path: '/plugins/download', query: { plugin_id: skillId } });
  const request = { signal, headers: sessionHeaders(), patience: PACKAGE_FETCH_TIMEOUT_MS };
  return readBounded(address, MAX_SKILL_PACKAGE_BYTES, request, fetchWithinOrigin);
}
