import type { LocaleFormatter } from '@/framework/text/localeFormatter';
import { textOf } from '@/imClient/contents';
import { isJsonObject, type JsonObject } from '@/imClient/frames';

export type SecretKind = 'llm' | 'external';

/** A stored secret. Its value never comes back from the service. */
export interface SecretListItem {
  secret_id: string;
  display_name: string;
  kind: SecretKind;
  masked: string;
  last4: string;
  created_at: string;
  /** Empty for one that was never used. */
  last_used_at: string;
}

export interface SecretFields {
  display_name: string;
  kind: SecretKind;
  key: string;
}

/** Each unit with its length, and the distance from which the next one takes over, in seconds. */
const TIME_UNITS = [
  ['second', 1, 60],
  ['minute', 60, 3600],
  ['hour', 3600, 86_400],
  ['day', 86_400, 30 * 86_400],
] as const;

/** Services of different ages wrap the list differently. */
export function normalizeList(reply: unknown): SecretListItem[] {
  const data = isJsonObject(reply) ? (reply.data ?? reply) : reply;
  const list = isJsonObject(data) ? (data.items ?? data.secrets ?? data.list) : data;
  return Array.isArray(list) ? list.filter(isJsonObject).map(pickListItem) : [];
}

/** Field by field, so that a value which a service sends by mistake is not held. */
function pickListItem(entry: JsonObject): SecretListItem {
  const last4 = textOf(entry.last4);
  return {
    secret_id: String(entry.secret_id ?? ''),
    display_name: textOf(entry.display_name),
    kind: entry.kind === 'llm' ? 'llm' : 'external',
    masked: textOf(entry.masked) || `••••${last4 || '••••'}`,
    last4,
    created_at: textOf(entry.created_at),
    last_used_at: textOf(entry.last_used_at),
  };
}

export function normalizeName(name: string): string {
  return name.trim().replace(/\s+/g, ' ').toLowerCase();
}

/** An empty key leaves the stored one as it is. */
export function changesTo(secret: SecretListItem, { display_name, kind, key }: SecretFields): Partial<SecretFields> {
  return {
    ...(display_name !== secret.display_name && { display_name }),
    ...(kind !== secret.kind && { kind }),
    ...(key && { key }),
  };
}

export function formatRelativeFromNow(time: string, format: LocaleFormatter, now = Date.now()): string {
  const seconds = (Date.parse(time) - now) / 1000;
  if (Number.isNaN(seconds)) return '';
  const fitting = TIME_UNITS.find(([, , limit]) => Math.abs(seconds) < limit);
  return fitting ? format.relativeTime(Math.round(seconds / fitting[1]), fitting[0]) : format.date(time);
}
