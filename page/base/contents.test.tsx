/*
 * Checks that the types between 1 and 999 have both a class and a cell, and that odd payloads
 * neither throw nor leak into the digest or the markup. Each class decodes twice: first against a
 * recording proxy that shows which fields it reads, then with a payload in which those fields hold
 * the odd value.
 */
import { render } from '@testing-library/react';
import { expect, it } from 'vitest';
import { MessageContentTypeConst } from '@/im/model/contentTypes';
import { decoded, startCellPage } from '@/messages/testing/cellPage';
import { fakeContext, fakeMessage } from '@/messages/testing/fakeContext';
import { cellOf } from './cells';
import { CONTENT_CLASSES } from './contents';

/** A payload that gives the same value for every field that anybody asks for. */
function everyField(value: unknown, read: (payload: never) => void) {
  const payload: Record<string, unknown> = {};
  // The decoder itself names the fields, so a new field is covered without a change here. `type`
  // is answered like the others but kept out of the payload.
  const note = (_: unknown, name: string | symbol) => {
    if (typeof name === 'string' && name !== 'type') payload[name] = value;
    return value;
  };
  read(new Proxy({}, { get: note }) as never);
  return payload;
}

it('has a class and a cell for each type that people send', () => {
  const sent = Object.values(MessageContentTypeConst).filter((type) => type > 0 && type < 1000);
  const classes = CONTENT_CLASSES.map(([type]) => type);
  expect(sent.filter((type) => !classes.includes(type) || !cellOf(type))).toEqual([]);
});

it.each(CONTENT_CLASSES)('reads and draws type %i, whatever its fields hold', (type, create) => {
  startCellPage();
  const Cell = cellOf(type);
  for (const value of [{}, [{ url: {}, name: {}, uid: {}, payload: 7 }, null], 'text', -1, 1e30, null]) {
    const content = decoded(
      create(),
      everyField(value, (payload) => create().decodePayload(payload)),
    );
    expect(content.conversationDigest).not.toContain('[object');
    // A class without a cell has had its digest checked by now; only the drawing is skipped.
    if (!Cell) continue;
    const { container, unmount } = render(<Cell message={fakeMessage(content)} context={fakeContext()} />);
    expect(container.innerHTML).not.toMatch(/\[object|NaN|undefined/);
    unmount();
  }
});
