// A persona is a grant: the user lets a bot of their own reply on their behalf ("obo").
import { APIClient } from '@/framework/rest/apiClient';
import { apiPath } from '@/framework/rest/apiPath';
import { isNotFound } from '@/framework/rest/normalizeApiError';
import { isJsonObject } from '@/imClient/frames';

export type OboId = string | number;

export interface OboGrant {
  id: OboId;
  grantee_bot_uid: string;
  grantee_bot_name?: string;
  persona_prompt?: string;
  active?: boolean;
  /** On: the bot replies everywhere but in the exclusions. Off: only in the inclusions. */
  global_enabled?: boolean | number;
  /** "draft" or "auto". */
  mode?: string;
}

/** One conversation of a grant: an exclusion when `enabled` is false, else an inclusion. */
export interface OboScope {
  id: OboId;
  channel_id: string;
  channel_type: number;
  enabled?: boolean;
}

export type OboGrantChanges = Pick<OboGrant, 'active' | 'global_enabled' | 'persona_prompt'>;

const api = APIClient.shared;

export async function listOboGrants(): Promise<OboGrant[]> {
  return asList(await api.get('obo/grants'));
}

export async function listOboGrantScopes(grantId: OboId): Promise<OboScope[]> {
  return asList(await api.get(apiPath`obo/grants/${grantId}/scopes`));
}

export async function createOboGrant(body: Omit<OboGrant, 'id'>): Promise<OboGrant> {
  return api.post('obo/grants', body);
}

export async function updateOboGrant(id: OboId, changes: OboGrantChanges): Promise<void> {
  await api.put(apiPath`obo/grants/${id}`, changes);
}

export async function deleteOboGrant(id: OboId): Promise<void> {
  await api.delete(apiPath`obo/grants/${id}`);
}

export async function createOboScope(body: Omit<OboScope, 'id'> & { grant_id: OboId }): Promise<OboScope> {
  return api.post('obo/scopes', body);
}

export async function deleteOboScope(id: OboId): Promise<void> {
  await api.delete(apiPath`obo/scopes/${id}`);
}

/** Whether a failure says that this deployment doesn't offer personas. */
export function isOboMissing(failure: unknown): boolean {
  return isNotFound(failure);
}

export function botNameOf(grant: OboGrant): string {
  return grant.grantee_bot_name || grant.grantee_bot_uid;
}

function asList<Entry>(reply: unknown): Entry[] {
  if (Array.isArray(reply)) return reply;
  return isJsonObject(reply) && Array.isArray(reply.items) ? reply.items : [];
}
