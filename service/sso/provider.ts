import { appConfig, changeAppConfig } from '../domain/appConfig';
import { notFound } from '../domain/Refusal';
import type { Service } from '../service';
import { table } from '../store/table';

/** The identity provider that this service plays itself. */
export const PROVIDER = { id: 'acme-id', name: 'Acme ID', authorize_path: '/v1/auth/oidc/acme-id/authorize' };

export interface Identity {
  subject: string;
  name: string;
  email: string;
  phone: string;
  /** The sample account that the identity belongs to from the start. */
  linkedUid?: string;
}

/** Dana's identity has no account yet. The phone number is the one of the sample account `PHONE_OWNER`. */
export const IDENTITIES: Identity[] = [
  { subject: 'ann', name: 'Ann Lee', email: 'ann@acme.test', phone: '', linkedUid: 'ann' },
  { subject: 'dana', name: 'Dana Reyes', email: 'dana@acme.test', phone: '+12025550142' },
];

/** Accounts hold no phone numbers here, so a code sent to an identity's phone always proves this one. */
export const PHONE_OWNER = 'bo';

/** The uid that each identity has been linked to since. */
export const identityLinks = table<string>('identityLinks');

const sampleMark = table<true>('sampleMark');

/** Called by the sample data: only there are "ann" and "bo" the people whom the identities speak for. */
export function admitSampleIdentities(service: Service): void {
  sampleMark(service).set('identities', true);
}

/** Elsewhere the sample password would open the account of whoever registered under one of those names. */
export function canPlayProvider(service: Service): boolean {
  return sampleMark(service).has('identities');
}

export function uidOf(service: Service, identity: Identity): string | undefined {
  return identityLinks(service).get(identity.subject) ?? identity.linkedUid;
}

/** While the provider is announced, the client offers nothing but single sign-on. */
export function switchSso(service: Service, on: boolean): void {
  changeAppConfig(service, { oidc_providers: on ? [PROVIDER] : [] });
}

export function requireSso(service: Service): void {
  const providers = appConfig(service).oidc_providers;
  const isAnnounced = Array.isArray(providers) && providers.some((provider) => provider?.id === PROVIDER.id);
  if (!isAnnounced || !canPlayProvider(service)) throw notFound('path');
}
