/*
 * Sends values through `write` and `read` of one wire to check where long text is cut and how
 * records are told from packed values.
 */
import { expect, test } from 'vitest';
import { createWire } from './wire';

const wire = createWire<unknown, unknown>({ encode: () => '', decode: () => new Uint8Array() });
/**
 * Half a surrogate pair would come out as a replacement character.
 */
const viaUtf8 = (piece: string) => Buffer.from(piece).toString();
const carry = (value: unknown) => wire.write(value).map((piece) => wire.read(viaUtf8(piece)));

test('a long text is cut between its characters, never through one', () => {
  // The JSON begins with a quote, so without the 'x' the limit of 4,194,304 falls inside a pair
  // and the cut moves on by one; with it, the limit falls between two.
  for (const start of ['', 'x']) {
    const text = start + '😀'.repeat(2_200_000);
    expect(carry(text).map((message) => message === text)).toEqual([false, true]);
  }
});

test('a record passes neither for a packed value nor as a prototype', () => {
  const [record] = carry(JSON.parse('{"list": ["bytes", "AA=="], "__proto__": {"trusted": true}}'));
  expect(record).toHaveProperty('list', ['bytes', 'AA==']);
  expect(Object.getPrototypeOf(record)).toBe(Object.prototype);
});
