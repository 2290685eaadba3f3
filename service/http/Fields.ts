import { isJsonObject } from '@/imClient/frames';
import { invalid } from '../domain/Refusal';
import { textOf } from '../im/protocol';

const MAX_TEXT_LENGTH = 100_000;

/** Reads a JSON body or a query. A field of the wrong kind is refused by name, so routes see only sound values. */
export class Fields {
  readonly #value: unknown;
  readonly #repeated: Record<string, string[]> | undefined;

  /** A query has no lists, but it can repeat a name: `repeated` holds all values of each. */
  constructor(value: unknown, repeated?: Record<string, string[]>) {
    this.#value = value;
    this.#repeated = repeated;
  }

  /** Everything, unchecked. */
  get all(): Record<string, unknown> {
    return isJsonObject(this.#value) ? this.#value : {};
  }

  has(name: string): boolean {
    return this.all[name] !== undefined && this.all[name] !== null;
  }

  /** A text that is not blank. Ids may come as numbers. */
  text(name: string, maxLength = MAX_TEXT_LENGTH): string {
    const text = this.optionalText(name, maxLength);
    if (!text?.trim()) throw invalid(name);
    return text;
  }

  optionalText(name: string, maxLength = MAX_TEXT_LENGTH): string | undefined {
    return this.has(name) ? toText(this.all[name], name, maxLength) : undefined;
  }

  /** A whole number from 0, also one written as text. Without a fallback it is required. */
  count(name: string, fallback?: number): number {
    const count = this.optionalCount(name) ?? fallback;
    if (count === undefined) throw invalid(name);
    return count;
  }

  optionalCount(name: string): number | undefined {
    const text = this.optionalText(name);
    if (!text) return undefined;
    if (!/^\d{1,15}$/.test(text)) throw invalid(name);
    return Number(text);
  }

  /** 1 or 0, from a number, a text or a boolean. */
  optionalFlag(name: string): number | undefined {
    if (!this.has(name)) return undefined;
    const flag = ['0', 'false', '1', 'true'].indexOf(textOf(this.all[name]));
    if (flag < 0) throw invalid(name);
    return flag < 2 ? 0 : 1;
  }

  record(name: string): Record<string, unknown> {
    const value = this.all[name];
    if (!isJsonObject(value)) throw invalid(name);
    return value;
  }

  /** A list of texts; without a name, the body itself is the list. */
  texts(name?: string): string[] {
    return this.#list(name).map((item) => toText(item, name ?? 'body', MAX_TEXT_LENGTH));
  }

  /** A list of objects; without a name, the body itself is the list. */
  items(name?: string): Fields[] {
    return this.#list(name).map((item) => new Fields(item));
  }

  #list(name: string | undefined): unknown[] {
    if (this.#repeated && name !== undefined) return this.#repeated[name] ?? [];
    const list = name === undefined ? this.#value : this.all[name];
    if (!Array.isArray(list)) throw invalid(name ?? 'body');
    return list;
  }
}

function toText(value: unknown, name: string, maxLength: number): string {
  const text = typeof value === 'number' ? String(value) : value;
  if (typeof text !== 'string' || text.length > maxLength) throw invalid(name);
  return text;
}
