import type { GlobalSearchDataSource } from '../service/dataSources';
import type { DriveSearchHit, DriveSearchQuery } from '../service/searchRecords';
import { SEARCH_PAGE_SIZE, SearchPager } from '../workspace/SearchPager';

const QUIET_MS = 250;

export const driveHitKey = ({ space_id, file_id }: DriveSearchHit) => `${space_id}:${file_id}`;

/** Folders can't be opened, so they aren't asked for. */
export function driveQuery(q: string, page_index: number, page_size: number): DriveSearchQuery {
  return { q, scope: 'all', filters: { types: ['blob', 'doc'] }, page_index, page_size };
}

/** The drive counts its pages, so the index of a page serves as its cursor. */
export class DrivePager extends SearchPager<DriveSearchHit> {
  /** The service says that it has left hits out. */
  truncated = false;

  #request?: AbortController;

  constructor() {
    super(driveHitKey, QUIET_MS);
  }

  find(keyword: string, dataSource: Pick<GlobalSearchDataSource, 'searchDrive'>): void {
    this.#request?.abort();
    this.#request = new AbortController();
    const { signal } = this.#request;
    this.start(async (cursor = '0') => {
      const index = Number(cursor);
      const { items, total, truncated } = await dataSource.searchDrive(
        driveQuery(keyword, index, SEARCH_PAGE_SIZE),
        signal,
      );
      if (!signal.aborted) this.truncated = truncated;
      const hasMore = items.length > 0 && (index + 1) * SEARCH_PAGE_SIZE < total;
      return { items, hasMore, nextCursor: String(index + 1) };
    });
  }

  override stop(): void {
    super.stop();
    this.#request?.abort();
  }
}
