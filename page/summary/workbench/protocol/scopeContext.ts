// The scope of a summary in the service's form and in the page's, and as chips.

import { remarkOr } from '@/im/channels/channelName';
import { knownChatName } from '../../selectors/knownNames';
import type { SummaryWorkbenchContextItem, SummaryWorkbenchScope } from './records';
import type { SummaryWorkspaceContext } from './wireRecords';

/** What the page alone knows of a scope stays out, and so does an unknown name. */
export function serializeSummaryWorkbenchScope(scope: SummaryWorkbenchScope): SummaryWorkspaceContext {
  // The two optional parts travel differently: without a template or a time range the service gets
  // `null`, while an absent `isArchived` or an empty `userName` becomes `undefined`, a key that
  // JSON leaves out.
  const { template, timeRange } = scope;
  return {
    selected_channels: scope.selectedChannels.map(({ chatId, chatType, name, isArchived }) => ({
      chat_id: chatId,
      chat_type: chatType,
      name,
      is_archived: isArchived,
    })),
    documents: scope.documents.map(({ documentId, title }) => ({ document_id: documentId, title })),
    participants: scope.participants.map(({ userId, userName }) => ({
      user_id: userId,
      user_name: userName || undefined,
    })),
    template: template && {
      template_id: template.templateId,
      label: template.label,
      requirement: template.requirement,
      version: template.version,
    },
    time_range: timeRange,
    referenced_task_ids: [...scope.referencedTaskIds],
  };
}

/** A summary covers documents or chats, and quotes one earlier summary at most: the rest of a wider context is left out. */
export function toWorkbenchScope(context: SummaryWorkspaceContext): SummaryWorkbenchScope {
  const { template, time_range: range } = context;
  // One document is enough to decide the form. A context with 1 document, 3 chats, 2 participants
  // and a time range becomes a scope with that document alone: chats and participants are empty
  // lists and the time range is `null`. The template is kept in both cases.
  const coversDocuments = context.documents.length > 0;
  // A missing title becomes the document's id, but an empty one passes `??` and stays empty until
  // the chips are made. Of the task ids `[12, 15]` only 12 is kept, and an empty list stays empty.
  return {
    selectedChannels: coversDocuments
      ? []
      : context.selected_channels.map(({ chat_id, chat_type, name, is_archived }) => ({
          chatId: chat_id,
          chatType: chat_type,
          name,
          isArchived: is_archived,
        })),
    documents: context.documents.map(({ document_id, title }) => ({
      documentId: document_id,
      title: title ?? document_id,
    })),
    participants: coversDocuments
      ? []
      : context.participants.map(({ user_id, user_name }) => ({ userId: user_id, userName: user_name })),
    template: template && {
      templateId: template.template_id,
      label: template.label,
      requirement: template.requirement,
      version: template.version,
    },
    timeRange: coversDocuments ? null : range,
    referencedTaskIds: context.referenced_task_ids.slice(0, 1),
  };
}

/** Whether the page's scope leaves out anything that the service's context has. */
export function isNarrower(scope: SummaryWorkbenchScope, context: SummaryWorkspaceContext): boolean {
  // Comparing lengths is enough for a scope that `toWorkbenchScope` made from the same context,
  // since that only drops entries and never swaps them. Documents and template are not compared
  // because it keeps both. With 1 document and 2 chats, 0 < 2 gives true.
  return (
    scope.referencedTaskIds.length < context.referenced_task_ids.length ||
    scope.selectedChannels.length < context.selected_channels.length ||
    scope.participants.length < context.participants.length ||
    (!scope.timeRange && !!context.time_range)
  );
}

export function contextItemsFromScope(scope: SummaryWorkbenchScope): SummaryWorkbenchContextItem[] {
  const { template, timeRange } = scope;
  // An unset template or time range puts `null` in the list. A time range has no id of its own, so
  // its start and end form one.
  const items: (SummaryWorkbenchContextItem | null)[] = [
    ...scope.selectedChannels.map(({ chatId, chatType, name }) => ({
      id: chatId,
      kind: 'chat' as const,
      label: knownChatName({ chat_id: chatId, chat_type: chatType, name }),
    })),
    ...scope.documents.map(({ documentId, title }) => ({
      id: documentId,
      kind: 'document' as const,
      label: title || documentId,
    })),
    ...scope.participants.map(({ userId, userName }) => ({
      id: userId,
      kind: 'participant' as const,
      label: remarkOr(userId, userName || userId),
    })),
    template && { id: template.templateId, kind: 'template', label: template.label },
    timeRange && { id: `${timeRange.start}:${timeRange.end}`, kind: 'time_range', label: timeRange.label },
  ];
  // TypeScript infers from this comparison that no `null` is left, which the return type needs.
  return items.filter((item) => item !== null);
}
