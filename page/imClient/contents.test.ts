// @vitest-environment node
import { expect, it } from 'vitest';
import { ContentRegistry } from './contentRegistry';
import { PlainTextContent, UploadContent } from './contents';

/**
 * Checks the way of a message content between its object and its JSON, in both directions. One
 * registry serves all tests and picks the class by the payload's type; type 4 has to be registered
 * first, or it would be read as unknown content. The payloads include malformed ones, which must
 * yield empty fields or unknown content and no exception.
 */
const registry = new ContentRegistry();
registry.register(4, () => new UploadContent());

it('carries text, mention and one level of reply over the wire', () => {
  const quoted = new PlainTextContent('question');
  quoted.reply = {
    messageID: '1',
    messageSeq: 1,
    fromUID: 'chen',
    fromName: '陈晨',
    content: new PlainTextContent('old'),
  };
  const sent = new PlainTextContent('@Bo 好 👍');
  sent.mention = { all: false, uids: ['bo'], entities: [{ uid: 'bo', offset: 0, length: 3 }], ais: true };
  sent.reply = { messageID: '2', messageSeq: 2, fromUID: 'bo', fromName: 'Bo', content: quoted };

  const received = new PlainTextContent();
  received.decode(sent.encode(), registry.decodeReply);
  expect(received).toMatchObject({
    text: sent.text,
    mention: sent.mention,
    reply: { messageID: '2', fromName: 'Bo', content: { text: 'question' } },
  });
  // Looks at the raw JSON, because the decoder skips a reply within a quoted message anyway and
  // the object alone would not show that it was sent.
  expect(JSON.stringify(received.contentObj)).not.toContain('old');
});

it.each([
  { type: 4, url: 'clip.amr', timeTrad: 3 },
  { type: 777, anything: [1] },
])('forwards a content without an encoding of its own as it came: %o', (payload) => {
  // Type 777 becomes unknown content, whose own type is 0, yet it goes out with the type it came
  // with.
  expect(registry.decode(payload).encodePayload()).toEqual(payload);
});

it('knows received media as stored already', () => {
  expect(registry.decode({ type: 4, url: 'clip.amr' })).toMatchObject({ remoteUrl: 'clip.amr' });
});

it('fills the places of a notice by name, once', () => {
  // The first name looks like a placeholder and a replacement pattern, and must appear as written.
  // Nobody stands at index 2, so "{2}" stays.
  const notice = { type: 1002, content: '{0} invited {1} and {2}', extra: [{ name: '{1}$&' }, { name: 'Bo' }] };
  expect(registry.decode(notice).conversationDigest).toBe('{1}$& invited Bo and {2}');
});

it('reads fields of the wrong kind as absent', () => {
  const mention = { uids: [1, 'bo'], entities: [null, { uid: 'bo', offset: '0', length: 1 }] };
  expect(registry.decode({ type: 1, content: { html: 1 }, mention, reply: 'x' })).toMatchObject({
    text: '',
    mention: { uids: ['bo'], entities: [] },
    reply: undefined,
  });
  expect([null, 'text', []].map((payload) => registry.decode(payload).contentType)).toEqual([0, 0, 0]);
});
