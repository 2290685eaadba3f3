// The workbench's conversation as the page keeps it. `adapt.ts` makes these records from the service's answers, and
// none of them is ever changed in place.

import type { ChatType } from '../../service/records';
import type { SummaryTimeRange } from '../../service/timeRanges';
import type { SummaryWorkbenchTemplate } from '../../templates/templateChoice';
import type { PreviewType, SummaryWorkspaceAction, SummaryWorkspaceResultType, WorkflowType } from './wireRecords';

export interface ScopeChannel {
  chatId: string;
  chatType: ChatType;
  name: string;
  isArchived?: boolean;
}

export interface ScopeDocument {
  documentId: string;
  title: string;
}

export interface ScopeParticipant {
  userId: string;
  userName?: string;
}

/** What a summary is to cover. */
export interface SummaryWorkbenchScope {
  selectedChannels: ScopeChannel[];
  documents: ScopeDocument[];
  participants: ScopeParticipant[];
  template: SummaryWorkbenchTemplate | null;
  timeRange: SummaryTimeRange | null;
  referencedTaskIds: number[];
}

export type ContextKind = 'chat' | 'document' | 'participant' | 'template' | 'time_range' | 'reference';

/** One chip of the scope. A referenced summary has a place of its own. */
export interface SummaryWorkbenchContextItem {
  id: string;
  kind: Exclude<ContextKind, 'reference'>;
  label: string;
}

interface ArtifactBase {
  /** The assistant's message that brought it. */
  messageId: string;
  /** The scope that it was made for. */
  scopeVersion: number;
  availableActions: SummaryWorkspaceAction[];
}

/** A summary that can be saved. */
export interface SummaryWorkbenchPreview extends ArtifactBase {
  resultType: PreviewType;
  version: number;
  content: string;
  /** What the agent took for granted. */
  assumptions: string[];
}

/** A team summary that waits for the user's word. */
export interface SummaryWorkbenchProposal extends ArtifactBase {
  resultType: 'workflow_confirmation';
  proposalVersion: number;
  /** Goes back to the service unchanged with the confirmation. */
  proposalToken: string;
  participantNames: string[];
  requirement: string;
  templateLabel?: string;
  timeRangeLabel?: string;
}

/** A summary task that was started from the conversation. */
export interface SummaryWorkbenchWorkflow extends ArtifactBase {
  resultType: WorkflowType;
  taskId: number;
  taskTitle: string;
  participantCount?: number;
}

export type SummaryWorkbenchArtifact = SummaryWorkbenchPreview | SummaryWorkbenchProposal | SummaryWorkbenchWorkflow;

/** The service's word on the scope and on what came of the conversation. After every turn it replaces the page's own. */
export interface SummaryAuthoritativeState {
  scope: SummaryWorkbenchScope;
  /** Grows with every change of the scope. */
  scopeVersion: number;
  currentPreview: SummaryWorkbenchPreview | null;
  pendingProposal: SummaryWorkbenchProposal | null;
  workflow: SummaryWorkbenchWorkflow | null;
}

export interface ProcessStep {
  phase: string;
  count?: number;
}

/** How an answer came about. */
export interface SummaryMessageProcess {
  status: 'running' | 'completed' | 'failed';
  steps: ProcessStep[];
}

export interface SummaryWorkbenchMessage {
  id: string;
  role: 'user' | 'assistant';
  content: string;
  resultType?: SummaryWorkspaceResultType;
  scopeVersion: number;
  /** What the answer brought. It stays with its message when a later one takes its place. */
  artifact?: SummaryWorkbenchArtifact;
  process?: SummaryMessageProcess;
}

export interface SummaryWorkbenchModel extends SummaryAuthoritativeState {
  /** Oldest first. */
  messages: SummaryWorkbenchMessage[];
}

/** The answer to a message or to a confirmation. */
export interface SummaryWorkbenchResponse {
  sessionId: string;
  message: SummaryWorkbenchMessage;
  state: SummaryAuthoritativeState;
}

/** A conversation as the service remembers it. */
export interface SummaryWorkbenchSession {
  sessionId: string;
  model: SummaryWorkbenchModel;
}
