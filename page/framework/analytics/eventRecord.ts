/**
 * Defines the record of an event and cuts given properties down to what such a record may carry.
 * The object id moves to a field of its own, and a field that would be empty is left out
 * altogether.
 */
export type TrackProps = Readonly<Record<string, unknown>>;

export interface EventRecord {
  event_name: string;
  client_event_id: string;
  session_id: string;
  device_id: string;
  client_ts: number;
  page_id?: string;
  object_id?: string;
  props?: TrackProps;
}

const MAX_ARRAY_LEN = 200;
/**
 * Matches anywhere in a key and in either case, so `page_context` is dropped as well, for the
 * `text` in it.
 */
const PROP_KEY_BLACKLIST = /text|content|body|keyword|query|token|secret|password|phone|email/i;

/** Keeps flat values only, and no key that could hold what the user typed. The object id leaves the properties. */
export function sanitizeProps({ object_id, ...given }: TrackProps = {}): Pick<EventRecord, 'object_id' | 'props'> {
  const objectId = typeof object_id === 'string' || typeof object_id === 'number' ? String(object_id) : '';
  const kept = Object.entries(given)
    .filter(([key]) => !PROP_KEY_BLACKLIST.test(key))
    .map(([key, value]) => [key, sanitizeValue(value)])
    .filter(([, value]) => value !== undefined);
  return {
    ...(objectId && { object_id: objectId }),
    ...(kept.length > 0 && { props: Object.fromEntries(kept) }),
  };
}

function sanitizeValue(value: unknown): unknown {
  if (Array.isArray(value)) return sanitizeArray(value);
  return value === null || ['string', 'number', 'boolean'].includes(typeof value) ? value : undefined;
}

function sanitizeArray(values: unknown[]): unknown[] | undefined {
  const head = values.slice(0, MAX_ARRAY_LEN);
  // Mixed arrays are dropped whole: `[1, 'a']` and `[1, NaN]` both give undefined. Items past the
  // first 200 are cut off before this test.
  const uniform = head.every((value) => typeof value === 'string') || head.every(Number.isFinite);
  return head.length > 0 && uniform ? head : undefined;
}
