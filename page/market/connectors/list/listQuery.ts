import { isShellDocument } from '@/framework/desktop/shellDocument';

/** The filters that stand in the window's address, so that a reload or a link keeps them. */
export interface ListFilters {
  keyword: string;
  /** The category's name; empty for all. */
  category: string;
  tags: readonly string[];
}

export function parseMcpListQuery(search: string): ListFilters {
  const query = new URLSearchParams(search);
  return { keyword: query.get('keyword') ?? '', category: query.get('category') ?? '', tags: query.getAll('tag') };
}

/** The address's query with these filters after whatever else stands in it. */
export function serializeMcpListQuery({ keyword, category, tags }: ListFilters, search: string): string {
  const query = new URLSearchParams(search);
  for (const name of ['keyword', 'category', 'tag', 'created_by_type']) query.delete(name);
  if (keyword.trim()) query.set('keyword', keyword.trim());
  if (category) query.set('category', category);
  for (const tag of tags) query.append('tag', tag);
  return query.toString();
}

// The shell's document stays the same from page to page, and its address isn't shown: another list would take over
// the filters of this one.

export function readAddressFilters(): ListFilters {
  return parseMcpListQuery(isShellDocument() ? '' : location.search);
}

export function writeAddressFilters(filters: ListFilters): void {
  if (isShellDocument()) return;
  const { pathname, search, hash } = location;
  const query = serializeMcpListQuery(filters, search);
  const address = pathname + (query && `?${query}`) + hash;
  if (address !== pathname + search + hash) history.replaceState(history.state, '', address);
}
