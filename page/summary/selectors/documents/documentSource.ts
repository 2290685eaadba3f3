// The documents that a summary can read: those that the user may open, the newest first, or the user's own.
import { ZERuv } from '@/framework/app/ZERuv';
import { isJsonObject } from '@/imClient/frames';
import { plausibleMillis } from '@/search/service/searchDates';
import type { SearchPage } from '@/search/service/searchRecords';
import { type DocSearchItem, SUPPORTED_DOC_TYPES } from './documentRecords';

export type DocumentListSource = 'recent' | 'mine';

const PAGE_SIZE = 50;

/** The recent ones go by the service's cursors, the user's own by page numbers, which then are the cursor. */
export async function listDocuments(
  source: DocumentListSource,
  keyword: string,
  cursor?: string,
): Promise<SearchPage<DocSearchItem>> {
  const common = { pageSize: PAGE_SIZE, type: SUPPORTED_DOC_TYPES, q: keyword.trim() || undefined };
  if (source === 'recent') {
    const { items, nextCursor } = readList(await ZERuv.apiClient.get('docs/recent', { param: { ...common, cursor } }));
    const hasMore = typeof nextCursor === 'string' && nextCursor !== '' && nextCursor !== cursor;
    return { items: toDocuments(items), hasMore, nextCursor: hasMore ? nextCursor : undefined };
  }
  const page = Number(cursor ?? 1);
  const param = { ...common, owner: 'me', page, sort: 'updatedAt:desc' };
  const { items, total } = readList(await ZERuv.apiClient.get('docs', { param }));
  // A service that gives no total has more for as long as its pages are full.
  const hasMore = isCount(total) ? page * PAGE_SIZE < total : items.length >= PAGE_SIZE;
  return { items: toDocuments(items), hasMore, nextCursor: hasMore ? String(page + 1) : undefined };
}

const isCount = (value: unknown): value is number => Number.isSafeInteger(value) && Number(value) >= 0;

function readList(reply: unknown): Record<string, unknown> & { items: unknown[] } {
  if (!isJsonObject(reply) || !Array.isArray(reply.items)) throw new Error('Invalid document list response');
  return { ...reply, items: reply.items };
}

function toDocuments(records: unknown[]): DocSearchItem[] {
  return records.map(toDocSearchItem).filter((document) => document !== undefined);
}

/** Nothing for a record that is no document, or of a kind that a summary can't read. */
function toDocSearchItem(record: unknown): DocSearchItem | undefined {
  if (!isJsonObject(record)) return undefined;
  const { docId, title, docType = 'doc', updatedAt, spaceId } = record;
  const type = SUPPORTED_DOC_TYPES.find((supported) => supported === docType);
  if (!isFilledText(docId) || !type) return undefined;
  return {
    docId,
    title: isFilledText(title) ? title : docId,
    docType: type,
    updatedAt: toUpdatedAtMillis(updatedAt),
    ...(typeof spaceId === 'string' && { spaceId }),
  };
}

const isFilledText = (value: unknown): value is string => typeof value === 'string' && value.trim() !== '';

function toUpdatedAtMillis(value: unknown): number | null {
  const isDateText = isFilledText(value) && !Number.isFinite(Number(value));
  return plausibleMillis(isDateText ? Date.parse(value) : value);
}
