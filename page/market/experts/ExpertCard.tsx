import { memo } from 'react';
import { useI18n } from '@/framework/text/I18nProvider';
import { ownerOf } from '../parts/listedPlugin';
import { MarketCard } from '../parts/MarketCard';
import { PublisherLine } from '../parts/PublisherLine';
import { ExpertIcon } from './ExpertIcon';
import type { ExpertListItem } from './records';

interface ExpertCardProps {
  item: ExpertListItem;
  onOpen(item: ExpertListItem): void;
  /** The button on the card, which doesn't open it. Only where Skein is offered. */
  onAddToSkein?: (item: ExpertListItem) => void;
}

/** One expert or squad in the market's grid. */
export const ExpertCard = memo(function ExpertCard({ item, onOpen, onAddToSkein }: ExpertCardProps) {
  const { t } = useI18n();
  const owner = ownerOf(item);
  return (
    <MarketCard
      label={item.name}
      title={item.name}
      icon={<ExpertIcon expert={item} />}
      publisher={<PublisherLine {...owner} />}
      official={owner.official !== undefined}
      description={item.summary}
      tags={item.tags}
      action={onAddToSkein && { label: t('mcp.expert.addToSkein'), onPress: () => onAddToSkein(item) }}
      opensOnPress
      onOpen={() => onOpen(item)}
    />
  );
});
