/*
 * Serves two document lists and fills the store with generated documents. Both lists go through
 * one filter that checks the switch, space, keyword and kinds and puts the newest first; they
 * differ in whose documents they admit and in how they page. The recent list takes what the caller
 * may read and continues from a cursor, while the other takes what the caller owns and cuts out
 * numbered pages.
 */
import { isSwitchedOn } from '../../domain/appConfig';
import { type Document, documents, mayRead } from '../../domain/documents';
import { forbidden, invalid } from '../../domain/Refusal';
import { Keyword } from '../../domain/search/keyword';
import { newestOnTop, pageAfter } from '../../domain/search/order';
import { isoTime } from '../../domain/time';
import type { Api, Call } from '../../http/api';
import type { Service } from '../../service';
import { nextNumber } from '../../store/table';

const MAX_PAGE_SIZE = 100;
const DEFAULT_PAGE_SIZE = 50;
const MAX_ADDED = 10_000;

/** Of these kinds and with this word in the title, the newest first. */
function documentsWanted({ service, spaceId, query }: Call, isWanted: (document: Document) => boolean) {
  // Checked before anything is read, so both lists are refused while the switch is off.
  if (!isSwitchedOn(service, 'docs_on')) throw forbidden();
  // No `type[]` at all means every kind, not none.
  const [keyword, kinds] = [new Keyword(query.optionalText('q')), query.texts('type[]')];
  return [...documents(service).values()]
    .filter((document) => !document.deleted && document.spaceId === spaceId && isWanted(document))
    .filter(({ kind, title }) => (kinds.length === 0 || kinds.includes(kind)) && keyword.isIn(title))
    .map((document) => ({ ...document, time: Date.parse(document.updatedAt) }))
    .sort(newestOnTop);
}

function recordOf({ id, spaceId, title, kind, updatedAt }: Document) {
  return { docId: id, spaceId, title, docType: kind, updatedAt };
}

/**
 * Accepts 1 to 100 and falls back to 50. Zero and anything above the maximum are refused rather
 * than adjusted.
 */
function pageSizeIn({ query }: Call): number {
  const size = query.count('pageSize', DEFAULT_PAGE_SIZE);
  if (size === 0 || size > MAX_PAGE_SIZE) throw invalid('pageSize');
  return size;
}

export function documentListRoutes(api: Api): void {
  // Nobody keeps a record of what was opened, so this is what was changed last.
  api.get('docs/recent', (call) => {
    const cursor = call.query.optionalText('cursor') ?? '';
    const found = documentsWanted(call, (document) => mayRead(document, call.uid));
    // The order given here must be the one `documentsWanted` sorted by, since the cursor marks a
    // place in that order.
    const { hits, nextCursor } = pageAfter(found, { order: newestOnTop, size: pageSizeIn(call), cursor });
    return { items: hits.map(recordOf), nextCursor };
  });

  api.get('docs', (call) => {
    const found = documentsWanted(call, ({ ownerUid }) => ownerUid === call.uid);
    const size = pageSizeIn(call);
    // `||` turns a page of 0 into 1 as well as a missing one.
    const page = call.query.optionalCount('page') || 1;
    // Page 2 of size 50 cuts from 50 to 100, which leaves 10 of 60 documents. A page past the end
    // is empty, and `total` still counts all that matched.
    return { items: found.slice((page - 1) * size, page * size).map(recordOf), total: found.length };
  });
}

/** Adds that many text documents of one owner. */
export function addDocuments(
  service: Service,
  fields: Pick<Document, 'ownerUid' | 'spaceId'> & { count: number },
): void {
  const { count, ...owner } = fields;
  // Refused before the loop starts, so too large a count stores nothing.
  if (count > MAX_ADDED) throw invalid('count');
  for (let added = 0; added < count; added++) {
    // The number goes into the id, title and text: 7 would give `added-7` and `Document 7`. The
    // empty `readers` names nobody besides the owner.
    const number = nextNumber(service, 'addedDocument');
    const [id, title] = [`added-${number}`, `Document ${number}`];
    const text = `${title}\nWe decided to keep note ${number}.`;
    documents(service).set(id, { ...owner, id, title, text, kind: 'doc', readers: [], updatedAt: isoTime() });
  }
}
