import { ZERuv } from '@/framework/app/ZERuv';
import { isSafeUrl } from '@/framework/format/security';
import { apiPath } from '@/framework/rest/apiPath';
import { ApiFailure } from '@/framework/rest/normalizeApiError';
import { recordOf } from '../payload';
import type { DocumentKind } from './documentShareCardContent';
import { type DocumentPreview, parsePreview } from './previewParsers';

export interface DocumentRef {
  kind: DocumentKind;
  docId: string;
  spaceId: string;
}

/** The answer tells at the same time whether the viewer may read the document. */
export interface DocumentPreviewResult {
  status: 'ready' | 'empty' | 'denied' | 'unavailable' | 'error';
  preview?: DocumentPreview;
}

const PREVIEW_TTL_MS = 30_000;
const ENDPOINTS = { doc: 'content', board: 'scene', sheet: 'sheet', html: 'html-preview' };

function getDocumentPreviewBody({ kind, docId, spaceId }: DocumentRef): Promise<unknown> {
  const { apiURL } = ZERuv.apiClient.config;
  const root = isSafeUrl(apiURL) ? `${new URL(apiURL).origin}/api/v1/` : '';
  return ZERuv.apiClient.get(
    root + apiPath`docs/${docId}/${ENDPOINTS[kind]}`,
    spaceId ? { headers: { 'X-Space-Id': spaceId }, param: { sp: spaceId } } : {},
  );
}

function statusOfFailure(failure: unknown): DocumentPreviewResult['status'] {
  if (!(failure instanceof ApiFailure)) return 'error';
  const { status } = failure;
  if (status === 403) return 'denied';
  if (status === 404 || status === 410) return 'unavailable';
  // The documents' routes give their code as a bare text, where the rest of the service has a record.
  const conflict = status === 409 && recordOf(failure.error.response?.data).error;
  if (conflict === 'unsupported_doc_type') return 'empty';
  return conflict === 'conflict' ? 'unavailable' : 'error';
}

interface ViewerTables {
  viewer: string;
  results: Map<string, { storedAt: number; result: DocumentPreviewResult }>;
  running: Map<string, Promise<DocumentPreviewResult>>;
}

/** One request and one result for all cards of a document. Nothing of one viewer ever reaches the next. */
export class DocumentPreviewCache {
  readonly #getBody: (document: DocumentRef) => Promise<unknown>;
  readonly #viewer: () => string;
  #held?: ViewerTables;

  constructor(getBody = getDocumentPreviewBody, viewer = () => ZERuv.loginInfo.uid) {
    this.#getBody = getBody;
    this.#viewer = viewer;
  }

  /** The result that `fetch` would give without a request. */
  peek(document: DocumentRef): DocumentPreviewResult | undefined {
    if (!document.docId) return { status: 'error' };
    const entry = this.#tables().results.get(keyOf(document));
    return entry && Date.now() - entry.storedAt < PREVIEW_TTL_MS ? entry.result : undefined;
  }

  /** Never rejects. `force` passes over a stored result, but joins a request that is under way. */
  async fetch(document: DocumentRef, { force = false } = {}): Promise<DocumentPreviewResult> {
    const known = force && document.docId ? undefined : this.peek(document);
    if (known) return known;

    const tables = this.#tables();
    const key = keyOf(document);
    const request =
      tables.running.get(key) ??
      this.#request(document).then((result): DocumentPreviewResult => {
        if (tables !== this.#tables()) return { status: 'error' };
        tables.running.delete(key);
        if (result.status !== 'error') tables.results.set(key, { storedAt: Date.now(), result });
        return result;
      });
    tables.running.set(key, request);
    return request;
  }

  async #request(document: DocumentRef): Promise<DocumentPreviewResult> {
    try {
      const preview = parsePreview(document.kind, await this.#getBody(document));
      return document.kind === 'html' && !preview ? { status: 'empty' } : { status: 'ready', preview };
    } catch (failure) {
      return { status: statusOfFailure(failure) };
    }
  }

  #tables(): ViewerTables {
    const viewer = this.#viewer();
    if (this.#held?.viewer !== viewer) this.#held = { viewer, results: new Map(), running: new Map() };
    return this.#held;
  }
}

function keyOf({ kind, docId, spaceId }: DocumentRef): string {
  return [kind, docId, spaceId].join('\0');
}

export const documentPreviews = new DocumentPreviewCache();
