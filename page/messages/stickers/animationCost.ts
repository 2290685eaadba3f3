import type { JsonObject } from '@/imClient/frames';
import { recordOf, recordsOf } from '../payload';

/** Of shapes, each an element that moves with every frame. Rich stickers have a few thousand. */
const MAX_SHAPES = 30_000;

/** Whether a few lines would draw millions of shapes: a composition can show another one many times, and so on. */
export function isTooCostlyToPlay({ assets, layers }: JsonObject): boolean {
  const compositions = new Map(recordsOf(assets).map(({ id, layers: own }) => [id, own]));
  const costs = new Map<unknown, number>();

  function costOfComposition(id: unknown): number {
    const known = costs.get(id);
    if (known !== undefined) return known;
    // One that shows itself never ends.
    costs.set(id, Number.POSITIVE_INFINITY);
    const cost = costOfLayers(compositions.get(id));
    costs.set(id, cost);
    return cost;
  }

  const costOfLayers = (list: unknown): number =>
    sum(recordsOf(list).map(({ refId, shapes }) => 1 + costOfShapes(shapes) + (refId ? costOfComposition(refId) : 0)));

  return !(costOfLayers(layers) <= MAX_SHAPES);
}

/** A repeater copies all that stands beside it. */
function costOfShapes(list: unknown): number {
  const shapes = recordsOf(list);
  const copies = shapes.filter(({ ty }) => ty === 'rp').map(({ c }) => Math.max(1, ...numbersIn(recordOf(c).k)));
  return copies.reduce((product, count) => product * count, sum(shapes.map(({ it }) => 1 + costOfShapes(it))));
}

/** Of a value that may change with time. */
function numbersIn(value: unknown): number[] {
  if (typeof value === 'number') return [value];
  return Array.isArray(value) ? value.flatMap((key) => numbersIn(recordOf(key).s ?? key)) : [];
}

const sum = (numbers: number[]) => numbers.reduce((total, number) => total + number, 0);
