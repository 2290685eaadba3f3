/*
 * Turns the plugin records of the market's service into the flat skill records that the views
 * show, and does the same for categories, versions and parse tasks. mapSkill fills what a list
 * needs and leaves the package fields blank; mapSkillDetail starts from its result and adds
 * SKILL.md and the package out of plugin_json. Most absent values become empty texts, zeros or the
 * default version, while an unknown listing or display state becomes undefined. Tags of plugins
 * and of parse results both pass through normalizeTags. Nothing here keeps state, so the functions
 * can be called in any order.
 */
import { t } from '@/framework/text/i18n';
import { parseForeignJson } from '@/imClient/foreignJson';
import { jsonAttachment, rawAttachment } from '../rules/attachments';
import type { MarketPlugin, PluginPackage, WireCategory } from './plugins';
import {
  type DisplayStatus,
  type ListingState,
  toDisplayStatus,
  toListingState,
  toVisibility,
  type Visibility,
} from './vocabulary';

/** A skill as the views show it. The list of all assets reads plugins of the other kinds into it, too. */
export interface Skill {
  id: string;
  /** The English name out of SKILL.md. */
  name: string;
  /**
   * The plugin's own name, empty where none is sent. The name above prefers the manifest's and
   * falls back to this one.
   */
  displayName: string;
  description: string;
  categoryId: string;
  tags: string[];
  ownerId?: string;
  ownerName: string;
  /**
   * Falls back to the publisher, so it equals ownerName when no creator is sent.
   */
  creatorName: string;
  spaceId: string;
  /**
   * Kept as it came, so it can hold a kind that this client doesn't know.
   */
  pluginType?: string;
  /**
   * An unknown or absent value is read as private, the narrowest one.
   */
  visibility: Visibility;
  version: string;
  /** SKILL.md as stored with the plugin. This and the four fields of the package are filled in a detail only. */
  readmeContent: string;
  fileName: string;
  /**
   * A storage URI, an object key or a URL, whichever the package offers first. Empty for an
   * unpacked package, which has no single file to point to.
   */
  fileUrl: string;
  fileSize: number;
  /**
   * Comes only out of the package's reference, so an unpacked package has none.
   */
  fileSha256?: string;
  iconUrl: string;
  viewCount: number;
  installCount: number;
  downloadCount: number;
  /**
   * Undefined both for an absent and for an unknown state.
   */
  listingState?: ListingState;
  displayStatus?: DisplayStatus;
  reviewId?: string;
  /**
   * As sent, or empty when absent, so check it before it is parsed as a date.
   */
  createdAt: string;
  updatedAt: string;
}

export interface SkillCategory {
  id: string;
  name: string;
  sortOrder: number;
  skillCount: number;
}

export interface SkillTag {
  name: string;
}

export interface SkillVersion {
  id: string;
  version: string;
  changelog: string;
  createdAt: string;
}

/** The state of a parse task. Any status but "success" and "failed" means that it still runs. */
export interface ParseStatus {
  status: string;
  /**
   * Set only for "success", and only if the service sent a result with it.
   */
  result?: ParseResult;
  error?: { code: string; message: string };
}

export interface ParseResult {
  name: string;
  description: string;
  tags: string[];
  version: string;
  /** Whether the package itself names its version; the service sends none otherwise. */
  hasOwnVersion: boolean;
  readmeContent: string;
  fileName: string;
  fileSize: number;
  fileSha256: string;
}

/**
 * Taken for a plugin or a package without a version. For a parsed package, hasOwnVersion tells the
 * two cases apart.
 */
const DEFAULT_VERSION = '1.0.0';

/**
 * Where "||" stands, an empty text gives way to the next source as well: a manifest name of ""
 * with the plugin name "Notes" gives "Notes". Where "??" stands, only an absent value is replaced,
 * so a count of 0 stays as it is.
 */
export function mapSkill(plugin: MarketPlugin): Skill {
  // A plugin may come without a manifest; the empty object keeps the reads below from throwing.
  const manifest = plugin.manifest_json ?? {};
  return {
    id: plugin.plugin_id,
    name: manifest.name || plugin.plugin_name || '',
    displayName: plugin.plugin_name ?? '',
    description: manifest.description ?? '',
    categoryId: plugin.category_id ?? '',
    tags: normalizeTags(plugin.tags),
    ownerId: plugin.owner_id,
    ownerName: plugin.publisher ?? '',
    creatorName: plugin.creator_name || plugin.publisher || '',
    spaceId: plugin.space_id ?? '',
    pluginType: plugin.plugin_type,
    visibility: toVisibility(plugin.visibility, 'private'),
    version: plugin.current_version || DEFAULT_VERSION,
    readmeContent: '',
    fileName: '',
    fileUrl: '',
    fileSize: 0,
    iconUrl: plugin.icon_url || plugin.icon || '',
    viewCount: plugin.view_count ?? 0,
    installCount: plugin.install_count ?? 0,
    downloadCount: plugin.download_count ?? 0,
    listingState: toListingState(plugin.listing_state),
    displayStatus: toDisplayStatus(plugin.display_status),
    reviewId: plugin.review_id || undefined,
    createdAt: plugin.created_at ?? '',
    updatedAt: plugin.updated_at ?? '',
  };
}

export function mapSkillDetail(plugin: MarketPlugin): Skill {
  const skill = mapSkill(plugin);
  const content = plugin.plugin_json;
  // The order counts: the later fields replace the blanks that mapSkill put in. With the skill
  // spread last, its blanks would win.
  return { ...skill, readmeContent: rawAttachment(content, 'SKILL.md') ?? '', ...readPackage(skill.name, content) };
}

/**
 * Either of these two paths among the attachments marks a package that is stored as a whole.
 */
const REFERENCE_PATH = 'skill/ref.json';
const ARCHIVE_PATH = 'skill/package.zip';

/**
 * Parsed JSON is only cast to this type, not checked, so every field is optional.
 */
interface PackageReference {
  file_name?: string;
  zip_object_key?: string;
  file_url?: string;
  file_size?: number;
  file_sha256?: string;
}

type PackageFields = Pick<Skill, 'fileName' | 'fileUrl' | 'fileSize' | 'fileSha256'>;

/** A package is stored as a whole, with a reference beside it, or unpacked into attachments. */
function readPackage(name: string, content: PluginPackage | undefined): PackageFields {
  const attachments = content?.attachments ?? [];
  if (attachments.some(({ path }) => path === REFERENCE_PATH || path === ARCHIVE_PATH)) {
    // Without a readable reference, the empty object leaves the archive's own data to answer.
    const reference = (jsonAttachment(content, REFERENCE_PATH) ?? {}) as PackageReference;
    // An entry at the archive's path counts as the archive only if its content is kept in storage.
    // With another content type it still selects this branch, but gives no name, address or size.
    const archive = attachments.find(({ path, content_type }) => path === ARCHIVE_PATH && content_type === 'storage');
    // The reference names the file, while the archive's own URI goes before the addresses in the
    // reference. "||" passes over a size of 0 too: a file_size of 0 beside a content_size of 2048
    // gives 2048.
    return {
      fileName: reference.file_name || (archive ? 'skill.zip' : ''),
      fileUrl: archive?.storage_uri || reference.zip_object_key || reference.file_url || '',
      fileSize: reference.file_size || archive?.content_size || 0,
      fileSha256: reference.file_sha256,
    };
  }
  // For a skill "demo" with SKILL.md of size 100 and notes.txt of size 50, this gives "demo.zip"
  // and 150. With SKILL.md alone the file name is empty, yet the size is still 100. An attachment
  // without a size counts as 0.
  return {
    fileName: attachments.some(({ path }) => path !== 'SKILL.md') ? `${name}.zip` : '',
    fileUrl: '',
    fileSize: attachments.reduce((size, attachment) => size + (attachment.content_size ?? 0), 0),
  };
}

/**
 * The service's order is kept by position, counted from 0: the first category gets the sort order
 * 1.
 */
export function mapCategory(category: WireCategory, position: number): SkillCategory {
  return {
    id: category.category_id,
    name: category.name,
    sortOrder: position + 1,
    skillCount: category.plugin_count ?? 0,
  };
}

export interface WireVersion {
  version_id: string;
  version: string;
  changelog?: string;
  created_at?: string;
}

export function mapVersion(version: WireVersion): SkillVersion {
  return {
    id: version.version_id,
    version: version.version,
    changelog: version.changelog ?? '',
    createdAt: version.created_at ?? '',
  };
}

/**
 * Result and error can be null as well as absent. Tags are unknown since their form varies;
 * normalizeTags sorts that out.
 */
export interface WireParseTask {
  status: string;
  result?: {
    name: string;
    description?: string;
    tags?: unknown;
    version?: string;
    readme_content?: string;
    file_name?: string;
    file_size?: number;
    file_sha256?: string;
  } | null;
  error?: { code?: string; message?: string } | null;
}

export function mapParseStatus({ status, result, error }: WireParseTask): ParseStatus {
  if (status === 'success' && result) {
    return {
      status,
      result: {
        name: result.name,
        description: result.description ?? '',
        tags: normalizeTags(result.tags),
        version: result.version ?? DEFAULT_VERSION,
        hasOwnVersion: Boolean(result.version),
        readmeContent: result.readme_content ?? '',
        fileName: result.file_name ?? '',
        fileSize: result.file_size ?? 0,
        fileSha256: result.file_sha256 ?? '',
      },
    };
  }
  // A running task ends here, and so does a finished one that lacks its result or its error.
  // Callers then get the bare status and must not count on the other two fields.
  if (status !== 'failed' || !error) return { status };
  // The default code covers an absent one only, while an empty message is replaced by the
  // translated text as well.
  const { code = 'unknown', message } = error;
  return { status, error: { code, message: message || t('skillMarket.errors.parseFailed') } };
}

/** Tags come as a list, as a text that holds a JSON list, or as one plain text. */
export function normalizeTags(value: unknown): string[] {
  // Drops what isn't a text and keeps the rest untouched, duplicates and empty texts included:
  // ["a", 7, ""] becomes ["a", ""].
  if (Array.isArray(value)) return value.filter((tag) => typeof tag === 'string');
  if (typeof value !== 'string') return [];
  const text = value.trim();
  try {
    const parsed: unknown = parseForeignJson(text);
    // Goes one level deep only, since a list is answered by the first line. JSON that is no list,
    // such as 7, falls through and becomes the tag "7".
    if (Array.isArray(parsed)) return normalizeTags(parsed);
  } catch {
    // A plain text is one tag.
  }
  // A blank text means no tags, not one empty tag.
  return text ? [text] : [];
}

/** What the platform publishes names no person. */
export function isPlatformPublishedSkill({ visibility }: Pick<Skill, 'visibility'>): boolean {
  return visibility === 'public' || visibility === 'system';
}
