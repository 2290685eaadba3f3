// What a host that embeds the chat tells it about the workspace to which a group is linked.
import { createContext } from 'react';
import { isJsonObject } from '@/imClient/frames';

const MAX_NAME_LENGTH = 256;
const MANAGE_DISABLED_REASONS = [
  'workspace_membership',
  'group_role',
  'system_group',
  'denied',
  'unavailable',
] as const;
const SOURCES = ['created_in_project', 'linked_existing', 'unknown'] as const;

export interface WorkspaceGroupRequest {
  channelId: string;
  channelType: number;
}

export interface WorkspaceGroupContext extends WorkspaceGroupRequest {
  projectId: string;
  projectName: string;
  groupName: string;
  linkedBy?: string;
  linkedByName: string;
  linkedAt?: string;
  manageDisabledReason?: (typeof MANAGE_DISABLED_REASONS)[number];
  source: (typeof SOURCES)[number];
  canOpen: boolean;
  canManage: boolean;
  /** The system keeps the link of such a group. */
  isAllMemberGroup: boolean;
}

type Relation = WorkspaceGroupRequest & { projectId: string };

export interface WorkspaceGroupHost {
  /** Null when the group has no relation. */
  getContext(request: WorkspaceGroupRequest, signal: AbortSignal): Promise<WorkspaceGroupContext | null>;
  /** The listener gets the group whose relation changed, or nothing when any may have. */
  subscribe(listener: (changed?: WorkspaceGroupRequest) => void): () => void;
  open(relation: Relation): Promise<unknown>;
  manage(relation: Relation & { presentation?: { linkedBy: string; linkedByName: string } }): Promise<unknown>;
}

/** The relation can't be read, which shows as none. Only the reason "scope" may pass, and is tried again. */
export class WorkspaceGroupReadUnavailable extends Error {
  override readonly name = 'WorkspaceGroupReadUnavailable';
  readonly reason: string;

  constructor(reason: string) {
    super(`Workspace group read unavailable: ${reason}`);
    this.reason = reason;
  }
}

export const WorkspaceGroupHostContext = createContext<WorkspaceGroupHost | null>(null);

/** A host puts it above the chat page. @public */
export const WorkspaceGroupProvider = WorkspaceGroupHostContext.Provider;

/** Without control characters, and without those that turn the direction of the text around it. */
function isWorkspaceGroupDisplayText(value: unknown): value is string {
  return typeof value === 'string' && !/[\p{Cc}\p{Bidi_Control}]/u.test(value);
}

function isWorkspaceGroupDisplayName(value: unknown): boolean {
  return isWorkspaceGroupDisplayText(value) && value.length <= MAX_NAME_LENGTH;
}

export function isWorkspaceGroupContext(
  candidate: unknown,
  request: WorkspaceGroupRequest,
): candidate is WorkspaceGroupContext {
  if (!isJsonObject(candidate)) return false;
  const { projectId, projectName, linkedBy, linkedAt, manageDisabledReason } = candidate;
  return (
    candidate.channelId === request.channelId &&
    candidate.channelType === request.channelType &&
    typeof projectId === 'string' &&
    projectId.trim() !== '' &&
    isWorkspaceGroupDisplayText(projectName) &&
    projectName.trim() !== '' &&
    isWorkspaceGroupDisplayText(candidate.groupName) &&
    (linkedBy === undefined || (typeof linkedBy === 'string' && /^[!-~]{0,256}$/.test(linkedBy))) &&
    isWorkspaceGroupDisplayName(candidate.linkedByName) &&
    (linkedAt === undefined || typeof linkedAt === 'string') &&
    (manageDisabledReason === undefined || MANAGE_DISABLED_REASONS.some((known) => known === manageDisabledReason)) &&
    SOURCES.some((known) => known === candidate.source) &&
    [candidate.canOpen, candidate.canManage, candidate.isAllMemberGroup].every((flag) => typeof flag === 'boolean')
  );
}

export function canManageRelation({ canManage, isAllMemberGroup }: WorkspaceGroupContext): boolean {
  return canManage && !isAllMemberGroup;
}
