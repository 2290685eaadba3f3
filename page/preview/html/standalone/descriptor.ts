// How the chat tells a new tab which attachment to show: by a record in that tab's session storage.

import { SID_KEY } from '@/framework/session/ownership';
import { safeSessionStorage } from '@/framework/session/safeStorage';
import { recordOf } from '@/messages/payload';
import {
  type Attachment,
  assertHttpUrl,
  HtmlAttachmentError,
  isBrowserHtmlAttachment,
  isHtmlAttachment,
} from '../runtime/attachment';
import { currentAttachmentSession } from '../runtime/session';
import { HTML_PREVIEW_PAGE_PATH } from './pagePath';

export interface HtmlPreviewDescriptor {
  version: 1;
  /** Also the fragment of the tab's address. */
  id: string;
  ownerUid: string;
  ownerSessionId: string;
  spaceId: string;
  file: Attachment;
}

/**
 * Matches the 36 lowercase hex digits and dashes that crypto.randomUUID gives, so an empty or
 * foreign fragment is turned down before the storage is asked.
 */
const ID = /^[0-9a-f-]{36}$/;
const MAX_LENGTH = 64 * 1024;

export const htmlPreviewDescriptorKey = (id: string) => `zuno.html-preview.${id}`;

export function openHtmlPreviewTab(attachment: Attachment): void {
  if (!isBrowserHtmlAttachment(attachment)) return;
  const session = currentAttachmentSession();
  if (!session) throw new HtmlAttachmentError('expired');

  const { uid, token, sessionId, spaceId } = session;
  const { url, name, extension, size, sourceUrl, downloadUrl } = attachment;
  const id = crypto.randomUUID();
  // Cut off at the first question mark or hash: a base that ends in /chat?x=1#top is kept as
  // /chat.
  const previewBaseUrl = document.baseURI.replace(/[?#].*/, '');
  // Built while there is no tab yet, so an address that assertHttpUrl refuses throws without
  // leaving a blank one behind.
  const file = { url: assertHttpUrl(url), name, extension, size, sourceUrl, downloadUrl, previewBaseUrl };
  const descriptor: HtmlPreviewDescriptor = { version: 1, id, ownerUid: uid, ownerSessionId: sessionId, spaceId, file };
  const entries = {
    [SID_KEY]: sessionId,
    [`uid${sessionId}`]: uid,
    [`token${sessionId}`]: token,
    [htmlPreviewDescriptorKey(id)]: JSON.stringify(descriptor),
  };

  // A blank tab has the origin of its opener, which is what lets the chat write to its storage.
  // Opening with noopener would return null, so the link back is cut by hand below.
  const tab = window.open('about:blank', '_blank');
  try {
    if (tab) tab.opener = null;
    if (!tab || tab.opener) throw new Error('There is no tab that is cut off from the chat');
    // Written before the tab moves on, since the page there looks for its descriptor under the id
    // in its fragment. The replace then leaves no blank page in the tab's history.
    for (const [key, value] of Object.entries(entries)) tab.sessionStorage.setItem(key, value);
    tab.location.replace(`${location.origin}${HTML_PREVIEW_PAGE_PATH}#${id}`);
  } catch {
    // Also reached when the storage refuses an entry, so the half-prepared tab is closed and the
    // caller sees the same popupBlocked error.
    tab?.close();
    throw new HtmlAttachmentError('popupBlocked');
  }
}

/** That of the tab's address. None when anything about it is wrong. */
export function readHtmlPreviewDescriptor(id = location.hash.slice(1)): HtmlPreviewDescriptor | undefined {
  const text = ID.test(id) && safeSessionStorage.getItem(htmlPreviewDescriptorKey(id));
  if (!text || text.length > MAX_LENGTH) return undefined;
  try {
    const { version, id: ownId, ownerUid, ownerSessionId, spaceId, file } = recordOf(JSON.parse(text));
    const hasOwner = isFilled(ownerUid) && isFilled(ownerSessionId) && isText(spaceId);
    if (version !== 1 || ownId !== id || !hasOwner || !isAttachment(file)) return undefined;
    assertHttpUrl(file.url);
    // Without a base of its own the file takes this page's address. A base on another origin makes
    // the whole descriptor undefined.
    const base = new URL(assertHttpUrl(file.previewBaseUrl ?? location.href));
    const isValid = isHtmlAttachment(file) && base.origin === location.origin;
    return isValid ? { version, id, ownerUid, ownerSessionId, spaceId, file } : undefined;
  } catch {
    return undefined;
  }
}

function isAttachment(value: unknown): value is Attachment {
  // JSON drops fields that are undefined, so the optional ones come back missing and get a default
  // that passes. A null gets no default and fails, as does a size written as the text "5".
  const { url, name, extension, size = 0, sourceUrl = '', downloadUrl = '', previewBaseUrl = '' } = recordOf(value);
  const hasTexts = [url, name, extension, sourceUrl, downloadUrl, previewBaseUrl].every(isText);
  return hasTexts && Number.isFinite(size) && Number(size) >= 0;
}

const isText = (value: unknown) => typeof value === 'string';

const isFilled = (value: unknown): value is string => isText(value) && value !== '';
