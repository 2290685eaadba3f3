import type { MergeforwardKit } from '@/im/conversation/sending/mergeforward';
import { isInteractiveCardForwardable } from '../cards/forwarding';
import { InteractiveCardContent } from '../cards/interactiveCardContent';
import { MergeforwardContent } from './mergeforwardContent';

/** For `buildMergeforwardContent` of the conversation's model. */
export const mergeforwardKit: MergeforwardKit<MergeforwardContent> = {
  isCardForwardable: (card) => card instanceof InteractiveCardContent && isInteractiveCardForwardable(card),
  create: (channelType, users, messages) => new MergeforwardContent(channelType, users, messages),
};
