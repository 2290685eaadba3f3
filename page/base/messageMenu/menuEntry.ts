import type { MessageContextMenuItem } from '@/framework/registry/endpointCommon';
import type { Message } from '@/imClient/records';
import type { MessageConversationContext } from '@/messages/contracts';

/** Answers its item for a message that the action fits, and nothing for any other. */
export type MenuEntry = (message: Message, context: MessageConversationContext) => MessageContextMenuItem | undefined;
