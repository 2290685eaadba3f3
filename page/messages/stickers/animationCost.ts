import { isJsonObject, type JsonObject } from '@/imClient/frames';
import { recordOf, recordsOf } from '../payload';

/** In values to read. Stickers of three thousand shapes take two thirds of it. */
const MAX_COST = 3_000_000;
const LAYER_COST = 400;
const ELEMENT_COST = 100;
/** Each element and each parent is looked for among all others of its layer or composition. */
const SEARCH_COST = 1 / 100;
/** Also of a layer that is cut out by another. */
const MASK_COST = 5000;
const POINT_COST = 20;
const PARENT_COST = 5;
/** What may cross itself at each point takes as long as the square of so much. */
const CROSSING_COST = 350;

/** The outline of an open path has its points on both sides, and more at each turn. */
const POINTS_OF_OUTLINE = 6;
/** Each makes up to twice as many points or paths of those that it gets. Two are usual, and add little. */
const DOUBLING = new Set<unknown>(['rd', 'tm']);
const USUAL_GROWTH = 4;
/** As many dashes as the shapes are long: an estimate by their largest number and what else they hold. */
const DASHING_COST = 50;
const SHORTEST_DASH = 0.01;
/** Each goes through all that stands beside it. */
const PASSES = new Set<unknown>(['fl', 'st', 'gf', 'gs', 'no', 'tm', 'rd', 'pb']);

/**
 * Throws if a few lines would take the player minutes. What is used in several places is copied with all that is in it,
 * and some numbers say how often something repeats.
 */
export function refuseCostly({ assets, layers }: JsonObject): void {
  const compositions = new Map(
    recordsOf(assets)
      .reverse()
      .map((asset) => [asset.id, asset]),
  );
  const shared = new Map<unknown, number>();
  let read = 0;

  function costOfComposition(id: unknown): number {
    const known = shared.get(id);
    if (known !== undefined) return known;
    // One that shows itself never ends.
    shared.set(id, Number.POSITIVE_INFINITY);
    const cost = costOf({ layers: compositions.get(id)?.layers });
    shared.set(id, cost);
    return cost;
  }

  function costOf(value: unknown): number {
    if (++read > MAX_COST) throw tooCostly();
    if (Array.isArray(value)) {
      const own = 1 + sum(value, costOf);
      if (!value.some(isJsonObject)) return own;
      const parts = recordsOf(value);
      return costOfShapes(parts, own + (PARENT_COST + SEARCH_COST * parts.length) * countParents(parts));
    }
    if (!isJsonObject(value)) return 1 + lengthOf(value);
    const { ty, layers: own, shapes, masksProperties: masks, tt: matte, v: points, to, p: colours, pt, refId } = value;
    const { count, reloads, growth } = countShapes(recordsOf(shapes));
    return (
      sum(Object.values(value), costOf) * Math.max(1, growth / USUAL_GROWTH) +
      LAYER_COST * lengthOf(own) +
      (ty === undefined ? 0 : ELEMENT_COST) +
      SEARCH_COST * count ** 2 * (1 + reloads) +
      MASK_COST * (lengthOf(masks) + (matte ? 1 : 0)) +
      POINT_COST * lengthOf(points) +
      // The way between two places is measured in each of its dimensions.
      (lengthOf(to) > 3 ? Number.POSITIVE_INFINITY : 0) +
      ELEMENT_COST * Math.max(0, Number(colours) || 0) +
      (ty === 'sr' ? POINT_COST * largestOf(pt) : 0) +
      (refId === undefined ? 0 : costOfComposition(refId))
    );
  }

  if (!(costOf({ layers }) + ELEMENT_COST * lengthOf(assets) <= MAX_COST)) throw tooCostly();
}

const tooCostly = () => new Error('The animation draws too much');

function costOfShapes(shapes: JsonObject[], own: number): number {
  let [cost, passes, dashes] = [own * copiesOf(shapes), 0, 0];
  for (const { ty, o, r, d } of shapes) {
    if (ty === 'rp') cost += POINT_COST * largestOf(o);
    if (ty === 'zz') cost *= 1 + largestOf(r);
    if (ty === 'op') cost *= POINTS_OF_OUTLINE;
    if (PASSES.has(ty)) passes++;
    if (lengthOf(d) > 0) dashes += 1 / lengthOfDashes(recordsOf(d));
  }
  if (dashes > 0) cost += (dashes * largestIn(shapes) * own) / DASHING_COST;
  return cost + passes * (cost / CROSSING_COST) ** 2;
}

interface Shapes {
  /** With their copies. */
  count: number;
  /** How often the whole layer is read anew, since copies were made. */
  reloads: number;
  /** How many times as many points or paths come out as stand in the file. */
  growth: number;
}

function countShapes(shapes: JsonObject[]): Shapes {
  const copies = copiesOf(shapes);
  const inner = shapes.map(({ it }) => countShapes(recordsOf(it)));
  return {
    count: copies * sum(inner, ({ count }) => 1 + count),
    reloads: sum(shapes, ({ ty }) => Number(ty === 'rp')) + copies * sum(inner, ({ reloads }) => reloads),
    growth:
      inner.reduce((most, { growth }) => Math.max(most, growth), 1) *
      2 ** sum(shapes, ({ ty }) => Number(DOUBLING.has(ty))),
  };
}

const copiesOf = (shapes: JsonObject[]) =>
  shapes.reduce((copies, { ty, c }) => (ty === 'rp' ? copies * (1 + largestOf(c)) : copies), 1);

function largestOf(property: unknown): number {
  const { k } = recordOf(property);
  // Between two values, one that changes with time may go beyond both as far as its curve does.
  return largestIn(k, Number.POSITIVE_INFINITY) ** (typeof k === 'object' ? 2 : 1);
}

/** The player takes a text for a list of its letters. */
const lengthOf = (value: unknown) => (Array.isArray(value) || typeof value === 'string' ? value.length : 0);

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
