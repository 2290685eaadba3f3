/*
 * Describes a contact as the contacts cache keeps it, and holds a channel's QR code answer, whose
 * missing fields `fill` turns into empty text, also when an earlier answer had filled them.
 */
import type { NameFields } from '../people/displayName';

export const ContactsStatus = { Blacklist: 2 } as const;

export interface Contacts {
  uid: string;
  name: string;
  remark?: string;
  version?: string;
  avatar?: string;
  status?: number;
  follow?: number;
  vercode?: string;
  robot?: boolean;
  category?: string;
  /** What else the service says of a space's member. */
  orgData?: NameFields;
}

export class ChannelQrcodeResp {
  qrcode = '';
  expire = '';
  invite_url = '';

  fill(json: { qrcode?: string; expire?: string; invite_url?: string }): void {
    this.qrcode = json.qrcode ?? '';
    this.expire = json.expire ?? '';
    this.invite_url = json.invite_url ?? '';
  }
}
