import { t } from '@/framework/text/i18n';
import type { ListedPlugin } from '../parts/listedPlugin';

interface Owner {
  official?: string;
  bot?: string;
  person?: string;
}

/** Who stands behind a connector or an expert. Nobody is named for an imported one. */
export function ownerOf({
  visibility,
  createdByType,
  createdByBotName,
  creatorName,
}: Pick<ListedPlugin, 'visibility' | 'createdByType' | 'createdByBotName' | 'creatorName'>): Owner {
  if (visibility === 'system') return { official: t('mcp.card.officialPublisher') };
  if (createdByType === 'import') return {};
  const person = creatorName || undefined;
  return createdByType === 'bot' ? { bot: createdByBotName || t('mcp.source.bot'), person } : { person };
}
