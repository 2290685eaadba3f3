// What is left of each chat's conversation with the agent when its page closes. Signing out removes it.
import { generateUUID } from '@/framework/app/deviceIdentity';
import { ZERuv } from '@/framework/app/ZERuv';
import { AGENT_CHAT_KEY, keepConversation, takeConversation } from './leftConversations';
import type { ChatCandidate, SummaryTaskReference } from './records';

/** Stands for the chat of a conversation that belongs to none. */
const NO_CHAT = '__workbench__';

export interface AgentChatPlace {
  spaceId: string;
  chatId: string | undefined;
}

export interface AgentConversation {
  /** Empty until the first message. */
  sessionId: string;
  /** Of the last message that was answered. */
  requestId?: string;
  /** The earlier summary that the new one builds upon. */
  reference?: SummaryTaskReference;
  /** What the agent has read. */
  chats?: readonly ChatCandidate[];
}

/** Several users and spaces can have a chat in common, or none. */
const keyOf = ({ spaceId, chatId }: AgentChatPlace) =>
  `${AGENT_CHAT_KEY}${ZERuv.loginInfo.uid}/${spaceId}/${chatId || NO_CHAT}`;

export const genSessionId = generateUUID;
export const genRequestId = generateUUID;

export function takeAgentChat(place: AgentChatPlace): AgentConversation {
  return takeConversation<AgentConversation>(keyOf(place));
}

export function keepAgentChat(place: AgentChatPlace, conversation?: AgentConversation): void {
  keepConversation(keyOf(place), conversation);
}
