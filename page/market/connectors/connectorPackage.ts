import { t } from '@/framework/text/i18n';
import type { JsonObject } from '@/imClient/frames';
import type { MarketPlugin, PluginAttachment, PluginManifest, PluginPackage } from '../records/plugins';
import type { Visibility } from '../records/vocabulary';
import { isSafeAttachmentPath, rawAtt } from '../rules/attachments';
import { goCanonicalJSON } from '../rules/canonicalJson';
import { placeholderSecretMap } from '../rules/secrets';
import { slugifyServerName } from '../rules/slug';
import { type McpFaq, type McpTool, storedServers } from './records';
import type { Transport } from './transport';

/** What a user says about a connector of their own. */
export interface McpInput {
  name: string;
  /** The server's name in configurations; made from `name` when it is blank. */
  slug?: string;
  /** The category's name. */
  category: string;
  /** In an update the stored icon stays without it; "" removes it. */
  icon?: string;
  tags: readonly string[];
  slogan?: string;
  transport: Transport;
  url?: string;
  command?: string;
  args?: readonly string[];
  env?: Readonly<Record<string, string>>;
  /** The names whose value each user supplies. What was typed for them is never stored. */
  envUserSupplied?: readonly string[];
  headers?: Readonly<Record<string, string>>;
  headersUserSupplied?: readonly string[];
  tools?: readonly McpTool[];
  usageExamples: readonly string[];
  faqs: readonly McpFaq[];
  notes: readonly string[];
  /** A new connector is private without it, and an edited one keeps its own. */
  visibility?: 'private' | 'space';
}

/** What stores a connector: a new one when it names no plugin. */
export interface PluginUpsertBody {
  plugin: {
    plugin_id?: string;
    plugin_name: string;
    plugin_type: 'connector';
    category_id?: string;
    tags: string[];
    icon: string;
    visibility: Visibility | string | undefined;
    manifest_json: PluginManifest;
    plugin_json: PluginPackage;
  };
  relations: [];
}

interface UpsertOptions {
  categoryId?: string;
  /** What an update builds on. */
  stored?: MarketPlugin;
}

/**
 * The body that stores a connector. An update keeps what the stored package holds besides: unknown members of the
 * server, further servers and other files.
 */
export function toPluginUpsert(input: McpInput, { categoryId, stored }: UpsertOptions = {}): PluginUpsertBody {
  const name = input.name.trim();
  const slug = slugifyServerName(input.slug?.trim() || name);
  const tags = [...new Set(filled(input.tags))];
  return {
    plugin: {
      plugin_id: stored?.plugin_id,
      plugin_name: name,
      plugin_type: 'connector',
      category_id: categoryId,
      tags,
      icon: input.icon ?? stored?.icon ?? '',
      visibility: input.visibility ?? (stored ? stored.visibility : 'private'),
      manifest_json: {
        $schema: 'crewhall-plugin-manifest-2.0.json',
        plugin_name: name,
        plugin_type: 'connector',
        name: slug,
        description: input.slogan ?? '',
        labels: tags,
        examples: filled(input.usageExamples).map((text, index) => ({ title: `Example ${index + 1}`, input: text })),
      },
      plugin_json: {
        $schema: 'crewhall-plugin-package-2.0.json',
        connector: { type: 'mcp', source: `connector.${slug}` },
        attachments: attachmentsOf(input, slug, stored),
      },
    },
    relations: [],
  };
}

function attachmentsOf(input: McpInput, slug: string, stored: MarketPlugin | undefined): PluginAttachment[] {
  const own = [
    rawAtt('mcp.json', goCanonicalJSON({ mcpServers: serversOf(input, slug, stored) })),
    rawAtt('connector/tools.json', goCanonicalJSON(input.tools ?? [])),
    rawAtt('connector/examples.json', goCanonicalJSON(filled(input.usageExamples))),
    rawAtt('connector/faqs.json', goCanonicalJSON(input.faqs.filter(({ question }) => question.trim()))),
    rawAtt('connector/notes.json', goCanonicalJSON(filled(input.notes))),
  ];
  const isOwn = ({ path }: PluginAttachment) => own.some((file) => file.path === path);
  const others = stored?.plugin_json?.attachments?.filter((file) => !isOwn(file) && isSafeAttachmentPath(file.path));
  return [...own, ...(others ?? [])];
}

function serversOf(input: McpInput, slug: string, stored: MarketPlugin | undefined): JsonObject {
  const { main, others } = stored ? storedServers(stored) : { others: {} };
  // The connector's server would take the other one's place.
  if (Object.hasOwn(others, slug)) throw new Error(t('mcp.errors.nameTaken'));
  return { ...others, [slug]: serverOf(input, main) };
}

function serverOf(input: McpInput, stored: JsonObject = {}): JsonObject {
  return {
    ...stored,
    // Its other names would overrule the type.
    transport: undefined,
    protocol_type: undefined,
    type: input.transport,
    url: input.url || undefined,
    command: input.command || undefined,
    args: input.args?.length ? input.args : undefined,
    env: placeholderSecretMap(input.env, input.envUserSupplied),
    headers: placeholderSecretMap(input.headers, input.headersUserSupplied),
  };
}

const filled = (texts: readonly string[]): string[] => texts.map((text) => text.trim()).filter((text) => text !== '');
