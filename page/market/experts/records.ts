import { textOf } from '@/imClient/contents';
import { recordOf } from '@/messages/payload';
import { type ListedPlugin, mapListedPlugin } from '../parts/listedPlugin';
import type { MarketPlugin, WireRelation } from '../records/plugins';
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
export interface ExpertListItem extends ExpertRef, ListedPlugin {
  summary: string;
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
    ...mapListedPlugin(plugin, categoryNames),
    kind: plugin.plugin_type === 'expert_team' ? 'squad' : 'agent',
    summary: textOf(plugin.manifest_json?.description),
    // An imported one names its owner, too.
    createdByType: plugin.created_by_type === 'bot' ? 'bot' : 'human',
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
  const inSquad = recordOf(relation.data);
  const byItself = recordOf(jsonAttachment(plugin.plugin_json, 'expert/context.json'));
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
  const reference = recordOf(jsonAttachment(content, REFERENCE_PATH));
  const isStored = files.some(({ path, content_type }) => path === ARCHIVE_PATH && content_type === 'storage');
  return {
    pluginId,
    name,
    hasContent: hasReadme || Boolean(reference.object_key),
    canDownload: isStored || Boolean(reference.zip_object_key || reference.file_url),
  };
}
