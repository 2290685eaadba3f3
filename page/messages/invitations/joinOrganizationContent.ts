/*
 * Keeps what an invitation to an organization carries: a code, the inviter and the organization,
 * the latter two each with an id and a name. `decodeJSON` fills the fields, passing names through
 * `nameOf` and the rest through `textOf`; before that they are empty strings.
 */
import { t } from '@/framework/text/i18n';
import { MessageContentTypeConst } from '@/im/model/contentTypes';
import { MessageContent, nameOf, textOf } from '@/imClient/contents';
import type { JsonObject } from '@/imClient/frames';

export class JoinOrganizationContent extends MessageContent {
  code = '';
  inviter = '';
  inviter_name = '';
  org_id = '';
  org_name = '';

  override get contentType(): number {
    return MessageContentTypeConst.joinOrganization;
  }

  override get conversationDigest(): string {
    return t('base.message.digest.joinOrganization');
  }

  override decodeJSON(json: JsonObject): void {
    this.code = textOf(json.code);
    this.inviter = textOf(json.inviter);
    this.inviter_name = nameOf(json.inviter_name);
    this.org_id = textOf(json.org_id);
    this.org_name = nameOf(json.org_name);
  }
}
