// What a summary may cover together: chats or documents, and people only where one can tell who belongs.

import { t } from '@/framework/text/i18n';
import type { MemberCandidate } from '../../selectors/ChatSelectorModal';
import type { ChatCandidate } from '../../service/records';
import { createLastDaysTimeRange, PRESET_DAYS } from '../../service/timeRanges';
import type { ContextKind, ScopeChannel, ScopeDocument, SummaryWorkbenchScope } from '../protocol/records';
import { serializeSummaryWorkbenchScope } from '../protocol/scopeContext';

export const MAX_SCOPE_CHATS = 30;
const PRESET_TEXTS = { 7: 'last7d', 15: 'last15d', 30: 'lastMonth' } as const;

export const EMPTY_SCOPE: SummaryWorkbenchScope = {
  selectedChannels: [],
  documents: [],
  participants: [],
  template: null,
  timeRange: null,
  referencedTaskIds: [],
};

/** Equal for scopes that ask the service for the same, in whichever order they name it. */
export function scopeFingerprint(scope: SummaryWorkbenchScope): string {
  const context = serializeSummaryWorkbenchScope(scope);
  return JSON.stringify({
    ...context,
    selected_channels: sortedBy(context.selected_channels, (chat) => `${chat.chat_type}\0${chat.chat_id}`),
    documents: sortedBy(context.documents, (document) => document.document_id),
    participants: sortedBy(context.participants, (participant) => participant.user_id),
    referenced_task_ids: context.referenced_task_ids.toSorted((a, b) => a - b),
  });
}

export function sameSummaryWorkbenchScope(a: SummaryWorkbenchScope, b: SummaryWorkbenchScope): boolean {
  return scopeFingerprint(a) === scopeFingerprint(b);
}

function sortedBy<Item>(items: Item[], keyOf: (item: Item) => string): Item[] {
  return items.toSorted((a, b) => (keyOf(a) < keyOf(b) ? -1 : 1));
}

// People

export function canSelectParticipants({ documents, selectedChannels }: SummaryWorkbenchScope): boolean {
  const onlyGroups = selectedChannels.every(({ chatType }) => chatType === 'group');
  return documents.length === 0 && selectedChannels.length <= MAX_SCOPE_CHATS && onlyGroups;
}

/** Names where the people come from: another key, other people. Nothing when none can be chosen. */
export function participantSourceKey(scope: SummaryWorkbenchScope): string | undefined {
  if (!canSelectParticipants(scope)) return undefined;
  const groups = scope.selectedChannels.map(({ chatId }) => `group:${chatId}`);
  return groups.toSorted().join('|') || 'space';
}

export function retainValidParticipants(
  scope: SummaryWorkbenchScope,
  members: readonly MemberCandidate[],
): SummaryWorkbenchScope {
  const known = new Set(members.map(({ uid }) => uid));
  return { ...scope, participants: scope.participants.filter(({ userId }) => known.has(userId)) };
}

// Sources

/** Choosing nothing where nothing was chosen leaves the other kind of source alone. */
export function replaceSelectedChannels(
  scope: SummaryWorkbenchScope,
  selectedChannels: ScopeChannel[],
): SummaryWorkbenchScope {
  if (scope.selectedChannels.length === 0 && selectedChannels.length === 0) return scope;
  const next = { ...scope, selectedChannels, documents: [] };
  return canSelectParticipants(next) ? next : { ...next, participants: [] };
}

/** A document has neither members nor a period. */
export function replaceSelectedDocuments(
  scope: SummaryWorkbenchScope,
  documents: ScopeDocument[],
): SummaryWorkbenchScope {
  if (scope.documents.length === 0 && documents.length === 0) return scope;
  return { ...scope, documents, selectedChannels: [], participants: [], timeRange: null };
}

export function removeScopeContext(scope: SummaryWorkbenchScope, kind: ContextKind, id: string): SummaryWorkbenchScope {
  switch (kind) {
    case 'chat':
      return replaceSelectedChannels(
        scope,
        scope.selectedChannels.filter(({ chatId }) => chatId !== id),
      );
    case 'document':
      return { ...scope, documents: scope.documents.filter(({ documentId }) => documentId !== id) };
    case 'participant':
      return { ...scope, participants: scope.participants.filter(({ userId }) => userId !== id) };
    case 'template':
      return { ...scope, template: null };
    case 'time_range':
      return { ...scope, timeRange: null };
    case 'reference':
      return { ...scope, referencedTaskIds: scope.referencedTaskIds.filter((taskId) => String(taskId) !== id) };
  }
}

/** Whether the scope says enough to begin with. People alone don't say what they should report on. */
export function canGenerateFromScope(scope: SummaryWorkbenchScope): boolean {
  const { participants, template, selectedChannels, documents } = scope;
  return template !== null || (participants.length === 0 && selectedChannels.length + documents.length > 0);
}

/** The chat from which the workbench was opened, and the summary that is to be refined. */
export function initialScopeFor(origin?: ChatCandidate, referencedTaskId?: number): SummaryWorkbenchScope {
  return {
    ...EMPTY_SCOPE,
    selectedChannels: origin ? chatCandidatesToScope([origin]) : [],
    referencedTaskIds: referencedTaskId ? [referencedTaskId] : [],
  };
}

/** A preset that was kept covers the last days anew, unless the conversation is about the former ones already. */
export function countDaysAnew(scope: SummaryWorkbenchScope, current: SummaryWorkbenchScope): SummaryWorkbenchScope {
  const { timeRange } = scope;
  const days = PRESET_DAYS.find((days) => timeRange?.label === t(`summary.timeRange.${PRESET_TEXTS[days]}`));
  if (!timeRange || !days || timeRange.start === current.timeRange?.start) return scope;
  return { ...scope, timeRange: createLastDaysTimeRange(Date.now(), days, timeRange.label) };
}

// The forms in which the pickers take and give what they choose from

export function chatCandidatesToScope(chats: readonly ChatCandidate[]): ScopeChannel[] {
  return chats.map(({ chat_id, chat_type, name, is_archived }) => ({
    chatId: chat_id,
    chatType: chat_type,
    name,
    isArchived: is_archived,
  }));
}

export function scopeChannelsToCandidates(chats: readonly ScopeChannel[]): ChatCandidate[] {
  return chats.map(({ chatId, chatType, name, isArchived }) => ({
    chat_id: chatId,
    chat_type: chatType,
    name,
    member_count: null,
    is_archived: isArchived,
  }));
}
