/*
 * Makes the requests of one bind link and lets a reply through only if it has the expected shape
 * and status. The provider is settled once, in the constructor, and is part of each path; the VM
 * also passes it on with the login response. A reply that fails its check throws a plain Error,
 * which has no HTTP status for the error texts to go by.
 */
import { ZERuv } from '@/framework/app/ZERuv';
import { apiPath } from '@/framework/rest/apiPath';
import { textOf } from '@/imClient/contents';
import { isJsonObject } from '@/imClient/frames';
import { getOidcClient, type OidcHttpClient } from '../oidc/httpClient';
import { type BindInfo, validateBindInfo } from './bindInfo';
import type { BindLink } from './bindLink';

declare global {
  interface Window {
    /** For support: why the bind link's provider was not used. */
    __bindProviderFallback?: 'missing' | 'invalid';
  }
}

/**
 * An empty build setting falls back as well, not only a missing one.
 */
const FALLBACK_PROVIDER_ID: string = import.meta.env.BUILD_OIDC_FALLBACK_PROVIDER || 'veyra';

/** The calls that one bind link allows. The last two answer the login response, as JSON text. */
export class BindService {
  readonly providerId: string;
  readonly #token: string;
  readonly #client: () => OidcHttpClient;

  /**
   * The client is a function called for each request, so the default reads the API address at that
   * moment, and a test can put its own client in.
   */
  constructor(link: BindLink, client = () => getOidcClient(ZERuv.apiClient.config.apiURL)) {
    this.providerId = resolveProvider(link.provider);
    this.#token = link.token;
    this.#client = client;
  }

  async fetchBindInfo(): Promise<BindInfo> {
    // Encodes the token for the address: `a+b` is sent as `a%2Bb`, where a bare plus would be read
    // as a space.
    const query = new URLSearchParams({ token: this.#token });
    return validateBindInfo(await this.#client().get(`${this.#pathFor('info')}?${query}`));
  }

  async verifyBindPassword(identifier: string, password: string): Promise<void> {
    validateVerifyResp(await this.#post('verify/password', { identifier, password }), 'verified');
  }

  async sendBindOtp(): Promise<void> {
    validateVerifyResp(await this.#post('verify/otp/send'), 'sent');
  }

  async checkBindOtp(code: string): Promise<void> {
    validateVerifyResp(await this.#post('verify/otp/check', { code }), 'verified');
  }

  async confirmBind(): Promise<string> {
    return validateConfirmResp(await this.#post('confirm'));
  }

  async createBind(): Promise<string> {
    return validateConfirmResp(await this.#post('create'));
  }

  #post(step: string, fields?: Record<string, string>): Promise<unknown> {
    // The fields are spread after the token, so a field of that name would replace it.
    return this.#client().post(this.#pathFor(step), { token: this.#token, ...fields });
  }

  #pathFor(step: string): string {
    // The step is appended outside the template, so the slash in `verify/password` stays a path
    // separator.
    return apiPath`/v1/auth/oidc/${this.providerId}/bind/` + step;
  }
}

function resolveProvider(id: string | undefined): string {
  // Letters, digits, underscores and hyphens pass, so `acme-2` is kept. `a/b` falls back as
  // `invalid`, and an empty id counts as `missing`.
  if (id && /^[\w-]+$/.test(id)) return id;
  window.__bindProviderFallback = id ? 'invalid' : 'missing';
  return FALLBACK_PROVIDER_ID;
}

function validateVerifyResp(reply: unknown, expected: 'verified' | 'sent'): void {
  if (!isJsonObject(reply)) throw new Error('Invalid bind/verify response');
  // The status must be the one for this call: `sent` does not pass for a password check.
  if (reply.status !== expected) throw new Error(`Invalid bind/verify response: status != ${expected}`);
}

function validateConfirmResp(reply: unknown): string {
  if (!isJsonObject(reply)) throw new Error('Invalid bind/confirm response');
  if (reply.status !== 'ok') throw new Error('Invalid bind/confirm: status != ok');
  const loginResponse = textOf(reply.login_resp);
  if (!loginResponse) throw new Error('Invalid bind/confirm: login_resp must be non-empty string');
  // The uid has to be there but is not returned; the caller gets only the login response, still
  // unparsed.
  if (!textOf(reply.uid)) throw new Error('Invalid bind/confirm: uid must be non-empty string');
  return loginResponse;
}
