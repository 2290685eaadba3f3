// How the feature's pages tell each other what happened. Several lists and a task's page can be open at once, and
// none knows of the others.
import type { SummaryTaskReference } from './service/records';

declare module '@/framework/app/bus' {
  interface BusEvents {
    /** Every mounted list loads anew. */
    'summary-list-refresh-requested': undefined;
    'summary-space-changed': undefined;
    /** The menu shows another number. */
    'summary-attention-changed': undefined;
  }
}

interface TaskIds {
  taskIds: number[];
}

interface SummaryWindowEvents {
  /** A result was marked as read; the flags are what is left. */
  'summary-read': { taskId: number; isUnread?: boolean; needsAttention?: boolean; hasPendingSubmission?: boolean };
  /** The task's page that goes with the list has opened, or closed. */
  'summary-detail-active': { taskId: number };
  'summary-detail-inactive': { taskId: number };
  /** A run has ended or begun, so lists are out of date. */
  'summary-task-regenerated': TaskIds;
  /** A list has just asked for the status of these, so nobody else needs to. */
  'summary-batch-heartbeat': TaskIds;
  'summary-status-change': TaskIds;
  'summary-list-unmount': undefined;
  /** Opens the workbench with this summary quoted. */
  'summary-open-chat-with-reference': SummaryTaskReference;
  /** The chat is the one that the task came from; its id is empty without one. */
  'chat-summary-created': { taskId: number; channelId: string };
  'chat-summary-deleted': { taskId: number; channelId: string };
}

type SummaryWindowEvent = keyof SummaryWindowEvents;

type EventsByName = { [Name in SummaryWindowEvent]: CustomEvent<SummaryWindowEvents[Name]> };

declare global {
  interface WindowEventMap extends EventsByName {}
}

export function sendSummaryEvent<Name extends SummaryWindowEvent>(
  name: Name,
  ...[detail]: SummaryWindowEvents[Name] extends undefined ? [] : [detail: SummaryWindowEvents[Name]]
): void {
  window.dispatchEvent(new CustomEvent(name, { detail }));
}

/** Answers how to stop listening. */
export function listenToSummaryEvent<Name extends SummaryWindowEvent>(
  name: Name,
  listener: (detail: SummaryWindowEvents[Name]) => void,
): () => void {
  const listening = new AbortController();
  window.addEventListener(name, (event) => listener((event as EventsByName[Name]).detail), {
    signal: listening.signal,
  });
  return () => listening.abort();
}
