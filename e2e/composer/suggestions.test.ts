/*
 * Covers the lists that open while typing: members after an at sign, emoji after a Chinese word,
 * and a bot's commands after a slash. Much of it turns on members arriving late, which tests
 * arrange by delaying or holding the request before the page is loaded again. Enter has two
 * meanings here, choosing from an open list and sending, and the stored messages show which one it
 * had. A "\n" in typed text is such an Enter.
 */
import { SAMPLE_SPACES } from '@service/sample/sampleIds';
import { expect } from 'vitest';
import { field, holdRequests, log, open, start } from '../chat/steps';
import { test } from '../support/journey';
import { press, shows } from '../support/steps';
import { expectStored, lines, openShowcase, options } from './steps';

test('the at sign offers members, also by pinyin, and a Chinese word its emoji', async ({ newProfile, service }) => {
  const sam = await openShowcase(await newProfile({ user: 'sam' }), service);
  const { keyboard } = sam;
  const chosen = sam.getByRole('option', { selected: true });
  await keyboard.type('你好@');
  await options(sam).getByText('Tess Vale').waitFor();
  // Everyone comes first and is preselected, and the user's own name is not offered.
  expect(await chosen.textContent()).toBe('所有人');
  expect(await options(sam).getByText('Sam Rivers').count()).toBe(0);
  // Going up from the first entry wraps round to the last.
  await keyboard.press('ArrowUp');
  await expect.poll(() => chosen.getAttribute('id')).toBe(await options(sam).last().getAttribute('id'));

  // Pinyin finds the name, and the Enter chooses it without sending.
  await keyboard.type('wangm\n');
  await keyboard.type('@te');
  await keyboard.press('Escape');
  await options(sam).waitFor({ state: 'hidden' });
  await keyboard.type(' 使命\n');
  await keyboard.type('@');
  await options(sam).getByText('所有人').click();
  await keyboard.press('Enter');
  // The entity starts at 2, behind "你好", and is 7 long: the at sign, two characters of the name
  // and four for "[外包]". The space after it is not counted.
  await expectStored(service, {
    content: '你好@王明[外包] @te [使命必达]@所有人 ',
    mention: { humans: 1, uids: ['wang'], entities: [{ uid: 'wang', offset: 2, length: 7 }] },
  });
});

test('a click on a name takes away what is composed behind the caret, but not what stood there', async ({
  newProfile,
  service,
}) => {
  const sam = await openShowcase(await newProfile({ user: 'sam' }), service);
  // Composition can't be produced with ordinary key presses, so it goes through Chromium's
  // debugging protocol.
  const inputMethod = await sam.context().newCDPSession(sam);
  const compose = (text: string, caret: number) =>
    inputMethod.send('Input.imeSetComposition', { text, selectionStart: caret, selectionEnd: caret });
  // The text behind the caret begins with the same letters that are composed next, so comparing
  // letters can't tell the two apart.
  await sam.keyboard.type('te sa');
  for (const _ of 'te sa') await sam.keyboard.press('ArrowLeft');
  await sam.keyboard.type('@');
  // Some input methods put the caret back before their letters, though not before it was seen behind the first.
  await compose('t', 1);
  await compose('te s', 0);
  await options(sam).getByText('Tess Vale').click();
  expect(await lines(sam)).toEqual(['@Tess Vale te sa']);
});

// With nothing typed, the entry picked with the arrow key stays chosen when the members join the
// list. With "te" typed, the matching member is chosen.
test.for([
  ['', '所有AI'],
  ['te', 'Tess Vale'],
] as const)('members who come late are offered for "@%s" as well', async ([name, chosen], { newProfile, service }) => {
  await service.fault({ path: 'groups/showcase/membersync', delayMs: 3000 });
  const sam = await openShowcase(await newProfile({ user: 'sam' }), service);
  await sam.keyboard.type('@');
  await sam.keyboard.press('ArrowDown');
  await sam.keyboard.type(name);
  await options(sam).getByText('Tess Vale').waitFor();
  expect(await sam.getByRole('option', { selected: true }).textContent()).toContain(chosen);
});

test('members who come late open no list over a draft, and move none away from the pointer', async ({
  newProfile,
  service,
}) => {
  const sam = await openShowcase(await newProfile({ user: 'sam' }), service);
  await service.fault({ path: 'groups/showcase/membersync', delayMs: 2000 });
  // The promise is wrapped in an object because an async function would otherwise wait for it
  // before returning, and the caller needs to act before the members arrive.
  const reopen = async () => {
    const members = sam.waitForResponse(/showcase\/membersync/);
    await sam.reload();
    await open(sam, 'Showcase');
    return { members };
  };
  await sam.keyboard.type('ask @te');
  await (await reopen()).members;
  // Sends, which shows that the late members opened no list for this Enter to choose from.
  await sam.keyboard.press('Enter');
  await expectStored(service, { content: 'ask @te' });

  const { members } = await reopen();
  await sam.keyboard.type('@');
  await options(sam).getByText('所有人').hover();
  await members;
  // Presses where the pointer already is. A click on the option would look up its place anew and
  // hide a shift of the list.
  await sam.mouse.down();
  await sam.mouse.up();
  expect(await lines(sam)).toEqual(['@所有人 ']);
});

test('while the members are on their way, Enter sends no half-typed name, but all else', async ({
  newProfile,
  service,
}) => {
  const sam = await openShowcase(await newProfile({ user: 'sam' }), service);
  const { keyboard } = sam;
  // Becomes a draft that outlives the reload. Its at sign was not typed in this page, so Enter
  // sends it.
  await keyboard.type('ask @te');
  const release = await holdRequests(sam, '**/showcase/membersync*');
  await sam.reload();
  await open(sam, 'Showcase');
  await keyboard.press('Enter');
  // An at sign inside a word begins no name, so this goes out too.
  await keyboard.type('sam@showroom.test\n');
  await keyboard.type('@te');
  await keyboard.press('Escape');
  await keyboard.press('Enter');
  await keyboard.type('@te\n');
  release();
  await options(sam).getByText('Tess Vale').waitFor();
  // The first Enter chooses the member, the second sends the message.
  await keyboard.type('\n\n');
  const mention = { uids: ['tess'] };
  const sent = ['ask @te', 'sam@showroom.test', '@te'].map((content) => ({ content }));
  await expectStored(service, ...sent, { content: '@Tess Vale ', mention });
});

test('a slash offers a bot’s commands, and choosing one sends nothing', async ({ newProfile, service }) => {
  const payload = { type: 1, content: 'Ask me', space_id: SAMPLE_SPACES.showroom };
  await service.message({ from: 'helper', channel_id: 'sam', channel_type: 1, payload });
  const sam = await start(await newProfile({ user: 'sam' }));
  await open(sam, 'Helper');
  await sam.keyboard.type('/');
  await expect.poll(() => options(sam).count()).toBe(3);
  // "/ecx" matches nothing, "/ec" one command, and "/e" three again.
  await sam.keyboard.type('ecx');
  await shows(sam, 'No matching commands');
  await sam.keyboard.press('Backspace');
  await expect.poll(() => options(sam).count()).toBe(1);
  // All descriptions have the letter.
  await sam.keyboard.press('Backspace');
  await expect.poll(() => options(sam).count()).toBe(3);
  // Among the three, the command whose name begins with the letter is chosen.
  await sam.keyboard.press('Enter');
  expect(await lines(sam)).toEqual(['/echo ']);
  await sam.keyboard.type('hi\n');
  // The exact match passes over the sent "/echo hi" and waits for "hi" alone.
  await log(sam).getByText('hi', { exact: true }).waitFor();

  await field(sam).fill('keep this');
  await press(sam, 'Slash commands');
  await options(sam).getByText('/echo', { exact: true }).click();
  // Chosen through the button, the command is put before the text instead of replacing it.
  expect(await lines(sam)).toEqual(['/echo keep this']);
});
