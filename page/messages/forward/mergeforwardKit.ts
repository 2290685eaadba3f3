/*
 * Supplies what the conversation's model needs to build a forwarded history: a test for cards that
 * may travel, and a factory that fills in missing sender names.
 */
import type { MergeforwardKit } from '@/im/conversation/sending/mergeforward';
import { isInteractiveCardForwardable } from '../cards/forwarding';
import { InteractiveCardContent } from '../cards/interactiveCardContent';
import { webhookNameOf } from '../webhook/webhookSender';
import { MergeforwardContent } from './mergeforwardContent';

/** For `buildMergeforwardContent` of the conversation's model. */
export const mergeforwardKit: MergeforwardKit<MergeforwardContent> = {
  isCardForwardable: (card) => card instanceof InteractiveCardContent && isInteractiveCardForwardable(card),
  create(channelType, users, messages) {
    // Of several messages from one sender, the last decides the entry. It serves only users
    // without a name.
    const names = new Map(messages.map((message) => [message.fromUID, webhookNameOf(message)]));
    const named = users.map((user) => ({ ...user, name: user.name || names.get(user.uid) }));
    return new MergeforwardContent(channelType, named, messages);
  },
};
