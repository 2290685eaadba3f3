import { invalid, notFound, Refusal } from '../domain/Refusal';
import { randomId } from '../domain/secrets';
import { getSpace, requireSpaceRole } from '../domain/spaces';
import { getUser, nameOf } from '../domain/users';
import type { Service } from '../service';
import { expiringTable } from '../store/expiringTable';
import { type Mailbox, mailboxes, mailboxesOf, mailboxRecord, type OutboundMode, type Place } from './mailboxes';

const LIFETIME_MS = 10 * 60_000;
/** After its end a request can still say that it has ended. */
const KEPT_MS = 6 * LIFETIME_MS;
const USUAL_EXCHANGE_MS = 1000;
const CODE_LENGTH = 8;

/** A bot asks its owner for one of the mailboxes that they have in a space. */
export interface Authorization {
  code: string;
  botId: string;
  /** The bot's owner, who alone may see and approve it. */
  place: Place;
  status: 'pending' | 'approved' | 'exchanged' | 'denied';
  endsAt: number;
  /** How long the bot takes to pick up an approval. */
  exchangeMs: number;
  approval?: { mailboxId: string; outboundMode: OutboundMode; at: number };
}

const authorizations = expiringTable<Authorization>('mailAuthorizations', KEPT_MS);

export function startAuthorization(
  service: Service,
  { botId, spaceId, exchangeMs = USUAL_EXCHANGE_MS }: { botId: string; spaceId: string; exchangeMs?: number },
): Authorization {
  const { creatorUid } = getUser(service, botId);
  if (!creatorUid) throw invalid('bot');
  requireSpaceRole(getSpace(service, spaceId), creatorUid);
  const code = randomId().slice(0, CODE_LENGTH).toUpperCase();
  const place = { uid: creatorUid, spaceId };
  authorizations.add(service, code, {
    code,
    botId,
    place,
    status: 'pending',
    endsAt: Date.now() + LIFETIME_MS,
    exchangeMs,
  });
  return getAuthorization(service, place, code);
}

export function getAuthorization(service: Service, { uid, spaceId }: Place, code: string): Authorization {
  const request = authorizations.find(service, code);
  if (request?.place.uid !== uid || request.place.spaceId !== spaceId) throw notFound('entry');
  return request;
}

/** For those who need no right to it. Without a code, the bot's last one. */
export function findAuthorization(service: Service, botId: string, code: string | undefined): Authorization {
  const requests = [...authorizations.rows(service).values()].filter((request) => request.botId === botId);
  const request = requests.findLast((each) => !code || each.code === code);
  if (!request) throw notFound('entry');
  return request;
}

/** Once. The same choice again is the same approval, whose answer was lost on the way. */
export function approve(request: Authorization, mailbox: Mailbox, outboundMode: OutboundMode): void {
  const { approval } = request;
  if (approval?.mailboxId === mailbox.id && approval.outboundMode === outboundMode) return;
  if (request.status !== 'pending' || request.endsAt <= Date.now()) {
    const texts = ['该授权请求已处理或已过期', 'This authorization request has been answered or has expired.'] as const;
    throw new Refusal(409, 'err.server.mail.authorization_over', ...texts);
  }
  request.status = 'approved';
  request.approval = { mailboxId: mailbox.id, outboundMode, at: Date.now() };
}

/** Lets the bots pick up what was approved. Returns whether there was anything. */
export function exchangeApproved(service: Service): boolean {
  let hasChanged = false;
  for (const request of authorizations.rows(service).values()) {
    const { status, approval, botId, exchangeMs } = request;
    if (status !== 'approved' || !approval || approval.at + exchangeMs > Date.now()) continue;
    const { mailboxId, outboundMode } = approval;
    const mailbox = mailboxes(service).get(mailboxId);
    if (mailbox && !mailbox.deleted) {
      Object.assign(mailbox, { botId, outboundMode });
      request.status = 'exchanged';
    } else request.status = 'denied';
    hasChanged = true;
  }
  return hasChanged;
}

export function authorizationRecord(service: Service, { code, botId, place, status, endsAt, approval }: Authorization) {
  return {
    request: {
      status,
      expiresAt: new Date(endsAt).toISOString(),
      pollIntervalSeconds: 1,
      botId,
      botProfile: nameOf(service, botId),
      userCode: code,
      outboundMode: approval?.outboundMode ?? 'manual_confirmation',
    },
    mailboxes: mailboxesOf(service, place).map((mailbox) => mailboxRecord(service, mailbox)),
  };
}

/** Where the bot's owner answers the request. */
export function authorizationLink(origin: string, { code, place }: Authorization, address = ''): string {
  const query = new URLSearchParams({ code, ...(address && { mailbox: address }), space_id: place.spaceId });
  return `${origin}/mail/authorize?${query}`;
}
