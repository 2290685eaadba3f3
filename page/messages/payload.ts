// A field of the wrong kind in a stranger's payload counts as missing. `textOf` and `finiteNumberOf` are the IM client's.
import { finiteNumberOf } from '@/imClient/contents';
import { isJsonObject, type JsonObject } from '@/imClient/frames';

export function optionalTextOf(value: unknown): string | undefined {
  return typeof value === 'string' ? value : undefined;
}

export function numberOf(value: unknown): number {
  return finiteNumberOf(value) ?? 0;
}

/** A size, a count or a duration: never below 0. */
export function amountOf(value: unknown): number {
  return Math.max(numberOf(value), 0);
}

/** An id, which some senders write as a number. */
export function idOf(value: unknown): string {
  return optionalTextOf(value) ?? finiteNumberOf(value)?.toString() ?? '';
}

export function recordOf(value: unknown): JsonObject {
  return isJsonObject(value) ? value : {};
}

/** The records of a list, without whatever else it holds. */
export function recordsOf(value: unknown): JsonObject[] {
  return Array.isArray(value) ? value.filter(isJsonObject) : [];
}

/** A number that some senders write as a text, such as a coordinate. */
export function numericOf(value: unknown): number {
  return numberOf(typeof value === 'string' ? Number(value) : value);
}

/** The texts of a list, without whatever else it holds. */
export function textsOf(value: unknown): string[] {
  return Array.isArray(value) ? value.filter((item) => typeof item === 'string') : [];
}
