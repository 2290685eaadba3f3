// How the values of the service's configuration are read. None of the rules fails: a malformed value is the default.

import { isJsonObject } from '@/imClient/frames';
import { isSafeUrl } from '../format/security';

export interface MessageReactionCapability {
  read: boolean;
  write: boolean;
}

export interface StickerUploadLimits {
  maxSizeKB: number;
  maxDimension: number;
  allowedFormats: string[];
}

export interface OidcProviderInfo {
  id: string;
  name: string;
  /** A path on the service. */
  authorizePath: string;
  accountUrl?: string;
  resetPasswordUrl?: string;
}

const DEFAULT_STICKER_FORMATS = ['.gif', '.png', '.jpg', '.jpeg', '.webp'];

const isText = (value: unknown): value is string => typeof value === 'string' && value !== '';

/**
 * Accepts true, 1, and the texts '1' and 'true' in any case and with spaces around them. All else
 * is false, such as 2 or 'yes'.
 */
export function parseRemoteBool(value: unknown): boolean {
  if (typeof value === 'string') return ['1', 'true'].includes(value.trim().toLowerCase());
  return value === true || value === 1;
}

export function parseMessageReactionCapability(value: unknown): MessageReactionCapability {
  const given = isJsonObject(value) ? value : {};
  // Reading is on unless the reply says otherwise; a key that is present but null turns it off.
  // Writing needs reading, so { read: false, write: true } gives false for both.
  const read = !Object.hasOwn(given, 'read') || parseRemoteBool(given.read);
  return { read, write: read && parseRemoteBool(given.write) };
}

export function parseStickerUploadLimits(value: unknown): StickerUploadLimits {
  const given = isJsonObject(value) ? value : {};
  // Entries that aren't text, or are empty, go first. The pattern matches with or without a
  // leading dot, so 'PNG' becomes '.png' and '.gif' keeps its single dot.
  const formats = (Array.isArray(given.allowed_formats) ? given.allowed_formats : [])
    .filter(isText)
    .map((format) => format.toLowerCase().replace(/^\.?/, '.'));
  // Each limit falls back on its own. The default formats are copied, so that a caller who alters
  // the result can't alter the constant.
  return {
    maxSizeKB: positiveInteger(given.max_size_kb) ?? 1024,
    maxDimension: positiveInteger(given.max_dimension) ?? 512,
    allowedFormats: formats.length > 0 ? formats : [...DEFAULT_STICKER_FORMATS],
  };
}

function positiveInteger(value: unknown): number | undefined {
  // '2048.7' gives 2048. Values of other types become 0 and, like 0.5, negative numbers and
  // unreadable text, end as undefined.
  const whole = typeof value === 'number' || typeof value === 'string' ? Math.floor(Number(value)) : 0;
  return Number.isFinite(whole) && whole > 0 ? whole : undefined;
}

export function parseZunoAssistantUids(value: unknown): string[] {
  // The text 'a, ,b' splits into 'a', '' and 'b', and the filter drops the empty one. Items of a
  // list are not trimmed.
  const uids = typeof value === 'string' ? value.split(',').map((uid) => uid.trim()) : value;
  return Array.isArray(uids) ? uids.filter(isText) : [];
}

export function parseOidcProviders(value: unknown): OidcProviderInfo[] {
  // A provider without a usable id, name or path is left out without affecting the others. An
  // unusable account or password address only becomes undefined.
  return (Array.isArray(value) ? value : []).filter(isJsonObject).flatMap((provider) => {
    const { id, name, authorize_path: authorizePath } = provider;
    if (!isText(id) || !isText(name) || !isSafeAuthorizePath(authorizePath)) return [];
    const accountUrl = sanitizeHttpUrl(provider.account_url);
    return { id, name, authorizePath, accountUrl, resetPasswordUrl: sanitizeHttpUrl(provider.reset_password_url) };
  });
}

/** A browser reads "//host" and "/\host" as another host, and skips control characters while it does. */
function isSafeAuthorizePath(path: unknown): path is string {
  // At least one character must follow the slash, so '/' alone fails. '/go' passes; '/a?b' fails,
  // as a query or fragment isn't allowed.
  return typeof path === 'string' && /^\/(?!\/)[^\\?#\p{Cc}]+$/u.test(path);
}

function sanitizeHttpUrl(address: unknown): string | undefined {
  return isText(address) && isSafeUrl(address) ? address : undefined;
}

export function messageReactionCapabilityEqual(a: MessageReactionCapability, b: MessageReactionCapability): boolean {
  return a.read === b.read && a.write === b.write;
}

export function stickerUploadLimitsEqual(a: StickerUploadLimits, b: StickerUploadLimits): boolean {
  // The order of the formats counts here, unlike in stringArraysEqual.
  return (
    a.maxSizeKB === b.maxSizeKB && a.maxDimension === b.maxDimension && listsEqual(a.allowedFormats, b.allowedFormats)
  );
}

/** The same texts, each as often, in any order. */
export function stringArraysEqual(a: string[], b: string[]): boolean {
  // toSorted returns copies, so the callers' lists keep their order.
  return listsEqual(a.toSorted(), b.toSorted());
}

export function oidcProvidersEqual(a: OidcProviderInfo[], b: OidcProviderInfo[]): boolean {
  // Every provider yields five items, undefined ones included, so the flattened lists stay
  // aligned. A changed order of providers counts as a difference.
  const fields = (each: OidcProviderInfo) => [
    each.id,
    each.name,
    each.authorizePath,
    each.accountUrl,
    each.resetPasswordUrl,
  ];
  return listsEqual(a.flatMap(fields), b.flatMap(fields));
}

function listsEqual(a: unknown[], b: unknown[]): boolean {
  // Without the length check, a list would equal any longer one that starts with it.
  return a.length === b.length && a.every((item, index) => item === b[index]);
}
