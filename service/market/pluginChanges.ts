/*
 * Creates, edits and deletes the plugins in the store. An edit first fetches its plugin with
 * `pluginToEdit`, then passes it to `savePlugin`, which reads and checks all fields before it
 * changes the stored object in place. A refusal therefore leaves the plugin as it was.
 */
import { Refusal } from '../domain/Refusal';
import { randomId } from '../domain/secrets';
import { isoTime } from '../domain/time';
import type { Fields } from '../http/Fields';
import { CATEGORIES } from './catalogue';
import {
  type Content,
  getOwnPlugin,
  type Plugin,
  type PluginType,
  plugins,
  pluginsWhere,
  type Viewer,
} from './plugins';
import { conflict, invalidInput } from './refusals';
import { cancelOpenReview, requireNoOpenReview } from './reviews';
import { recordVersion, versionToSave, versionToSubmit } from './versions';

const MAX_NAME_LENGTH = 100;
const MAX_TAG_LENGTH = 100;
const MAX_ICON_LENGTH = 2048;

export type NewPlugin = Pick<Plugin, 'spaceId' | 'ownerUid' | 'type' | 'name'> & Partial<Plugin>;

/** What a plugin is before anybody has said more: a private draft. */
export function newPlugin(fields: NewPlugin): Plugin {
  const now = isoTime();
  // `fields` is spread last, so what the caller gives wins over these defaults. The arrays and
  // objects are made anew on each call, so no two plugins share one.
  return {
    id: randomId(),
    categoryId: '',
    tags: [],
    icon: '',
    visibility: 'private',
    listing: 'draft',
    version: '1.0.0',
    changelog: '',
    versions: [],
    manifestJson: {},
    pluginJson: {},
    relations: [],
    views: 0,
    downloads: 0,
    installs: 0,
    createdAt: now,
    updatedAt: now,
    ...fields,
  };
}

/** The caller's plugin, if it may change now. What a space has listed changes only by an approved new version. */
export function pluginToEdit(viewer: Viewer, id: string): Plugin {
  const plugin = getOwnPlugin(viewer, id);
  requireNoOpenReview(viewer, plugin);
  // Only a listed plugin with visibility 'space' is held back. One that is listed but 'private'
  // passes, and its owner edits it directly.
  if (plugin.listing === 'published' && plugin.visibility === 'space') throw conflict('already_published');
  return plugin;
}

/** Stores what `fields` say about a new plugin or the `edited` one, with new content. All is checked before. */
export function savePlugin(
  viewer: Viewer,
  fields: Fields,
  { edited, type, content }: { edited: Plugin | undefined; type: PluginType; content: Content },
): Plugin {
  const { service, uid, spaceId } = viewer;
  const name = fields.text('plugin_name', MAX_NAME_LENGTH).trim();
  // A new plugin isn't in the table until the end of this method. Until then its defaults stand in
  // for what the fields leave out, such as the icon, visibility and version.
  const plugin = edited ?? newPlugin({ spaceId, ownerUid: uid, type, name });
  requireFreeName(viewer, plugin, name);
  const version = fields.optionalText('version');
  const changes = {
    name,
    categoryId: categoryIn(fields, type),
    tags: tagsIn(fields),
    icon: fields.optionalText('icon', MAX_ICON_LENGTH) ?? plugin.icon,
    visibility: visibilityIn(fields, plugin),
    version: edited ? versionToSave(plugin.version, version) : versionToSubmit('', version || plugin.version),
    changelog: fields.optionalText('changelog') || plugin.changelog,
    updatedAt: isoTime(),
    ...content,
  };

  // Must run before the assignment, after which both visibilities are equal. A listed 'private'
  // plugin that is saved as 'space' falls back to 'draft', so the space doesn't see it merely
  // because its owner changed a field.
  if (changes.visibility !== plugin.visibility && plugin.listing === 'published') plugin.listing = 'draft';
  Object.assign(plugin, changes);
  if (plugin.listing === 'published') recordVersion(plugin);
  plugins(service).set(plugin.id, plugin);
  return plugin;
}

export function deletePlugin(viewer: Viewer, id: string): void {
  const plugin = getOwnPlugin(viewer, id);
  cancelOpenReview(viewer.service, plugin);
  plugins(viewer.service).delete(plugin.id);
}

function requireFreeName({ service }: Viewer, plugin: Plugin, name: string): void {
  // Leaves out the plugin itself, so that saving under an unchanged name passes. The same name is
  // free in another type, space or owner's hands, and 'Notes' and 'notes' count as different.
  const isTaken = (other: Plugin) =>
    other.id !== plugin.id &&
    other.name === name &&
    (['type', 'ownerUid', 'spaceId'] as const).every((field) => other[field] === plugin[field]);
  if (pluginsWhere(service, isTaken).length)
    throw new Refusal(409, 'DUPLICATE', '你已有同名插件', 'You already have a plugin of this name.');
}

function categoryIn(fields: Fields, type: PluginType): string {
  // A missing or empty id means no category and skips the check; any other must belong to a
  // category of this very type.
  const id = fields.optionalText('category_id') ?? '';
  if (id && !CATEGORIES.some((category) => category.id === id && category.type === type))
    throw invalidInput('分类不存在', 'This category does not exist.');
  return id;
}

function tagsIn(fields: Fields): string[] {
  // Missing tags give an empty list, not the stored one, unlike a missing icon or changelog.
  // Duplicates collapse at the end: a, b, a becomes a, b.
  const tags = fields.has('tags') ? fields.texts('tags') : [];
  if (tags.some((tag) => tag.length > MAX_TAG_LENGTH)) throw invalidInput('标签过长', 'A tag is too long.');
  return [...new Set(tags)];
}

/** Only the platform offers a plugin to everybody; one that it has offered may stay so. */
function visibilityIn(fields: Fields, { visibility }: Plugin): Plugin['visibility'] {
  const wanted = fields.optionalText('visibility') ?? visibility;
  if (wanted === 'private' || wanted === 'space' || wanted === visibility) return wanted as Plugin['visibility'];
  throw invalidInput('可见范围有误', 'This visibility can’t be chosen.');
}
