/*
 * Turns stored plugins, relations and versions into the records that the routes answer, with their
 * snake_case names. The names of people and bots, the review state and the picture's address are
 * looked up on each call, so a record shows them as they are now. The detail record builds on the
 * list record, so a field added to the latter appears in both.
 */
import { downloadUrl, keyOfAddress, objects } from '../domain/objects';
import { nameOf } from '../domain/users';
import type { Service } from '../service';
import { jsonIn } from './attachments';
import { type Plugin, plugins, type Relation, type Viewer } from './plugins';
import { displayStatusOf, openReviewOf } from './reviewStates';

const PLATFORM_NAME = 'Zuno';

/** Where a page finds the picture now; nothing for a short text. The service may have moved since it was uploaded. */
export function iconAddress({ service, origin }: Viewer, icon: string): string {
  // Tries the icon as a key itself, then the key within an address. A stored picture thus gets an
  // address at the present origin even if the icon holds an older one.
  const key = [icon, keyOfAddress(icon)].find((candidate) => candidate && objects(service).has(candidate));
  if (key) return downloadUrl(origin, key);
  // An address that leads to no stored object is passed on as it is; an emoji gives an empty
  // string.
  return /^https?:/.test(icon) ? icon : '';
}

export function pluginRecord(viewer: Viewer, plugin: Plugin) {
  const { service } = viewer;
  const { type, botUid, manifestJson } = plugin;
  // An empty owner marks a plugin of the platform, which has no user to look up.
  const publisher = plugin.ownerUid ? nameOf(service, plugin.ownerUid) : PLATFORM_NAME;
  return {
    plugin_id: plugin.id,
    plugin_name: plugin.name,
    plugin_type: type,
    category_id: plugin.categoryId,
    tags: plugin.tags,
    icon: plugin.icon,
    icon_url: iconAddress(viewer, plugin.icon),
    publisher,
    owner_id: plugin.ownerUid,
    // A skill names its bot here, beside the person as the publisher; the other kinds have fields for the bot.
    creator_name: type === 'skill' && botUid ? nameOf(service, botUid) : publisher,
    created_by_type: botUid ? 'bot' : 'human',
    created_by_bot_id: botUid,
    created_by_bot_name: botUid && nameOf(service, botUid),
    space_id: plugin.spaceId,
    visibility: plugin.visibility,
    current_version: plugin.version,
    listing_state: plugin.listing,
    display_status: displayStatusOf(service, plugin),
    delist_reason: plugin.delistReason,
    review_id: openReviewOf(service, plugin)?.id,
    view_count: plugin.views,
    install_count: plugin.installs,
    download_count: plugin.downloads,
    tool_count: type === 'connector' ? toolCountOf(plugin) : undefined,
    member_count: type === 'expert_team' ? membersOf(service, plugin).length : undefined,
    created_at: plugin.createdAt,
    updated_at: plugin.updatedAt,
    manifest_json: manifestJson,
  };
}

export function pluginDetail(viewer: Viewer, plugin: Plugin) {
  // Lists leave `plugin_json` out; only the detail carries it beside the manifest.
  return { ...pluginRecord(viewer, plugin), plugin_json: plugin.pluginJson };
}

function toolCountOf(plugin: Plugin): number {
  // Missing tools, or JSON that is no array, count as 0.
  const tools = jsonIn(plugin, 'connector/tools.json');
  return Array.isArray(tools) ? tools.length : 0;
}

/** The experts of a squad that are still there. */
export function membersOf(service: Service, squad: Plugin): Plugin[] {
  // Keeps the order of the relations and doesn't look at `sortOrder`. An expert that two relations
  // name appears twice, and so counts twice in `member_count`.
  return squad.relations
    .filter(({ type }) => type === 'expert_team_expert')
    .flatMap(({ targetId }) => plugins(service).get(targetId) ?? []);
}

export function relationRecord({ id, targetId, type, sortOrder, data }: Relation) {
  return { relation_id: id, target_plugin_id: targetId, relation_type: type, sort_order: sortOrder, data };
}

export function versionRecords({ id, versions }: Plugin) {
  // The newest comes first, so ids count from the end: three versions get the suffixes 3, 2, 1. A
  // fourth at the front gets 4, and the older ones keep theirs.
  return versions.map(({ version, changelog, createdBy, createdAt }, index) => ({
    version_id: `${id}-${versions.length - index}`,
    plugin_id: id,
    version,
    changelog,
    created_by: createdBy,
    created_at: createdAt,
  }));
}
