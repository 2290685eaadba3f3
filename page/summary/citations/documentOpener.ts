import { ZERuv } from '@/framework/app/ZERuv';
import { beginDeed } from '@/framework/controls/deed';
import { buildDocLink } from '@/framework/navigation/docLink';
import { EndpointID } from '@/framework/registry/endpointKeys';
import { openDocHit } from '@/search/links/openHit';
import type { DocumentLink } from '../service/records';

/** The space or the login has changed since the opener was taken, so the document may be another account's. */
class DocumentOpenerExpired extends Error {
  readonly document: DocumentLink;

  constructor(document: DocumentLink) {
    super('document opener scope expired');
    this.document = document;
  }
}

type DocumentOpener = (document: DocumentLink) => Promise<void>;

/** What shows documents within the app, if anything does. Take it before whatever has to be awaited first. */
export function getDocsDocumentOpener(): DocumentOpener | undefined {
  const handler = ZERuv.endpointManager.get(EndpointID.docsOpenDocument)?.handler as
    | ((document: DocumentLink, spaceId: string) => unknown)
    | undefined;
  if (!handler) return undefined;
  const readScope = () => [ZERuv.shared.currentSpaceId, ZERuv.loginInfo.uid, ZERuv.loginInfo.token];
  const scope = readScope();
  return async (document) => {
    if (readScope().some((value, place) => value !== scope[place])) throw new DocumentOpenerExpired(document);
    await handler(document, ZERuv.shared.currentSpaceId);
  };
}

/** Call it within the click, or the browser takes the tab for a pop-up. */
export async function openCitedDocument(docId: string): Promise<void> {
  const open = getDocsDocumentOpener();
  if (!open) return openDocHit({ docId });
  const complain = beginDeed('base.globalSearch.docs.popupBlocked');
  try {
    await open({ docId, url: buildDocLink({ docId }) });
  } catch {
    complain(undefined, { tone: 'warning' });
  }
}
