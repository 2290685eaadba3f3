import { isJsonObject, type JsonObject } from '@/imClient/frames';
import type { MarketPlugin, WireRelation } from '../records/plugins';
import { normalizeTags } from '../records/skills';
import {
  type DisplayStatus,
  type ListingState,
  toDisplayStatus,
  toListingState,
  toVisibility,
  type Visibility,
} from '../records/vocabulary';
import { jsonAttachment, rawAttachment } from '../rules/attachments';
import { parseTeamAgentsMarkdown, type TeamAgentsSection } from './teamSection';

/** An expert is a single agent, a squad a team of experts. */
export type ExpertKind = 'agent' | 'squad';

/** What every view knows of an expert or a squad. */
export interface ExpertRef {
  id: string;
  kind: ExpertKind;
  name: string;
}

/** An expert or a squad as lists and cards show it. */
export interface ExpertListItem extends ExpertRef {
  /** A picture's address; most have none. */
  icon: string;
  summary: string;
  /** The category's name, by which it is also chosen; empty when there is none. */
  category: string;
  tags: string[];
  visibility: Visibility;
  listingState?: ListingState;
  displayStatus?: DisplayStatus;
  /** The open review request. */
  reviewId?: string;
  creatorName: string;
  createdByType: 'bot' | 'human';
  createdByBotName?: string;
  viewCount: number;
  installCount: number;
  version: string;
}

/** What an agent works with. */
export interface ExpertSpec {
  instruction: string;
  /** As stored, with whatever secrets are in it. Show it only through `redactMcpConfig`. */
  mcpConfig: string;
  skills: ExpertSkill[];
}

export interface ExpertDetail extends ExpertListItem, ExpertSpec {
  kind: 'agent';
}

export interface SquadDetail extends ExpertListItem, TeamAgentsSection {
  kind: 'squad';
  members: SquadMember[];
}

export interface SquadMember extends ExpertSpec {
  /** Tells the members of one squad apart. */
  key: string;
  name: string;
  role: string;
  isLeader: boolean;
}

export interface ExpertSkill {
  pluginId: string;
  name: string;
  /** There is a SKILL.md to read. */
  hasContent: boolean;
  /** There are files beside it, in a package. */
  canDownload: boolean;
}

export function mapExpert(plugin: MarketPlugin, categoryNames: ReadonlyMap<string, string>): ExpertListItem {
  return {
    id: plugin.plugin_id,
    kind: plugin.plugin_type === 'expert_team' ? 'squad' : 'agent',
    name: plugin.plugin_name ?? '',
    icon: plugin.icon_url || plugin.icon || '',
    summary: textOf(plugin.manifest_json?.description),
    category: categoryNames.get(plugin.category_id ?? '') ?? '',
    tags: normalizeTags(plugin.tags),
    visibility: toVisibility(plugin.visibility, 'space'),
    listingState: toListingState(plugin.listing_state),
    displayStatus: toDisplayStatus(plugin.display_status),
    reviewId: plugin.review_id || undefined,
    creatorName: plugin.creator_name ?? '',
    createdByType: plugin.created_by_type === 'bot' ? 'bot' : 'human',
    createdByBotName: plugin.created_by_bot_name,
    viewCount: plugin.view_count ?? 0,
    installCount: plugin.install_count ?? 0,
    version: plugin.current_version ?? '',
  };
}

export function mapSpec({ plugin_json: content }: MarketPlugin, skills: ExpertSkill[]): ExpertSpec {
  return {
    instruction: rawAttachment(content, 'AGENTS.md') ?? '',
    mcpConfig: rawAttachment(content, 'mcp.json') ?? '',
    skills,
  };
}

export function mapTeam({ plugin_json: content }: MarketPlugin, members: readonly SquadMember[]): TeamAgentsSection {
  const team = parseTeamAgentsMarkdown(rawAttachment(content, 'AGENTS.md') ?? '');
  return { ...team, leader: team.leader || (members.find(({ isLeader }) => isLeader)?.name ?? '') };
}

/** A member is an expert of its own. What the squad says of it goes before what the expert says of itself. */
export function mapMember(plugin: MarketPlugin, relation: WireRelation, skills: ExpertSkill[]): SquadMember {
  const inSquad = objectOf(relation.data);
  const byItself = objectOf(jsonAttachment(plugin.plugin_json, 'expert/context.json'));
  const role = inSquad.role ?? byItself.role;
  return {
    key: textOf(inSquad.member_key) || textOf(byItself.member_key) || relation.target_plugin_id,
    name: plugin.plugin_name ?? '',
    role: textOf(role),
    isLeader: Boolean(inSquad.is_leader ?? byItself.is_leader),
    ...mapSpec(plugin, skills),
  };
}

const REFERENCE_PATH = 'skill/ref.json';
const ARCHIVE_PATH = 'skill/package.zip';

/** A skill's files are stored as one archive, with a reference beside it, or one by one. */
export function mapExpertSkill(plugin: MarketPlugin): ExpertSkill {
  const { plugin_id: pluginId, plugin_name: name = '', plugin_json: content } = plugin;
  const files = content?.attachments ?? [];
  const hasReadme = rawAttachment(content, 'SKILL.md') !== undefined;
  if (!files.some(({ path }) => path === REFERENCE_PATH || path === ARCHIVE_PATH)) {
    return { pluginId, name, hasContent: hasReadme, canDownload: files.some(({ path }) => path !== 'SKILL.md') };
  }
  const reference = objectOf(jsonAttachment(content, REFERENCE_PATH));
  const isStored = files.some(({ path, content_type }) => path === ARCHIVE_PATH && content_type === 'storage');
  return {
    pluginId,
    name,
    hasContent: hasReadme || Boolean(reference.object_key),
    canDownload: isStored || Boolean(reference.zip_object_key || reference.file_url),
  };
}

const objectOf = (value: unknown): JsonObject => (isJsonObject(value) ? value : {});
const textOf = (value: unknown): string => (typeof value === 'string' ? value : '');
