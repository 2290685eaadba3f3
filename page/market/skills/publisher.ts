import { t } from '@/framework/text/i18n';
import type { Publisher } from '../parts/PublisherLine';
import { isPlatformPublishedSkill, type Skill } from '../records/skills';

/** Who stands behind a skill. A creator who isn't the owner is a bot that published it for them. */
export function publisherOf(skill: Pick<Skill, 'visibility' | 'ownerName' | 'creatorName'>): Publisher {
  if (isPlatformPublishedSkill(skill)) return { official: t('skillMarket.card.platformPublisher') };
  const { ownerName, creatorName: creator } = skill;
  return creator && ownerName && creator !== ownerName
    ? { bot: creator, person: ownerName }
    : { person: creator || ownerName };
}

export function publisherText({ official, bot, person }: Publisher): string {
  return official ?? [bot, person].filter(Boolean).join(' · ');
}
