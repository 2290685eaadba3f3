import { isJsonObject, type JsonObject } from '@/imClient/frames';

/** Every object of a card's tree, at any depth. */
export function recordsIn(node: unknown): JsonObject[] {
  if (Array.isArray(node)) return node.flatMap(recordsIn);
  return isJsonObject(node) ? [node, ...Object.values(node).flatMap(recordsIn)] : [];
}
