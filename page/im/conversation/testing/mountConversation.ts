import { PlainTextContent } from '@/imClient/contents';
import type { Channel } from '@/imClient/records';
import { getEffectiveContent } from '../../message/effectiveContent';
import type { MessageWrap } from '../../message/messageWrap';
import { type ConversationOptions, ConversationVM } from '../ConversationVM';
import type { ConversationServices } from '../conversationEnv';
import { FakeGeometry } from './fakeGeometry';

/** What a conversation's surroundings need beside a test client. */
export const PLAIN_SERVICES = {
  tracker: { track: () => {} },
  pageSize: 30,
  loginToken: () => 'token',
  openChannel: () => undefined,
  canReadReactions: () => true,
  onMessageDeleted: () => {},
} satisfies Partial<ConversationServices>;

export type MountedConversation = ReturnType<typeof mountConversation>;

/** A model under a view that draws nothing, in the next microtask. Whoever mounts one calls `close`. */
export function mountConversation(channel: Channel, locateSeq: number, options: ConversationOptions) {
  const vm = new ConversationVM(channel, locateSeq, options);
  const list = new FakeGeometry(
    () => vm.messages,
    () => vm.pullupHasMore,
  );
  vm.goToOpening(list);
  vm.attachGeometry(list);
  vm.listen((afterRender) => afterRender && queueMicrotask(afterRender));
  vm.didMount();
  return {
    vm,
    list,
    /** The shown messages without the markers. */
    shown: () => vm.messages.filter(({ fromUID }) => fromUID),
    seqs: () => vm.messages.flatMap(({ messageSeq }) => messageSeq || []),
    say: (text: string) => vm.sendMessage(new PlainTextContent(text)),
    close: () => vm.didUnMount(),
  };
}

/** As it reads now, with edits and all that has come of a stream. */
export function shownTextOf(message: MessageWrap | undefined): string | undefined {
  const streamed = message?.streamOn && getEffectiveContent(message.message);
  return streamed instanceof PlainTextContent ? streamed.text : message?.parts.map(({ text }) => text).join('');
}

export function range(first: number, last: number): number[] {
  return Array.from({ length: last - first + 1 }, (_, index) => first + index);
}
