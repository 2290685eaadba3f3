// What the searches ask with and what they find, as the views know it. Times are Unix seconds unless said otherwise.
import type { Mention } from '@/imClient/contents';
import type { RichTextBlock } from '@/messages/text/richTextContent';

export type SearchSort = 'time_desc' | 'time_asc';
export type DatePreset = 'today' | 'last_7_days' | 'last_30_days';

export interface DateFilter {
  /** Which preset has set the two bounds. It isn't sent. */
  datePreset?: DatePreset;
  startAt?: number;
  /** The last second that is included. */
  endAt?: number;
}

export interface ChannelSearchFilters extends DateFilter {
  senderUids: string[];
  sort: SearchSort;
}

export interface SearchChannelOption {
  channelId: string;
  channelType: number;
  name?: string;
}

export interface GlobalSearchFilters extends ChannelSearchFilters {
  /** Only conversations that these users belong to. */
  memberUids: string[];
  channels: SearchChannelOption[];
  channelTypes: number[];
  contentTypes: number[];
  fileExts: string[];
  /** Bytes. */
  fileSizeMin?: number;
  fileSizeMax?: number;
}

export function defaultChannelSearchFilters(): ChannelSearchFilters {
  return { senderUids: [], sort: 'time_desc' };
}

export function defaultGlobalSearchFilters(): GlobalSearchFilters {
  const lists = { memberUids: [], channels: [], channelTypes: [], contentTypes: [], fileExts: [] };
  return { ...defaultChannelSearchFilters(), ...lists };
}

export type ChannelSearchTab = 'all' | 'message' | 'media' | 'file';
export type GlobalSearchTab = 'messages' | 'files';

interface PageQuery {
  /** As typed. */
  keyword: string;
  /** Absent for the first page. */
  cursor?: string;
  limit: number;
}

export interface ChannelSearchQuery extends PageQuery {
  channelId: string;
  channelType: number;
  tab: ChannelSearchTab;
  filters: ChannelSearchFilters;
}

export interface GlobalSearchQuery extends PageQuery {
  tab: GlobalSearchTab;
  filters: GlobalSearchFilters;
  signal?: AbortSignal;
}

export interface SearchPage<Item = SearchItem> {
  items: Item[];
  hasMore: boolean;
  nextCursor?: string;
}

export interface SearchSender {
  uid: string;
  name: string;
  avatarUrl?: string;
}

/** One hit, from whichever search. Its texts may hold the service's `<mark>` tags. */
export interface SearchItem {
  /** Unique only within a conversation; see `searchItemKey`. */
  id: string;
  messageId: string;
  messageSeq: number;
  channelId: string;
  channelType: number;
  senderUid: string;
  sender?: SearchSender;
  timestamp: number;
  kind: 'text' | 'quote' | 'merge_forward' | 'file' | 'image' | 'video';
  text?: string;
  matchReason?: string;
  richText?: SearchRichText;
  forward?: SearchForward;
  file?: SearchFile;
  media?: SearchMedia;
}

export interface SearchRichText {
  content: RichTextBlock[];
  plain?: string;
  mention?: Mention;
}

export interface SearchForward {
  title: string;
  innerMessages?: ForwardInnerMessage[];
  childCount?: number;
}

export interface ForwardInnerMessage {
  messageId: string;
  /** The content type. */
  type: number;
  text: string;
  senderUid?: string;
  senderName?: string;
  timestamp?: number;
}

/** Its addresses are the sender's: pass them through `resolveFileUrl`. */
export interface SearchFile {
  name: string;
  size: number;
  extension?: string;
  url: string;
  downloadUrl?: string;
  previewUrl?: string;
  nameHighlight?: string;
  contentSnippet?: string;
}

export interface SearchMedia {
  url?: string;
  previewUrl?: string;
  downloadUrl?: string;
  thumbUrl?: string;
  /** Seconds. */
  duration?: number;
  width?: number;
  height?: number;
  /** `2026-05`. */
  monthBucket?: string;
}

/** Tells hits apart across conversations. */
export function searchItemKey({ channelType, channelId, id }: SearchItem): string {
  return `${channelType}:${channelId}:${id}`;
}

export function canLocateChannelSearchItem({ messageSeq }: SearchItem): boolean {
  return Number.isFinite(messageSeq) && messageSeq > 0;
}

export interface DocSearchQuery {
  keyword: string;
  pageSize: number;
  cursor?: string;
  signal?: AbortSignal;
}

export interface DocSearchHit {
  docId: string;
  title?: string;
  docType?: string;
  /** With `<em>` tags. */
  highlight?: string;
  /** Milliseconds. */
  updatedAt: number | null;
}

export interface DocSearchResult {
  total: number;
  items: DocSearchHit[];
  nextCursor?: string;
}

export interface DriveSearchQuery {
  q: string;
  scope?: string;
  page_index?: number;
  page_size?: number;
  space_id?: string;
  filters?: { types: string[] };
}

export interface DriveSearchHit {
  file_id: number;
  space_id: string;
  /** "folder", "doc", or anything else for a stored file. */
  type?: string;
  /** The id of the document that a "doc" stands for. */
  ref_id?: string;
  name?: string;
  size?: number;
  doc_type?: string;
  owner_name?: string;
  updated_at?: string | number;
  space_name?: string;
  path?: string[];
  /** With `<mark>` tags. */
  highlights?: { name?: string[]; body?: string[] };
}

export interface DriveSearchResult {
  total: number;
  truncated: boolean;
  items: DriveSearchHit[];
}

export interface FileTypeCategory {
  key: string;
  label: string;
  exts: string[];
}
