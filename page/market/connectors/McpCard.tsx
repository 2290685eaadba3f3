/*
 * Maps a connector from a list to the market's shared card and adds the connector's icon,
 * publisher and tool count. Opening and connecting are left to the parent, which gets the whole
 * item back.
 */
import { memo } from 'react';
import { useI18n } from '@/framework/text/I18nProvider';
import { ownerOf } from '../parts/listedPlugin';
import { MarketCard } from '../parts/MarketCard';
import { PublisherLine } from '../parts/PublisherLine';
import { ConnectorIcon } from './ConnectorIcon';
import type { McpListItem } from './records';
import { ToolCount } from './ToolCount';

interface McpCardProps {
  item: McpListItem;
  /**
   * Takes the item, so one function can serve every card. The memo compares props by identity, and
   * a new function at each render would defeat it.
   */
  onOpen(item: McpListItem): void;
  /** The button on the card, which doesn't open it. */
  onConnect(item: McpListItem): void;
}

/** One connector in the market's grid. */
export const McpCard = memo(function McpCard({ item, onOpen, onConnect }: McpCardProps) {
  const { t } = useI18n();
  const owner = ownerOf(item);
  return (
    <MarketCard
      label={item.name}
      title={item.name}
      icon={<ConnectorIcon connector={item} />}
      publisher={<PublisherLine {...owner} />}
      official={owner.official !== undefined}
      description={item.slogan}
      tags={item.tags}
      footer={<ToolCount count={item.toolCount} />}
      track={{ event: 'market_card_opened', id: item.id, itemType: 'mcp' }}
      action={{ label: t('mcp.card.connect'), onPress: () => onConnect(item) }}
      onOpen={() => onOpen(item)}
    />
  );
});
