import { t } from '@/framework/text/i18n';
import type { MarketPlugin } from '../records/plugins';
import { normalizeTags } from '../records/skills';
import {
  type DisplayStatus,
  type ListingState,
  toDisplayStatus,
  toListingState,
  toVisibility,
  type Visibility,
} from '../records/vocabulary';
import type { Publisher } from './PublisherLine';

/** What a list shows of a connector as well as of an expert. */
export interface ListedPlugin {
  id: string;
  name: string;
  /** A picture's address, or nothing. A connector's can also be a short text such as an emoji. */
  icon: string;
  /** The category's name, by which it is also chosen; empty when there is none. */
  category: string;
  tags: string[];
  visibility: Visibility;
  listingState?: ListingState;
  displayStatus?: DisplayStatus;
  /** The open review request. */
  reviewId?: string;
  creatorName?: string;
  createdByType?: string;
  createdByBotName?: string;
  viewCount: number;
  installCount: number;
  version: string;
}

export function mapListedPlugin(plugin: MarketPlugin, categoryNames: ReadonlyMap<string, string>): ListedPlugin {
  return {
    id: plugin.plugin_id,
    name: plugin.plugin_name ?? '',
    icon: plugin.icon_url || plugin.icon || '',
    category: categoryNames.get(plugin.category_id ?? '') ?? '',
    tags: normalizeTags(plugin.tags),
    visibility: toVisibility(plugin.visibility, 'space'),
    listingState: toListingState(plugin.listing_state),
    displayStatus: toDisplayStatus(plugin.display_status),
    reviewId: plugin.review_id || undefined,
    creatorName: plugin.creator_name,
    createdByType: plugin.created_by_type,
    createdByBotName: plugin.created_by_bot_name,
    viewCount: plugin.view_count ?? 0,
    installCount: plugin.install_count ?? 0,
    version: plugin.current_version ?? '',
  };
}

/** Who stands behind a connector or an expert. Nobody is named for an imported one. */
export function ownerOf({
  visibility,
  createdByType,
  createdByBotName,
  creatorName,
}: Pick<ListedPlugin, 'visibility' | 'createdByType' | 'createdByBotName' | 'creatorName'>): Publisher {
  if (visibility === 'system') return { official: t('mcp.card.officialPublisher') };
  if (createdByType === 'import') return {};
  const person = creatorName || undefined;
  return createdByType === 'bot' ? { bot: createdByBotName || t('mcp.source.bot'), person } : { person };
}
