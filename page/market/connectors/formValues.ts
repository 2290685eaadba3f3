/*
 * Defines the values a connector form holds, what they are for a new connector, and how a stored
 * connector becomes such values. The form keeps one flat level, while a stored detail nests its
 * connection under `quickStart`.
 */
import type { McpDetail, McpFaq, McpTool } from './records';
import type { Transport } from './transport';

/** What the connector form edits. */
export interface ConnectorFormValues {
  name: string;
  slug: string;
  category: string;
  icon: string;
  tags: string[];
  slogan: string;
  transport: Transport;
  url: string;
  command: string;
  args: string[];
  env: Record<string, string>;
  envUserSupplied?: string[];
  headers: Record<string, string>;
  headersUserSupplied?: string[];
  tools: McpTool[];
  usageExamples: string[];
  faqs: McpFaq[];
  notes: string[];
  /** Set only when the form is submitted. */
  visibility?: 'private' | 'space';
}

/** A new connector. */
export const EMPTY: Readonly<ConnectorFormValues> = {
  name: '',
  slug: '',
  category: '',
  icon: '',
  tags: [],
  slogan: '',
  transport: 'streamable-http',
  url: '',
  command: '',
  args: [],
  env: {},
  headers: {},
  tools: [],
  usageExamples: [],
  faqs: [],
  notes: [],
};

export function detailToForm(detail: McpDetail): ConnectorFormValues {
  const { name, category, icon, slogan, tags, tools, usageExamples, faqs, notes, quickStart } = detail;
  // A default replaces only an absent member, so a stdio connector without an address gets an
  // empty `url`.
  const { slug = '', transport, url = '', command = '', args = [], env = {}, headers = {} } = quickStart;
  // These two stay `undefined` when absent, as the form's type allows.
  const { envUserSupplied, headersUserSupplied } = quickStart;
  const texts = { name, slug, category, icon, slogan, url, command };
  const lists = { tags, args, tools, usageExamples, faqs, notes };
  // Lists and maps are the detail's own and not copies: replace them, don't write into them.
  return { ...texts, ...lists, transport, env, envUserSupplied, headers, headersUserSupplied };
}
