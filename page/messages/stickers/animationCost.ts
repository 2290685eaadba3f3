import { isJsonObject, type JsonObject } from '@/imClient/frames';
import { recordOf, recordsOf } from '../payload';

/** In values to read. Stickers of three thousand shapes take two thirds of it. */
const MAX_COST = 3_000_000;
const LAYER_COST = 400;
const ELEMENT_COST = 100;
/** Each element is looked for among all others of its layer. */
const SEARCH_COST = 1 / 100;
const MASK_COST = 5000;
const POINT_COST = 20;
const PARENT_COST = 5;
/** What may cross itself at each point takes as long as the square of so much. */
const CROSSING_COST = 350;

/** The outline of an open path has its points on both sides, and more at each turn. */
const POINTS_OF_OUTLINE = 6;
/** As many dashes as the shapes are long: an estimate by their largest number and what else they hold. */
const DASHING_COST = 50;
const SHORTEST_DASH = 0.01;
/** Each goes through all that stands beside it. */
const PASSES = new Set<unknown>(['fl', 'st', 'gf', 'gs', 'no', 'tm', 'rd', 'pb']);

/**
 * Whether a few lines would take the player minutes. What is used in several places is copied with all that is in it,
 * and some numbers say how often something repeats.
 */
export function isTooCostlyToPlay({ assets, slots, layers, chars }: JsonObject): boolean {
  const compositions = new Map(
    recordsOf(assets)
      .reverse()
      .map(({ id, layers: own }) => [id, own]),
  );
  const shared = new Map<unknown, number>();

  function costOfShared(value: unknown): number {
    const known = shared.get(value);
    if (known !== undefined) return known;
    // One that shows itself never ends.
    shared.set(value, Number.POSITIVE_INFINITY);
    const cost = costOf(value);
    shared.set(value, cost);
    return cost;
  }

  const slotOf = ({ sid }: JsonObject): JsonObject => recordOf(recordOf(recordOf(slots)[String(sid)]).p);

  function costOf(value: unknown): number {
    if (Array.isArray(value)) {
      const own = 1 + sum(value, costOf);
      if (!value.some(isJsonObject)) return own;
      const parts = recordsOf(value);
      return costOfShapes(parts, own + PARENT_COST * countParents(parts));
    }
    if (!isJsonObject(value)) return 1;
    const { ty, shapes, mode, v: points, p: colours, pt: corners, refId, sid } = value;
    return (
      sum(Object.values(value), costOf) +
      (typeof ty === 'number' ? LAYER_COST : 0) +
      (ty === undefined ? 0 : ELEMENT_COST) +
      SEARCH_COST * countElements(recordsOf(shapes)) ** 2 +
      (mode === undefined ? 0 : MASK_COST) +
      (Array.isArray(points) ? POINT_COST * points.length : 0) +
      ELEMENT_COST * Math.max(0, Number(colours) || 0) +
      (ty === 'sr' ? POINT_COST * largestOf(corners) : 0) +
      (refId === undefined ? 0 : costOfShared(compositions.get(refId))) +
      (sid === undefined ? 0 : costOfShared(slotOf(value)))
    );
  }

  function costOfShapes(shapes: JsonObject[], own: number): number {
    let [cost, passes, dashes] = [own, 0, 0];
    for (const { ty, c, r, d } of shapes) {
      if (ty === 'rp') cost *= Math.max(1, 2 * largestOf(c));
      else if (ty === 'zz') cost *= 1 + largestOf(r);
      else if (ty === 'op') cost *= POINTS_OF_OUTLINE;
      else if (PASSES.has(ty)) passes++;
      if (Array.isArray(d) && d.length > 0) dashes += 1 / lengthOfDashes(recordsOf(d));
    }
    if (dashes > 0) cost += (dashes * largestIn(shapes) * own) / DASHING_COST;
    return cost + passes * (cost / CROSSING_COST) ** 2;
  }

  function largestOf(property: unknown): number {
    const { k } = { ...recordOf(property), ...slotOf(recordOf(property)) };
    // Between two values, one that changes with time may go beyond both as far as its curve does.
    return typeof k === 'object' ? largestIn(k, Number.POSITIVE_INFINITY) ** 2 : largestIn(k, Number.POSITIVE_INFINITY);
  }

  return !(costOf(layers) + costOf(chars) <= MAX_COST);
}

const countElements = (shapes: JsonObject[]): number => sum(shapes, ({ it }) => 1 + countElements(recordsOf(it)));

/** A text counts for `ofText`. Where the player calculates, it would join one to other numbers. */
function largestIn(value: unknown, ofText = 0): number {
  if (typeof value === 'number') return Math.abs(value);
  if (typeof value === 'string') return ofText;
  if (typeof value !== 'object' || value === null) return 0;
  const parts = Object.entries(value);
  return parts.reduce((most, [key, part]) => (key === 't' ? most : Math.max(most, largestIn(part, ofText))), 0);
}

const lengthOfDashes = (dashes: JsonObject[]) =>
  sum(dashes, ({ n, v }) => (n === 'o' ? 0 : smallestIn(recordOf(v).k))) || SHORTEST_DASH;

/** Of a number that may change with time. */
function smallestIn(value: unknown): number {
  if (!Array.isArray(value)) return Math.abs(Number(value)) || 0;
  return Math.min(...value.map((key) => smallestIn(recordOf(key).s ?? key)));
}

/** Of each layer, with theirs and so on. All that bear the same number count. */
function countParents(layers: JsonObject[]): number {
  if (layers.every(({ parent }) => parent === undefined)) return 0;
  const named = new Map<number, JsonObject[]>();
  for (const layer of layers) {
    const name = nameOf(layer.ind);
    const others = named.get(name);
    if (others) others.push(layer);
    else named.set(name, [layer]);
  }
  const counts = new Map<number, number>();

  function parentsOf({ parent }: JsonObject): number {
    if (parent === undefined) return 0;
    const name = nameOf(parent);
    const known = counts.get(name);
    if (known !== undefined) return known;
    counts.set(name, Number.POSITIVE_INFINITY);
    const count = sum(named.get(name) ?? [], (layer) => 1 + parentsOf(layer));
    counts.set(name, count);
    return count;
  }

  return sum(layers, parentsOf);
}

/** The player takes 1, "1" and [1] for the same. */
const nameOf = (value: unknown) => Number(value ?? Number.NaN);

const sum = <T>(list: T[], costOf: (item: T) => number) => list.reduce((total, item) => total + costOf(item), 0);
