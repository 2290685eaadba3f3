/*
 * Keeps the built-in client configuration and, per service, a table of overrides that is laid over
 * it at every read, so a change takes effect with the next call.
 */
import { textOf } from '../im/protocol';
import type { Service } from '../service';
import { table } from '../store/table';

const DEFAULTS = {
  revoke_second: 120,
  thread_on: 1,
  messages_search_on: 1,
  profile_contact_info_on: 1,
  disable_user_create_space: 0,
  tracking_enabled: 0,
  sticker_custom_enabled: 1,
  message_reaction: { read: 1, write: 1 },
  sticker_upload_limits: {
    max_size_kb: 1024,
    max_dimension: 512,
    allowed_formats: ['.gif', '.png', '.jpg', '.jpeg', '.webp'],
  },
  docs_on: 1,
  docs_search_on: 1,
  pmskein_on: 1,
  pmpersonal_on: 0,
  drive_on: 1,
  drive_search_on: 1,
  mail_on: 1,
  zuno_assistant_uids: [],
  oidc_providers: [],
};

const overrides = table<unknown>('appConfig');

/** What clients are told of this deployment. A field that was set to null is left out. */
export function appConfig(service: Service): Record<string, unknown> {
  // The merge is shallow: overriding `message_reaction` with `{ read: 0 }` also drops its `write`.
  const fields = Object.entries({ ...DEFAULTS, ...Object.fromEntries(overrides(service)) });
  return Object.fromEntries(fields.filter(([, value]) => value !== null));
}

export function isSwitchedOn(service: Service, name: keyof typeof DEFAULTS): boolean {
  return ['1', 'true'].includes(textOf(appConfig(service)[name]));
}

export function changeAppConfig(service: Service, fields: Record<string, unknown>): void {
  // A null is stored like any other value, so it hides the default rather than bringing it back.
  for (const [name, value] of Object.entries(fields)) overrides(service).set(name, value);
}
