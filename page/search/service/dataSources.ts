// What the search panels need from outside. Each panel is handed one of these.
import type {
  ChannelSearchQuery,
  DocSearchQuery,
  DocSearchResult,
  DriveSearchQuery,
  DriveSearchResult,
  FileTypeCategory,
  GlobalSearchQuery,
  SearchChannelOption,
  SearchPage,
  SearchSender,
} from './searchRecords';

/** Somebody unknown has the uid as name. Rows are memoised, so it must stay the same function. */
export type GetSender = (uid: string) => SearchSender;

export interface SenderSource {
  /** Those known so far, in the order in which they became known. */
  getSenders(): SearchSender[];
  getSender: GetSender;
  searchSenders(query: string): Promise<SearchSender[]>;
}

export interface ChannelSearchDataSource extends SenderSource {
  searchMessages(query: ChannelSearchQuery): Promise<SearchPage>;
}

export interface GlobalSearchDataSource extends SenderSource {
  getSelfUid(): string;
  searchChannels(query: string): Promise<SearchChannelOption[]>;
  getFileTypeCategories(): Promise<FileTypeCategory[]>;
  searchMessages(query: GlobalSearchQuery): Promise<SearchPage>;
  searchDocs(query: DocSearchQuery): Promise<DocSearchResult>;
  searchDrive(query: DriveSearchQuery, signal?: AbortSignal): Promise<DriveSearchResult>;
}
