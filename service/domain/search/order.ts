import { invalid } from '../Refusal';

/** Where a hit stands in time. The id settles the order of hits of the same moment. */
export interface Place {
  time: number;
  id: string;
}

export type Order = (a: Place, b: Place) => number;

/** Shorter ids come first, which puts numbers in their order. */
export const oldestOnTop: Order = (a, b) =>
  a.time - b.time || a.id.length - b.id.length || Number(a.id > b.id) - Number(a.id < b.id);

export const newestOnTop: Order = (a, b) => oldestOnTop(b, a);

/** The first `count` hits in that order. A common word has very many, so they are never sorted all at once. */
export function topOf<Hit extends Place>(hits: Iterable<Hit>, count: number, order: Order): Hit[] {
  let kept: Hit[] = [];
  let last: Hit | undefined;
  for (const hit of hits) {
    if (last && order(hit, last) > 0) continue;
    if (kept.push(hit) < 2 * count) continue;
    kept = kept.sort(order).slice(0, count);
    last = kept.at(-1);
  }
  return kept.sort(order).slice(0, count);
}

export interface PageWanted {
  order: Order;
  size: number;
  /** Empty for the first page. */
  cursor: string;
}

/** A cursor names the last hit that was handed out, so what is added meanwhile neither repeats nor hides one. */
export function pageAfter<Hit extends Place>(hits: Iterable<Hit>, { order, size, cursor }: PageWanted) {
  const after = cursor ? readCursor(cursor) : undefined;
  function* following() {
    for (const hit of hits) if (!after || order(hit, after) > 0) yield hit;
  }
  const top = topOf(following(), size + 1, order);
  const last = top.length > size ? top[size - 1] : undefined;
  return { hits: top.slice(0, size), nextCursor: last ? `${last.time}_${last.id}` : '' };
}

function readCursor(cursor: string): Place {
  const [, time, id] = /^(\d{1,16})_(.+)$/.exec(cursor) ?? [];
  if (!id) throw invalid('cursor');
  return { time: Number(time), id };
}
