import type { SystemName } from '@platform/types';
import { textOf } from '../values';
import { isAllowedUpdaterPackageUrl, isLocalhostHttpUrl } from './updateCore';
import { DesktopUpdateError } from './updateError';

/** An update as the service offers it. At least one of the two digests is not empty. */
export interface UpdateInfo {
  version: string;
  url: string;
  notes: string;
  pub_date: string;
  /** Hexadecimal. */
  sha256: string;
  /** Hexadecimal or Base64. */
  sha512: string;
  forceUpdate: boolean;
}

export interface PayloadOptions {
  /** Lets a package on this machine come over plain http. */
  allowInsecureHttp?: boolean;
  expectedDownloadOrigin?: string;
  /** The package must be of a kind that this system installs. */
  platform?: SystemName;
}

type Payload = Record<string, unknown>;

const UPDATE_KEYS = ['update', 'hasUpdate', 'has_update', 'shouldUpdate', 'should_update', 'needUpdate', 'need_update'];
const URL_KEYS = ['url', 'download_url', 'downloadUrl'];
const SHA256_KEYS = ['sha256', 'checksum_sha256', 'checksumSha256'];
const SHA512_KEYS = ['sha512', 'checksum_sha512', 'checksumSha512', 'checksum', 'signature'];
const FORCE_KEYS = ['forceUpdate', 'force_update', 'isForce', 'is_force', 'force', 'required', 'mandatory'];

/** The update in a reply of the service, or nothing when it offers none. Throws for an offer that can't be used. */
export function parseUpdaterCheckResult(raw: unknown, options: PayloadOptions = {}): UpdateInfo | undefined {
  if (!isPayload(raw) || raw.data === null) return undefined;
  const payload = isPayload(raw.data) ? raw.data : raw;
  if (isNoUpdatePayload(payload)) return undefined;
  if (!['version', ...URL_KEYS].some((key) => typeof payload[key] === 'string')) return undefined;
  return parseUpdateInfoPayload(payload, options);
}

function parseUpdateInfoPayload(payload: Payload, options: PayloadOptions): UpdateInfo {
  const version = textOf(payload.version).trim();
  if (!version) throw new Error('Updater response is missing version');
  const url = parsePackageUrl(firstPresent(payload, URL_KEYS), options);
  const sha256 = parseHexDigest(firstPresent(payload, SHA256_KEYS), 64, 'sha256');
  const sha512 = parseBase64OrHexDigest(firstPresent(payload, SHA512_KEYS), 'sha512');
  if (!sha256 && !sha512) {
    throw new DesktopUpdateError('Updater response is missing package checksum', 'updater-misconfigured');
  }
  return {
    version,
    url: url.href,
    notes: textOf(payload.notes),
    pub_date: textOf(payload.pub_date),
    sha256,
    sha512,
    forceUpdate: parseForceUpdate(payload),
  };
}

function parsePackageUrl(raw: unknown, { allowInsecureHttp, expectedDownloadOrigin, platform }: PayloadOptions): URL {
  const text = textOf(raw).trim();
  if (!text) throw new Error('Updater response is missing url');
  const url = new URL(text);
  if (url.protocol !== 'https:' && !(allowInsecureHttp && isLocalhostHttpUrl(url))) {
    throw new Error('Updater response url must be https, or http on localhost when explicitly allowed');
  }
  if (expectedDownloadOrigin && url.origin !== expectedDownloadOrigin) {
    throw new Error('Updater response url origin does not match updater API origin');
  }
  if (platform && !isAllowedUpdaterPackageUrl(url, platform)) {
    throw new Error('Updater response url extension does not match current platform');
  }
  return url;
}

function parseHexDigest(raw: unknown, length: number, name: string): string {
  if (raw === undefined || raw === '') return '';
  const digest = textOf(raw).trim().toLowerCase();
  if (digest.length !== length || !/^[0-9a-f]+$/.test(digest)) {
    throw new DesktopUpdateError(`Updater response ${name} is invalid`, 'updater-misconfigured');
  }
  return digest;
}

function parseBase64OrHexDigest(raw: unknown, name: string): string {
  const digest = textOf(raw).trim();
  return /^[A-Za-z0-9+/]{86}==$/.test(digest) ? digest : parseHexDigest(raw, 128, name);
}

function isNoUpdatePayload(payload: Payload): boolean {
  return parseBooleanFlag(firstPresent(payload, UPDATE_KEYS)) === false;
}

function parseForceUpdate(payload: Payload): boolean {
  return parseBooleanFlag(firstPresent(payload, FORCE_KEYS)) === true;
}

function parseBooleanFlag(raw: unknown): boolean | undefined {
  const flag = typeof raw === 'string' ? raw.trim().toLowerCase() : raw;
  if (flag === true || flag === 1 || flag === 'true' || flag === '1') return true;
  if (flag === false || flag === 0 || flag === 'false' || flag === '0') return false;
  return undefined;
}

/** An empty text counts as present: the aliases after it are not consulted. */
function firstPresent(payload: Payload, keys: readonly string[]): unknown {
  return keys.map((key) => payload[key]).find((value) => value !== undefined && value !== null);
}

/** Unlike `isRecord` it takes a list: `data: []` is a payload that offers nothing, whatever stands beside it. */
function isPayload(value: unknown): value is Payload {
  return typeof value === 'object' && value !== null;
}
