// The records of the plugin service as they travel, for every kind of asset. The views' own records are made from them.

/** A plugin record. What it holds depends on the kind of plugin and on the request, so any field may be missing. */
export interface MarketPlugin {
  plugin_id: string;
  plugin_name?: string;
  plugin_type?: string;
  category_id?: string;
  /** A list of names, or a text that holds one. */
  tags?: unknown;
  /** The icon's address; `icon` is an address or the key of a stored file, of a connector also a short text. */
  icon_url?: string;
  icon?: string;
  /** The owner's shown name. */
  publisher?: string;
  owner_id?: string;
  creator_name?: string;
  created_by_type?: string;
  created_by_bot_id?: string;
  created_by_bot_name?: string;
  space_id?: string;
  visibility?: string;
  current_version?: string;
  listing_state?: string;
  display_status?: string;
  /** The open review request. */
  review_id?: string;
  view_count?: number;
  install_count?: number;
  download_count?: number;
  tool_count?: number;
  member_count?: number;
  created_at?: string;
  updated_at?: string;
  manifest_json?: PluginManifest | null;
  plugin_json?: PluginPackage;
}

export interface PluginManifest {
  name?: string;
  description?: string;
  examples?: unknown[];
  [member: string]: unknown;
}

export interface PluginPackage {
  attachments?: PluginAttachment[];
  [member: string]: unknown;
}

/** One file of a plugin's package: its text lies in `raw_content` ("raw") or at `storage_uri` ("storage"). */
export interface PluginAttachment {
  path: string;
  content_type: 'raw' | 'storage';
  mime_type?: string;
  raw_content?: string;
  storage_uri?: string;
  content_size?: number;
}

export interface WireRelation {
  relation_id?: string;
  target_plugin_id: string;
  target_plugin_type?: string;
  relation_type: string;
  sort_order?: number;
  data?: unknown;
}

/** The answer to `plugins/detail`, and without relations to everything that stores a plugin. */
export interface PluginDetail {
  plugin: MarketPlugin;
  relations?: WireRelation[];
}

export interface WireCategory {
  category_id: string;
  name: string;
  sort_order?: number;
  plugin_count?: number;
}
