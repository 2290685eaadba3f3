// What the service is sent for a new summary.
import type { ChannelRef } from '@/imClient/channelIds';
import type { MemberCandidate } from '../selectors/ChatSelectorModal';
import type { ChosenDocument } from '../selectors/documents/documentRecords';
import type { CreateAgentSummaryBody, CreateSummaryBody } from '../service/calls/tasks';
import { type ChatCandidate, SourceType, SummaryMode } from '../service/records';
import { deriveSummaryTitle } from '../service/requestTexts';
import { getOriginChannelType, sourceOfChat } from '../service/sources';

/** Chats or documents, never both, and people only beside chats. */
export interface ChosenSources {
  chats: readonly ChatCandidate[];
  documents: readonly ChosenDocument[];
  members: readonly MemberCandidate[];
}

/** The origin is the chat beside which the page is open, whichever chats are read. Throws for a chat that can't be one. */
export function createTaskBody(
  topic: string,
  { chats, documents, members }: ChosenSources,
  origin: ChannelRef | undefined,
): CreateSummaryBody {
  const body = { topic: topic.trim(), title: deriveSummaryTitle(topic), summary_mode: SummaryMode.BY_PERSON };
  if (documents.length > 0) {
    return { ...body, sources: documents.map(({ docId }) => ({ source_type: SourceType.DOCUMENT, source_id: docId })) };
  }
  return {
    ...body,
    ...(origin && { origin_channel_id: origin.channelID, origin_channel_type: getOriginChannelType(origin) }),
    ...(chats.length > 0 && { sources: chats.map(sourceOfChat) }),
    ...(members.length > 0 && { participants: members.map(({ uid }) => ({ user_id: uid })) }),
  };
}

interface AgentConversation {
  sessionId: string;
  /** Of the last message that was answered. */
  requestId: string;
  chats: readonly ChatCandidate[];
  quotedTaskId?: number;
}

export function createAgentTaskBody(
  title: string,
  { sessionId, requestId, chats, quotedTaskId }: AgentConversation,
): CreateAgentSummaryBody {
  const [first, ...others] = chats.map(sourceOfChat);
  return {
    session_id: sessionId,
    title,
    ...(requestId && { request_id: requestId }),
    ...(first && {
      origin_channel_id: first.source_id,
      origin_channel_type: first.source_type,
      sources: [first, ...others],
    }),
    ...(quotedTaskId && { referenced_task_ids: [quotedTaskId] }),
  };
}
