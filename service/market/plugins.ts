import type { JsonObject } from '@/imClient/frames';
import { forbidden } from '../domain/Refusal';
import { findSpaceMember, getSpace, isInSpace, SpaceRole } from '../domain/spaces';
import type { Call } from '../http/api';
import type { Service } from '../service';
import { table } from '../store/table';
import { unknownPlugin } from './refusals';

export const PLUGIN_TYPES = ['skill', 'connector', 'expert', 'expert_team'] as const;
export type PluginType = (typeof PLUGIN_TYPES)[number];

export interface Relation {
  id: string;
  /** Stays when that plugin is deleted. */
  targetId: string;
  type: string;
  sortOrder: number;
  data?: JsonObject;
}

/** What a review request freezes and its approval puts in place. */
export interface Content {
  manifestJson: JsonObject;
  pluginJson: JsonObject;
  relations: Relation[];
}

interface ListedVersion {
  version: string;
  changelog: string;
  createdBy: string;
  createdAt: string;
}

export interface Plugin extends Content {
  id: string;
  type: PluginType;
  /** Empty, like the owner, for what the platform itself offers. */
  spaceId: string;
  ownerUid: string;
  /** The bot that published it for its owner. */
  botUid?: string;
  name: string;
  categoryId: string;
  tags: string[];
  /** The key of an uploaded picture, an address, or a short text such as an emoji. */
  icon: string;
  visibility: 'private' | 'space' | 'public' | 'system';
  listing: 'draft' | 'published' | 'delisted';
  delistReason?: string;
  version: string;
  changelog: string;
  /** What has been listed so far, the newest first. */
  versions: ListedVersion[];
  lastReviewId?: string;
  views: number;
  downloads: number;
  installs: number;
  createdAt: string;
  updatedAt: string;
}

export const plugins = table<Plugin>('marketPlugins');

/** Who asks, and in which space: both decide what there is to see. */
export type Viewer = Pick<Call, 'service' | 'uid' | 'spaceId' | 'origin'>;

export function viewerOf(call: Call): Viewer {
  if (!isInSpace(call.service, call.spaceId, call.uid)) throw forbidden();
  return call;
}

/** Only a space's owner and admins decide what it lists and which squads it runs. */
export function requireSpaceAdmin({ service, uid, spaceId }: Viewer): void {
  const role = findSpaceMember(getSpace(service, spaceId), uid)?.role ?? SpaceRole.member;
  if (role < SpaceRole.admin) throw forbidden().withDetails({ required_role: 'admin' });
}

const isPlatformWide = ({ visibility }: Plugin) => visibility === 'public' || visibility === 'system';

export function isOwn({ uid, spaceId }: Viewer, plugin: Plugin): boolean {
  return plugin.ownerUid === uid && plugin.spaceId === spaceId;
}

/** Whether the plugin is in the market that the caller sees. */
export function isOffered(viewer: Viewer, plugin: Plugin): boolean {
  if (plugin.listing !== 'published') return false;
  if (isPlatformWide(plugin) || isOwn(viewer, plugin)) return true;
  return plugin.spaceId === viewer.spaceId && plugin.visibility === 'space';
}

export function pluginsWhere(service: Service, test: (plugin: Plugin) => boolean): Plugin[] {
  return [...plugins(service).values()].filter(test);
}

function findPlugin(viewer: Viewer, id: string): Plugin | undefined {
  const plugin = plugins(viewer.service).get(id);
  return plugin && (isOffered(viewer, plugin) || isOwn(viewer, plugin)) ? plugin : undefined;
}

export function getPlugin(viewer: Viewer, id: string): Plugin {
  const plugin = findPlugin(viewer, id);
  if (!plugin) throw unknownPlugin();
  return plugin;
}

export function getOwnPlugin(viewer: Viewer, id: string): Plugin {
  const plugin = getPlugin(viewer, id);
  if (!isOwn(viewer, plugin)) throw forbidden();
  return plugin;
}
