import { join } from 'node:path';
import { parseUrl } from '../addresses';
import { readJsonFile, writeJsonFile } from '../jsonFile';
import { isFilledText, textOf } from '../values';

/** A host as trust knows it. An explicit port always stays, so that trusting ":443" never widens to the bare host. */
export function normalizeTrustedHost(value: unknown): string | undefined {
  const text = textOf(value).trim();
  const url = text ? parseUrl(`https://${text}`) : undefined;
  if (!url || url.username || url.password || url.pathname !== '/' || url.search || url.hash) return undefined;
  const port = /:\d+$/.exec(text)?.[0];
  return port && !url.port ? url.hostname + port : url.host;
}

function normalizeAll(hosts: unknown): string[] {
  return Array.isArray(hosts) ? [...new Set(hosts.map(normalizeTrustedHost).filter(isFilledText))] : [];
}

function requireHost(value: unknown): string {
  const host = normalizeTrustedHost(value);
  if (!host) throw new Error('invalid trusted host');
  return host;
}

/** The hosts whose links open without a question: those of the build, and those that the user trusted. */
export class TrustedHosts {
  readonly #file: string;
  readonly #builtIn: Set<string>;
  readonly #trustedOrigins: Set<string>;

  constructor(userData: string, builtInHosts: (string | undefined)[]) {
    this.#file = join(userData, 'convoy-trusted-hosts.json');
    this.#builtIn = new Set(normalizeAll(builtInHosts));
    this.#trustedOrigins = new Set([...this.#readConvoyTrustedHosts(), ...this.#builtIn]);
  }

  isTrustedOrigin(host: string): boolean {
    return this.#trustedOrigins.has(host);
  }

  /** The user's own choices; the built-in hosts can be neither seen nor removed. */
  list(): string[] {
    return this.#readConvoyTrustedHosts().filter((host) => !this.#builtIn.has(host));
  }

  rememberConvoyTrustedHost(value: string): void {
    const host = requireHost(value);
    const stored = this.#readConvoyTrustedHosts();
    if (!stored.includes(host)) writeJsonFile(this.#file, [...stored, host]);
    this.#trustedOrigins.add(host);
  }

  removeConvoyTrustedHost(value: unknown): void {
    const host = requireHost(value);
    if (this.#builtIn.has(host)) return;
    const stored = this.#readConvoyTrustedHosts();
    const remaining = stored.filter((entry) => entry !== host);
    if (remaining.length < stored.length) writeJsonFile(this.#file, remaining);
    this.#trustedOrigins.delete(host);
  }

  #readConvoyTrustedHosts(): string[] {
    return normalizeAll(readJsonFile(this.#file));
  }
}
