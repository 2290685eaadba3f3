/*
 * Turns one skill into the props of the shared market card. It is wrapped in memo, so when the
 * list page renders again, a card with the same skill object and the same callbacks is skipped;
 * callers need to pass stable callbacks for that.
 */
import { memo } from 'react';
import { useI18n } from '@/framework/text/I18nProvider';
import { MarketCard } from '../parts/MarketCard';
import { PluginIcon } from '../parts/PluginIcon';
import { PublisherLine } from '../parts/PublisherLine';
import type { Skill } from '../records/skills';
import { publisherOf, publisherText } from './publisher';

interface SkillCardProps {
  skill: Skill;
  onOpen(skill: Skill): void;
  /** Without it there is no install button. */
  onInstall?: (skill: Skill) => void;
}

export const SkillCard = memo(function SkillCard({ skill, onOpen, onInstall }: SkillCardProps) {
  const { t } = useI18n();
  const { id, name } = skill;
  const title = skill.displayName || name;
  const publisher = publisherOf(skill);
  // Opening and installing report the same id and item type and differ in the event name.
  const track = (event: string) => ({ event, id, itemType: 'skill' });
  // An empty publisher text is filtered out, so the label then is the title without a trailing
  // space.
  return (
    <MarketCard
      label={[title, publisherText(publisher)].filter(Boolean).join(' ')}
      title={title}
      icon={<PluginIcon icon={skill.iconUrl} name={name} />}
      publisher={<PublisherLine {...publisher} />}
      official={publisher.official !== undefined}
      description={skill.description}
      tags={skill.tags}
      track={track('market_card_opened')}
      action={
        onInstall && {
          label: t('skillMarket.card.install'),
          track: track('market_skill_install_clicked'),
          onPress: () => onInstall(skill),
        }
      }
      onOpen={() => onOpen(skill)}
    />
  );
});
