/*
 * Holds what a shared document's card says and carries it between the message's JSON and the
 * views. Decoding replaces an unfit id with an empty one and an unknown kind or permission with a
 * default, so that readers needn't check them again. Encoding writes the fields as they are now,
 * not the JSON that came.
 */
import { t } from '@/framework/text/i18n';
import { MessageContentTypeConst } from '@/im/model/contentTypes';
import { MessageContent, nameOf, textOf } from '@/imClient/contents';
import type { JsonObject } from '@/imClient/frames';

const KINDS = ['doc', 'board', 'sheet', 'html'] as const;
const PERMISSIONS = ['reader', 'commenter', 'writer'] as const;
/**
 * Neither a dot nor a slash fits, so "../x" is no id and can't change the path of an address it is
 * put into.
 */
const DOC_IDENTIFIER_RE = /^[\w-]{1,128}$/;

export type DocumentKind = (typeof KINDS)[number];

export function isValidDocIdentifier(value: unknown): value is string {
  return typeof value === 'string' && DOC_IDENTIFIER_RE.test(value);
}

/** A document of the service, forwarded as a card. */
export class DocumentShareCardContent extends MessageContent {
  docId = '';
  spaceId = '';
  kind: DocumentKind = 'doc';
  title = '';
  ownerName = '';
  // These three only travel on: the card opens the document by its id and asks for the viewer's own access.
  updatedAt = '';
  url = '';
  permission: (typeof PERMISSIONS)[number] = 'reader';

  override get contentType(): number {
    return MessageContentTypeConst.docShareCard;
  }

  override get conversationDigest(): string {
    // A title of blanks counts as none here, while the field itself stays as it is.
    const title = this.title.trim();
    return title
      ? t('base.message.digest.docShareCard', { values: { title } })
      : t('base.message.digest.docShareCardEmpty');
  }

  /**
   * Each field is set anew, so nothing remains of an earlier decoding.
   */
  override decodeJSON(json: JsonObject = {}): void {
    this.docId = isValidDocIdentifier(json.doc_id) ? json.doc_id : '';
    this.spaceId = isValidDocIdentifier(json.space_id) ? json.space_id : '';
    // Searching the list both checks the value and narrows its type: "slides" isn't found and
    // becomes "doc".
    this.kind = KINDS.find((kind) => kind === json.kind) ?? 'doc';
    this.title = nameOf(json.title);
    this.ownerName = nameOf(json.owner_name);
    this.updatedAt = textOf(json.updated_at);
    this.url = textOf(json.url);
    // An unknown value becomes the permission that allows least.
    this.permission = PERMISSIONS.find((permission) => permission === json.permission) ?? 'reader';
  }

  override encodeJSON(): JsonObject {
    return {
      type: this.contentType,
      doc_id: this.docId,
      space_id: this.spaceId,
      kind: this.kind,
      title: this.title,
      owner_name: this.ownerName,
      updated_at: this.updatedAt,
      url: this.url,
      permission: this.permission,
    };
  }
}
