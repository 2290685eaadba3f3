// @vitest-environment node
import { expect, it } from 'vitest';
import { Channel } from '@/imClient/records';
import { FakeClock } from '@/imClient/testing/fakeIm';
import { TypingManager } from './typingManager';

const group = () => new Channel('design', 2);

function setUp() {
  const clock = new FakeClock();
  const typing = new TypingManager({ uid: 'ann', clock });
  const heard: string[] = [];
  typing.addTypingListener((channel, isTyping) => heard.push(`${channel.channelID} ${isTyping}`));
  return { clock, typing, heard };
}

it("keeps the first typer's name until 8 s after the last command, and ignores the user's own", () => {
  const { clock, typing, heard } = setUp();
  typing.addTyping(group(), 'ann', 'Ann');
  typing.addTyping(group(), 'bo', 'Bo');
  clock.advance(3000);
  typing.addTyping(group(), 'chen', 'Chen');
  clock.advance(7999);
  expect(typing.getFakeTypingMessage(group())).toMatchObject({
    clientMsgNo: 'bo',
    contentType: -2,
    content: { fromName: 'Bo' },
  });
  clock.advance(1);
  expect(typing.getFakeTypingMessage(group())).toBeUndefined();
  expect(heard).toEqual(['design true', 'design false']);
});

it('leaves no indicator and no timer after a reset, already when it tells the listeners', () => {
  const { clock, typing, heard } = setUp();
  const person = new Channel('bo', 1);
  for (const channel of [group(), person]) typing.addTyping(channel, 'bo', 'Bo');
  typing.addTypingListener(() => expect(typing.hasTyping(person)).toBe(false));
  typing.resetAll();
  typing.resetAll();
  expect([heard.slice(2), clock.pendingTimers]).toEqual([['design false', 'bo false'], 0]);
});
