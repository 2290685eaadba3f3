import type { Service } from '../service';
import { nextNumber, table } from '../store/table';
import { forbidden, notFound, Refusal } from './Refusal';
import { type Channel, enterRoom } from './rooms';
import { getUser, nameOf } from './users';

export interface GrantSettings {
  prompt: string;
  active: boolean;
  /** The bot may reply in every conversation that no scope excludes. */
  global: boolean;
  mode: 'auto' | 'draft';
}

/** A user's leave for a bot of their own to reply on their behalf. It is only kept: no bot of this service replies. */
interface Grant extends GrantSettings {
  id: number;
  grantorUid: string;
  botUid: string;
}

/** Includes a conversation in a grant, or excludes it. */
interface Scope {
  id: number;
  grantId: number;
  channel: Channel;
  enabled: boolean;
}

const grants = table<Grant>('personaGrants');
const scopes = table<Scope>('personaScopes');

export function grantsOf(service: Service, uid: string): Grant[] {
  return [...grants(service).values()].filter((grant) => grant.grantorUid === uid);
}

/** Another user's grant is refused like one that doesn't exist. */
export function getOwnGrant(service: Service, uid: string, id: string | number): Grant {
  const grant = grants(service).get(String(id));
  if (grant?.grantorUid !== uid) throw notFound('entry');
  return grant;
}

export function createGrant(service: Service, uid: string, botUid: string, settings: Partial<GrantSettings>): Grant {
  const bot = getUser(service, botUid);
  if (!bot.robot || bot.creatorUid !== uid) throw forbidden();
  if (grantsOf(service, uid).some((grant) => grant.botUid === botUid))
    throw new Refusal(409, 'err.server.obo.grant_exists', '该 Bot 已是你的分身', 'This bot is your persona already.');
  const id = nextNumber(service, 'personaGrant');
  const grant: Grant = { id, grantorUid: uid, botUid, prompt: '', active: true, global: false, mode: 'auto' };
  grants(service).set(String(id), changeGrant(grant, settings));
  return grant;
}

export function changeGrant(grant: Grant, changes: Partial<GrantSettings>): Grant {
  const { prompt = grant.prompt, active = grant.active, global = grant.global, mode = grant.mode } = changes;
  return Object.assign(grant, { prompt, active, global, mode });
}

export function deleteGrant(service: Service, grant: Grant): void {
  for (const { id } of scopesOf(service, grant)) scopes(service).delete(String(id));
  grants(service).delete(String(grant.id));
}

export function scopesOf(service: Service, grant: Grant): Scope[] {
  return [...scopes(service).values()].filter((scope) => scope.grantId === grant.id);
}

/** A grant has one scope for a conversation at most, and only for one that its grantor may read. */
export function setScope(service: Service, grant: Grant, channel: Channel, enabled: boolean): Scope {
  enterRoom(service, grant.grantorUid, channel);
  const known = scopesOf(service, grant).find(
    ({ channel: { id, type } }) => id === channel.id && type === channel.type,
  );
  const scope = { id: known?.id ?? nextNumber(service, 'personaScope'), grantId: grant.id, channel, enabled };
  scopes(service).set(String(scope.id), scope);
  return scope;
}

export function deleteScope(service: Service, uid: string, id: string): void {
  const scope = scopes(service).get(id);
  if (!scope) throw notFound('entry');
  getOwnGrant(service, uid, scope.grantId);
  scopes(service).delete(id);
}

export function grantRecord(service: Service, grant: Grant) {
  return {
    id: grant.id,
    grantee_bot_uid: grant.botUid,
    grantee_bot_name: nameOf(service, grant.botUid),
    persona_prompt: grant.prompt,
    active: grant.active,
    global_enabled: grant.global,
    mode: grant.mode,
  };
}

export function scopeRecord({ id, grantId, channel, enabled }: Scope) {
  return { id, grant_id: grantId, channel_id: channel.id, channel_type: channel.type, enabled };
}
