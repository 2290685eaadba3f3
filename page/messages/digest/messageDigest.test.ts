// @vitest-environment node
import { beforeAll, expect, it, vi } from 'vitest';
import { ZERuv } from '@/framework/app/ZERuv';
import { PlainTextContent } from '@/imClient/contents';
import { Channel, Message } from '@/imClient/records';
import { FileContent } from '../files/fileContent';
import { ImageContent } from '../images/imageContent';
import { ScreenshotContent } from '../summary/screenshotContent';
import { createRichTextContent, makeTextBlock } from '../text/richTextContent';
import { contentDigest, messageDigest } from './messageDigest';
import { textReader } from './textReader';

// contentDigest doesn't wait for the parser: while textReader.current is empty it answers with the
// raw Markdown. So the parser has to be there before the first case.
beforeAll(textReader.load);

// The two invisible characters show nothing, whether read or raw, so contentDigest goes on to its
// general label.
it.each([
  ['### You asked\n> > **How** far?', 'You asked\nHow far?'],
  ['Run `npm test`:\n```json\n{}\n```', 'Run npm test:\n{}'],
  ['>_<', '>_<'],
  ['See [the plan](https://a.io), *Li*\n- a\n- **b**', 'See the plan, Li\n- a\n- b'],
  ['- [x] done\n- [ ] open', '- [x] done\n- [ ] open'],
  ['**Notes 2\\.0 \\(new\\)**\n[https://a.io](<https://a.io>)', 'Notes 2.0 (new)\nhttps://a.io'],
  ['We are ~~not~~ shipping', 'We are ~~not~~ shipping'],
  ['sum(*), avg(*) in __init__.py', 'sum(*), avg(*) in __init__.py'],
  ['> ', '> '],
  ['\u200b\n\u3164', '[Message]'],
  ['2**8**2', '2**8**2'],
  ['#tag 2 ** 3 ** 4 > 5, **open `too', '#tag 2 ** 3 ** 4 > 5, **open `too'],
])('stands for the text %j', (text, line) => {
  // Without a second argument, enough is infinite: the search for a line end finds none, and only
  // the limit of 5000 applies.
  expect(contentDigest(new PlainTextContent(text))).toBe(line);
});

it('reads no more lines of a long text than are enough', () => {
  // Marks count too. The line end at 7 comes before 9, so the text is cut at the next one, at 11,
  // and then read. The limit of 4 × 9 = 36 doesn't matter for 21 characters.
  expect(contentDigest(new PlainTextContent('**One**\ntwo\n**three**'), 9)).toBe('One\ntwo');
});

it('takes the stars of the word filter for no marks', () => {
  // Both texts have 11 characters. Stars that stand where the unmasked text has letters come out
  // as another star sign, which isn't read as a mark; those around b are in both texts and are
  // emphasis.
  const content = Object.assign(new PlainTextContent('***a*** *b*'), { unmaskedText: 'fooabar *b*' });
  expect(contentDigest(content)).toBe('∗∗∗a∗∗∗ b');
});

// Within rich text a file has its name and its caption; a file message with a caption shows that
// instead of the name.
it.each([
  [
    createRichTextContent([
      { type: 'image' },
      makeTextBlock('answer '),
      { type: 'file', name: 'a.pdf', caption: 'p. 3' },
    ]),
    '[Image]answer [File] a.pdf p. 3',
  ],
  [new ImageContent(undefined, undefined, 1, 1, 'The roof'), '[Image] The roof'],
  [new FileContent(undefined, 'a.pdf', 'pdf', 1, 'p. 3'), '[File] p. 3'],
])('names pictures and files in the reader’s language, with what was written to them (%#)', (content, line) => {
  expect(contentDigest(content)).toBe(line);
});

it('says that the sender took a screenshot, whomever the message names', () => {
  // The payload names ann, who is also the viewer, but bo sent the message. The digest goes by
  // fromUID, so it must not speak of the viewer.
  vi.spyOn(ZERuv.loginInfo, 'uid', 'get').mockReturnValue('ann');
  const content = new ScreenshotContent();
  content.decodePayload({ from_uid: 'ann', from_name: 'Bo' });
  const message = Object.assign(new Message(new Channel('a', 2), content), { fromUID: 'bo' });
  expect(messageDigest(message)).toBe('Bo took a screenshot in the chat');
});
