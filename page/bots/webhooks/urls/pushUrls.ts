// An adapter is a form of a webhook's address that takes the bodies of one outside service.
import type { WebhookPushUrls } from '@/im/sources/incomingWebhookService';
import { textOf } from '@/imClient/contents';
import { recordOf, recordsOf, textsOf } from '@/messages/payload';

const CANONICAL_WEBHOOK_SEGMENT = '/v1/incoming-webhooks/';
const SHORT_WEBHOOK_SEGMENT = '/v1/webhooks/';
const MASK = '••••••••';

/** In the order of their tabs. */
const KNOWN_ADAPTERS = ['native', 'github', 'gitlab', 'feishu', 'multica', 'wecom'] as const;
export type KnownAdapter = (typeof KNOWN_ADAPTERS)[number];

/** What makes an address of the service absolute. */
interface ServiceAddress {
  apiBase: string;
  origin: string;
}

/** How to use an adapter, in the service's words. */
export interface WebhookAdapterExample {
  key: string;
  title: string;
  description: string;
  url: string;
  steps: string[];
  /** Besides the address, the other side has to send this header. */
  header?: { name: string; holdsToken: boolean };
}

export type AdapterTab =
  | { key: KnownAdapter; url: string; example?: undefined }
  | { key: string; url: string; example: WebhookAdapterExample };

export function isKnownAdapter(key: string): key is KnownAdapter {
  return KNOWN_ADAPTERS.some((known) => known === key);
}

/** The short form of an address that the service gave, made absolute. Empty when that can't be done. */
export function buildIncomingWebhookUrl(given: string, { apiBase, origin }: ServiceAddress): string {
  const path = given.replace(CANONICAL_WEBHOOK_SEGMENT, SHORT_WEBHOOK_SEGMENT);
  if (path === '' || /^https?:\/\//i.test(path)) return path;
  const base = URL.parse(apiBase || '/', origin);
  if (!base) return '';
  // The path brings the version itself.
  return `${base.origin}${base.pathname.replace(/(?:\/v1)?\/?$/, '')}/${path.replace(/^\//, '')}`;
}

/** A tab for each adapter that has an address, the general one first. None without that one. */
export function buildAdapterTabs(response: WebhookPushUrls, service: ServiceAddress): AdapterTab[] {
  const urlOf = (key: KnownAdapter) =>
    buildIncomingWebhookUrl(textOf(response.urls?.[key]) || (key === 'native' ? textOf(response.url) : ''), service);
  if (!urlOf('native')) return [];

  const tabs = new Map<string, AdapterTab>(KNOWN_ADAPTERS.map((key) => [key, { key, url: urlOf(key) }]));
  for (const example of buildWebhookAdapterExamples(response, service)) {
    const { key, url } = example;
    // These two always show the command that can be pasted.
    if (key !== 'native' && key !== 'wecom' && !tabs.get(key)?.example) tabs.set(key, { key, url, example });
  }
  return [...tabs.values()].filter(({ url }) => url);
}

function buildWebhookAdapterExamples(response: WebhookPushUrls, service: ServiceAddress): WebhookAdapterExample[] {
  const examples = recordsOf(response.adapter_examples).map((example) => {
    const auth = recordOf(example.auth);
    const header = auth.type === 'url_token_and_header' ? textOf(auth.header) : '';
    return {
      key: textOf(example.key),
      title: textOf(example.title).trim(),
      description: textOf(example.description).trim(),
      url: buildIncomingWebhookUrl(textOf(example.url), service),
      steps: textsOf(example.steps).flatMap((step) => step.trim() || []),
      ...(header && { header: { name: header, holdsToken: auth.value_source === 'token' } }),
    };
  });
  return examples.filter(({ key, url }) => key && url);
}

export function buildWebhookCurlExample(key: 'native' | 'wecom', url: string, content: string): string {
  const body = key === 'wecom' ? { msgtype: 'text', text: { content } } : { content };
  return [
    `curl -X POST ${shellQuote(url)} \\`,
    `  -H 'Content-Type: application/json' \\`,
    `  -d ${shellQuote(JSON.stringify(body))}`,
  ].join('\n');
}

function shellQuote(text: string): string {
  return `'${text.replaceAll("'", `'\\''`)}'`;
}

/** A text that may mention the token. */
export function hideToken(text: string, token: string | undefined): string {
  return token ? text.replaceAll(token, MASK) : text;
}

/** A value that is secret. Where the token isn't found in it, any part of it might be the secret. */
export function maskSecret(value: string, token: string | undefined): string {
  return token && value.includes(token) ? hideToken(value, token) : MASK;
}
