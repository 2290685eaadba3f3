// Turning a summary into a document, which a documents integration offers where there is one.
import { ZERuv } from '@/framework/app/ZERuv';
import { EndpointID } from '@/framework/registry/endpointKeys';
import { isHttpOrigin } from '@/framework/rest/webOrigin';
import { isJsonObject } from '@/imClient/frames';
import type { DocumentLink } from '../records';

const DOCUMENT_ID = /^[\w-]{1,128}$/;

class DocsCapabilityUnavailableError extends Error {
  override readonly name = 'DocsCapabilityUnavailableError';

  constructor() {
    super('docs capability is not available in this deployment');
  }
}

export function isDocsConvertAvailable(): boolean {
  return ZERuv.remoteConfig.docsOn && ZERuv.endpointManager.get(EndpointID.docsConvertMarkdown) !== undefined;
}

/** The integration's own failures come through; `convertDocErrorMessage` explains them. */
export async function convertSummaryToDoc(title: string, markdown: string): Promise<DocumentLink> {
  if (!isDocsConvertAvailable()) throw new DocsCapabilityUnavailableError();
  return (await ZERuv.endpointManager.invoke(EndpointID.docsConvertMarkdown, { title, markdown })) as DocumentLink;
}

/** The link, if it leads to a document of this origin and nowhere else. */
export function validateDocsDocumentLink(
  link: unknown,
  origin: string,
  options: { allowRelative?: boolean } = {},
): DocumentLink | undefined {
  if (!isJsonObject(link) || typeof link.docId !== 'string' || !DOCUMENT_ID.test(link.docId)) return undefined;
  const { docId, url } = link;
  const base = URL.parse(origin);
  if (!base || !isHttpOrigin(origin) || base.username || base.password || base.search || base.hash) return undefined;
  const address = `${base.origin}/d/${docId}`;
  const isValid = url === address || (options.allowRelative && url === `/d/${docId}`);
  return isValid ? { docId, url: address } : undefined;
}
