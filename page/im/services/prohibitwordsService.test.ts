// @vitest-environment node
import { serveSampleData } from '@service/testing/sampleService';
import { expect, it, vi } from 'vitest';
import { PlainTextContent } from '@/imClient/contents';
import { Channel } from '@/imClient/records';
import { wrapSendContentForInjection } from '../convert/sendInjection';
import { createMemoryStorage, startTestClient } from '../testing/testClient';
import { ProhibitwordsService } from './prohibitwordsService';
import { WordFilter } from './wordFilter';

const { service, as } = serveSampleData();

// Matching ignores case, and separators between the letters of a word are passed over and kept,
// while a digit breaks the word. In "abcx" the longer word fails at "x", yet the "bc" inside it is
// still found. Signs that belong to a word, as in "c++", are masked with it. The rare character
// before "a" takes two UTF-16 units, hence three asterisks. Empty and blank words mask nothing.
it.each([
  [['abc'], 'xABCx', 'x***x'],
  [['abc'], 'a b-c, ab1c', '* *-*, ab1c'],
  [['aab'], 'aaab', 'a***'],
  [['abcd', 'bc'], 'abcx abcd', 'a**x ****'],
  [['坏 话'], '别说坏，话', '别说*，*'],
  [['c++', 'a-b', 'ac'], 'c C++ a-c', 'c *** *-*'],
  [['𠮷a'], '😀𠮷a @Li', '😀*** @Li'],
  [['', ' '], 'a b', 'a b'],
])('with the words %o, "%s" reads "%s"', (words, text, masked) => {
  const filter = new WordFilter();
  for (const word of words) filter.add(word);
  expect(filter.filter(text)).toBe(masked);
});

it('asks only for newer words, and masks with the stored ones while the service is down', async () => {
  const { api } = await startTestClient(service(), 'ann');
  const storage = createMemoryStorage();
  // Unreadable storage counts as empty, so the first request starts from version 0.
  storage.setItem('prohibitwords', '{broken');
  const words = new ProhibitwordsService(api, storage);
  service().prohibitWord('abc');
  // Both requests leave with version 0 and bring the same word. The one that finishes last
  // compares with the cursor again and adds nothing, so "abc" is stored once.
  await Promise.all([words.sync(), words.sync()]);
  service().prohibitWord('xyz');
  await words.sync();
  expect((await service().requests('message/prohibit')).map(({ query }) => query.version)).toEqual(['0', '0', '1']);
  expect(JSON.parse(storage.getItem('prohibitwords') ?? '')).toMatchObject([{ content: 'abc' }, { content: 'xyz' }]);

  await service().fault({ path: 'message/prohibit', status: 503 });
  const afterReload = new ProhibitwordsService(api, storage);
  // The constructor has loaded both words from storage, before any request.
  expect(afterReload.revision).toBe(2);
  await expect(afterReload.sync()).rejects.toThrow();
  // The failed sync leaves the loaded words in force. A value that isn't text reads as an empty
  // string.
  expect([afterReload.filter('abc xyz!'), afterReload.filter(7)]).toEqual(['*** ***!', '']);
});

it('sends what was written, also when the message is masked before it goes out', async () => {
  service().prohibitWord('abc');
  const ann = await startTestClient(service(), 'ann');
  await ann.prohibitwords.sync();
  // Masks each message as it is announced to the listeners, in the very content object that is
  // being sent.
  ann.im.chatManager.addMessageListener(({ content }) => ann.prohibitwords.maskContent(content));

  const content = wrapSendContentForInjection(new PlainTextContent('xabcx'), { spaceId: 'space' });
  const message = await ann.im.chatManager.send(content, new Channel('bo', 1));
  await vi.waitFor(() => expect(message.status).toBe('normal'), 10_000);
  // The second masking starts from the written text again, gets the same result and so reports no
  // change.
  expect([content.text, ann.prohibitwords.maskContent(content)]).toEqual(['x***x', false]);
  // Bo receives the text as it was typed, because the masked content still encodes it.
  expect((await (await as('bo')).history('ann', 1)).at(-1)?.payload).toMatchObject({ content: 'xabcx' });
});
