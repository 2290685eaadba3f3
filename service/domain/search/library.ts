/*
 * Searches documents and drive entries by going through all of them on each call. Space and right
 * to read are checked before the keyword, so the totals count nothing that the user may not read.
 * Documents are paged by a cursor, drive entries by page number within a capped list.
 */
import { documents, mayRead } from '../documents';
import { type DriveEntry, driveEntries, mayReadEntry } from '../drive';
import { spaces } from '../spaces';
import { nameOf } from '../users';
import type { Keyword } from './keyword';
import type { Searcher } from './matches';
import { newestOnTop, pageAfter, topOf } from './order';

// The searches of documents and of the drive.

const MAX_DRIVE_HITS = 100;

/**
 * An empty spaceId lets things of every space pass.
 */
const isIn = (spaceId: string, thing: { spaceId: string }) => !spaceId || thing.spaceId === spaceId;

export function findDocuments({ service, uid, spaceId }: Searcher, keyword: Keyword, size: number, cursor: string) {
  const found = [...documents(service).values()]
    .filter((document) => isIn(spaceId, document) && !document.deleted && mayRead(document, uid))
    .filter(({ title, text }) => keyword.isIn(title) || keyword.isIn(text))
    .map((document) => ({ ...document, time: Date.parse(document.updatedAt) }));
  const { hits, nextCursor } = pageAfter(found, { order: newestOnTop, size, cursor });
  // Where only the title matches, the highlight is the unmarked beginning of the text.
  const items = hits.map(({ id, spaceId, kind, title, text, time }) => ({
    docId: id,
    spaceId,
    title,
    docType: kind,
    highlight: keyword.snippet(text, { tag: 'em' }),
    updatedAt: time,
  }));
  // The total counts all matches, not just those from the cursor on.
  return { total: found.length, items, nextCursor };
}

export function findDriveEntries(
  searcher: Searcher,
  keyword: Keyword,
  { types, pageIndex, size }: { types: string[]; pageIndex: number; size: number },
) {
  const { service, uid, spaceId } = searcher;
  const found = [...driveEntries(service).values()]
    .filter((entry) => isIn(spaceId, entry) && mayReadEntry(service, entry, uid))
    .filter((entry) => types.length === 0 || types.includes(entry.type))
    .filter((entry) => keyword.isIn(entry.name) || keyword.isIn(textOfEntry(searcher, entry)))
    .map((entry) => ({ entry, id: String(entry.id), time: Date.parse(entry.updatedAt) }));
  // The total is that of the capped list. With 130 entries found it is 100 and truncated is true;
  // at a size of 30, pageIndex 3 holds the last 10.
  const listed = topOf(found, MAX_DRIVE_HITS, newestOnTop);
  return {
    total: listed.length,
    truncated: found.length > listed.length,
    items: listed
      .slice(pageIndex * size, (pageIndex + 1) * size)
      .map(({ entry }) => driveHit(searcher, entry, keyword)),
  };
}

/**
 * The text of a linked document goes before the entry's own, even when it is empty; the entry's
 * text serves only where no such document is found.
 */
function textOfEntry({ service }: Searcher, { text = '', documentId = '' }: DriveEntry): string {
  return documents(service).get(documentId)?.text ?? text;
}

function driveHit(searcher: Searcher, entry: DriveEntry, keyword: Keyword) {
  const { service } = searcher;
  // An empty keyword would match every line, so it gives no highlights at all. The body arrives
  // split into lines, and three matching lines make three snippets.
  const marked = (texts: string[]) =>
    keyword.isEmpty ? [] : texts.filter((text) => keyword.isIn(text)).map((text) => keyword.snippet(text));
  return {
    file_id: entry.id,
    space_id: entry.spaceId,
    space_name: spaces(service).get(entry.spaceId)?.name,
    type: entry.type,
    ref_id: entry.documentId,
    doc_type: documents(service).get(entry.documentId ?? '')?.kind,
    name: entry.name,
    size: entry.size,
    path: entry.path,
    owner_name: nameOf(service, entry.ownerUid),
    updated_at: entry.updatedAt,
    highlights: { name: marked([entry.name]), body: marked(textOfEntry(searcher, entry).split('\n')) },
  };
}
