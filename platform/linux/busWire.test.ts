import { expect, test } from 'vitest';
import { decodeMessage, encodeMessage, messageLength } from './busWire';

/** A call of another program, recorded on a real session bus. */
const RECORDED = Buffer.from(
  'bAEAAXgAAAADAAAArgAAAAEBbwAeAAAAL29yZy9mcmVlZGVza3RvcC9Ob3RpZmljYXRpb25zAAACAXMAHQAAAG9yZy5mcmVlZGVza3RvcC5O' +
    'b3RpZmljYXRpb25zAAAABgFzAB0AAABvcmcuZnJlZWRlc2t0b3AuTm90aWZpY2F0aW9ucwAAAAgBZwANc3Vzc3Nhc2F7c3Z9aQAAAAAAAAMB' +
    'cwAGAAAATm90aWZ5AAAHAXMABQAAADoxLjE4AAAABAAAAFp1bm8AAAAAAAAAAAAAAAAAAAAAAwAAAOmZiAACAAAAaGkAABEAAAAHAAAAZGVm' +
    'YXVsdAAAAAAAAAAAACwAAAAAAAAABwAAAHVyZ2VuY3kAAXkAAQ4AAABzdXBwcmVzcy1zb3VuZAABYgAAAAEAAAD/////',
  'base64',
);

test('a recorded message is read, and its body is written again byte for byte', () => {
  const message = decodeMessage(RECORDED);
  const hints = Object.entries({ urgency: ['y', 1], 'suppress-sound': ['b', true] });
  expect(message).toMatchObject({
    member: 'Notify',
    signature: 'susssasa{sv}i',
    body: ['Zuno', 0, '', '陈', 'hi', ['default', ''], hints, -1],
  });

  const written = encodeMessage(message);
  const bodyOf = (bytes: Buffer) => bytes.subarray(-bytes.readUInt32LE(4));
  expect([decodeMessage(written), bodyOf(written)]).toEqual([message, bodyOf(RECORDED)]);
  expect([messageLength(RECORDED.subarray(0, -1)), messageLength(Buffer.concat([RECORDED, written]))]).toEqual([
    undefined,
    RECORDED.length,
  ]);
});
