import { notFound, Refusal } from '../domain/Refusal';
import { getSpace, isInSpace, requireSpaceRole } from '../domain/spaces';
import { nameOf } from '../domain/users';
import type { Service } from '../service';
import { nextNumber, table } from '../store/table';
import { isSameAddress } from './addresses';

export type OutboundMode = 'manual_confirmation' | 'automatic_send';

/** Whose mailboxes a request is about: they belong to one person in one space. */
export interface Place {
  uid: string;
  spaceId: string;
}

/** An address at which mail arrives. The wire calls it an agent mailbox, and its folders mailboxes. */
export interface Mailbox {
  id: string;
  address: string;
  spaceId: string;
  ownerUid: string;
  /** The bot that works with this mail. */
  botId?: string;
  outboundMode: OutboundMode;
  deletable: boolean;
  /** The row stays, since nobody may have the address again. */
  deleted?: true;
  /** Senders whose mail is never junk. */
  trusted: string[];
  /** Raised with each change of the mail, for clients that wait for one. */
  changes: number;
}

const DOMAIN = 'agents.acme.test';
const MAX_MAILBOXES = 3;

const LOCAL_PART = /^(?=.{5,64}$)(?!.*\.\.)[a-z0-9][a-z0-9._-]*[a-z0-9]$/;
const RESERVED = 'abuse admin administrator hostmaster mailer-daemon noc postmaster root security webmaster'.split(' ');

export const mailboxes = table<Mailbox>('mailboxes');

const living = (service: Service) => [...mailboxes(service).values()].filter((mailbox) => !mailbox.deleted);

export function mailboxesOf(service: Service, { uid, spaceId }: Place): Mailbox[] {
  if (!isInSpace(service, spaceId, uid)) return [];
  return living(service).filter((mailbox) => mailbox.ownerUid === uid && mailbox.spaceId === spaceId);
}

export function getOwnMailbox(service: Service, place: Place, id: string): Mailbox {
  const mailbox = mailboxesOf(service, place).find((each) => each.id === id);
  if (!mailbox) throw notFound('mailbox');
  return mailbox;
}

/** Where mail to this address arrives; nothing if that isn't here. */
export function findMailbox(service: Service, address: string): Mailbox | undefined {
  return living(service).find((mailbox) => isSameAddress(mailbox.address, address));
}

export function createMailbox(service: Service, { uid, spaceId }: Place, typedName: string, deletable = true): Mailbox {
  requireSpaceRole(getSpace(service, spaceId), uid);
  const localPart = typedName.trim().toLowerCase();
  if (!LOCAL_PART.test(localPart) || RESERVED.includes(localPart)) {
    const texts = ['该邮箱名称不可用', 'This mailbox name is unavailable.'] as const;
    throw new Refusal(400, 'err.server.mailbox.name_invalid', ...texts);
  }
  const address = `${localPart}@${DOMAIN}`;
  if ([...mailboxes(service).values()].some((mailbox) => mailbox.address === address)) {
    const texts = ['该邮箱地址已被使用', 'This address is taken, or was used before.'] as const;
    throw new Refusal(409, 'err.server.mailbox.address_taken', ...texts);
  }
  if (countIn(service, spaceId) >= MAX_MAILBOXES) {
    const texts = ['本组织的邮箱数量已达上限', 'This organization has all the mailboxes that it may have.'] as const;
    throw new Refusal(409, 'err.server.mailbox.limit_reached', ...texts);
  }
  const mailbox: Mailbox = {
    id: `mailbox-${nextNumber(service, 'mailbox')}`,
    address,
    spaceId,
    ownerUid: uid,
    outboundMode: 'manual_confirmation',
    deletable,
    trusted: [],
    changes: 1,
  };
  mailboxes(service).set(mailbox.id, mailbox);
  return mailbox;
}

export function setOutboundMode(mailbox: Mailbox, mode: OutboundMode): void {
  if (!mailbox.botId) {
    const texts = ['该邮箱尚未接入 Agent', 'No Agent is connected to this mailbox.'] as const;
    throw new Refusal(409, 'err.server.mailbox.unconnected', ...texts);
  }
  mailbox.outboundMode = mode;
}

export function disconnect(mailbox: Mailbox): void {
  mailbox.botId = undefined;
  mailbox.outboundMode = 'manual_confirmation';
}

export function deleteMailbox(mailbox: Mailbox): void {
  if (!mailbox.deletable) {
    throw new Refusal(403, 'err.server.mailbox.kept', '该邮箱不可删除', 'This mailbox cannot be deleted.');
  }
  disconnect(mailbox);
  mailbox.deleted = true;
}

const countIn = (service: Service, spaceId: string) =>
  living(service).filter((mailbox) => mailbox.spaceId === spaceId).length;

/** What somebody has in a space, and what else could be made there. */
export function registrationRecord(service: Service, place: Place) {
  return {
    mailboxes: mailboxesOf(service, place).map((mailbox) => mailboxRecord(service, mailbox)),
    registeredCount: countIn(service, place.spaceId),
    maxMailboxes: MAX_MAILBOXES,
    addressDomain: DOMAIN,
  };
}

export function mailboxRecord(service: Service, { id, address, botId, outboundMode, deletable }: Mailbox) {
  return {
    id,
    address,
    connectState: botId ? ('connected' as const) : ('unconnected' as const),
    outboundMode,
    autoReplyEnabled: outboundMode === 'automatic_send',
    botId,
    agentName: botId && nameOf(service, botId),
    deletable,
  };
}
