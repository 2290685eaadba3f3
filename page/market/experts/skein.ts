// Skein runs agents. An expert of the market can be installed into one of its workspaces.
import { buildAcceptLanguage } from '@/framework/rest/acceptLanguage';
import { HttpError } from '@/framework/rest/http';
import { isCanceled } from '@/framework/rest/normalizeApiError';
import { t } from '@/framework/text/i18n';
import { type CodeTexts, extractErrorMessage, writeMarket } from '../client/marketFailure';
import { type MarketQuery, sendMarketRequest } from '../client/marketRequest';
import { SpaceCache } from '../client/SpaceCache';
import { EXPERT_CODE_TEXTS } from './expertApi';
import type { ExpertKind, ExpertRef } from './records';

export interface SkeinWorkspace {
  id: string;
  name: string;
}

export interface SkeinRuntime extends SkeinWorkspace {
  status?: string;
}

const CONVOY_BASE = '/convoy/api/v1';

const workspaces = new SpaceCache<SkeinWorkspace[]>();
const runtimes = new SpaceCache<SkeinRuntime[]>();

export function getSkeinWorkspaces(): Promise<SkeinWorkspace[]> {
  return workspaces.get('', () => readConvoyList('/workspaces'));
}

export function getSkeinRuntimes(workspaceId: string): Promise<SkeinRuntime[]> {
  return runtimes.get(workspaceId, () => readConvoyList('/runtimes', { workspace_id: workspaceId }));
}

/** Fetches ahead what the dialog will offer first. */
export async function prefetchSkeinTargets(): Promise<void> {
  try {
    const [first] = await getSkeinWorkspaces();
    if (first) await getSkeinRuntimes(first.id);
  } catch {
    // The dialog asks again and tells the user.
  }
}

interface WireTarget {
  id: string;
  name?: string | null;
  status?: string;
}

/** Skein answers with the bare list. Its refusal says nothing about the login to the client. */
async function readConvoyList(path: string, query?: MarketQuery): Promise<SkeinRuntime[]> {
  const headers = { 'Accept-Language': buildAcceptLanguage() };
  const request = { apiPath: CONVOY_BASE, path, query, headers, keepsLogin: true, isOptional: true };
  const { data } = await sendMarketRequest<WireTarget[] | null | undefined>(request).catch((error: unknown) => {
    if (isCanceled(error)) throw error;
    // Where nothing answers for Skein, that may be a page of HTML.
    if (error instanceof HttpError && error.isForeign) throw badResponse();
    throw new Error(extractErrorMessage(error, EXPERT_CODE_TEXTS));
  });
  const list = data ?? [];
  if (!Array.isArray(list)) throw badResponse();
  return list.map(({ id, name, status }) => ({ id, name: name ?? id, status }));
}

const badResponse = () => new Error(t('mcp.expert.skeinBadResponse'));

const INSTALL_TEXTS: Record<ExpertKind, CodeTexts> = {
  agent: installTexts('mcp.expert.installConflict'),
  squad: installTexts('mcp.expert.installConflictSquad'),
};

function installTexts(conflict: CodeTexts[string]): CodeTexts {
  return {
    ...EXPERT_CODE_TEXTS,
    CONFLICT: conflict,
    FORBIDDEN: 'mcp.expert.installForbidden',
    NOT_FOUND: 'mcp.expert.installNotFound',
    UPSTREAM_UNAVAILABLE: 'mcp.expert.skeinUnavailable',
  };
}

/** Has the market's service install an expert, or a squad with all its members. */
export async function installToSkein(
  { id, kind }: Pick<ExpertRef, 'id' | 'kind'>,
  target: { workspaceId: string; runtimeId: string },
): Promise<void> {
  const body = { plugin_id: id, workspace_id: target.workspaceId, runtime_id: target.runtimeId };
  const request = { method: 'POST', path: '/plugins/install', body } as const;
  const made = await writeMarket<{ agent_id?: string; squad_id?: string } | undefined>(request, INSTALL_TEXTS[kind]);
  if (!(kind === 'squad' ? made?.squad_id : made?.agent_id)) throw new Error(t('mcp.expert.installFailed'));
}

const READY_STATUSES = ['online', 'ready', 'running', 'active'];

/** One that tells no status counts as ready. The others can be chosen, too. */
export function isRuntimeReady({ status }: Pick<SkeinRuntime, 'status'>): boolean {
  return !status || READY_STATUSES.includes(status.toLowerCase());
}
