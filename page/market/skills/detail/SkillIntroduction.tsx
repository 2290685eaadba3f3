/*
 * Shows the introduction tab: a waiting line, a failure with a retry, or the facts of the SKILL.md
 * above its text. The readme status in the view model picks the case, and a retry loads the
 * SKILL.md alone, not the record. LoadFailed serves the versions tab too.
 */
import { useMemo } from 'react';
import { EmptyState } from '@/framework/controls/EmptyState';
import { VZButton } from '@/framework/controls/VZButton';
import { useI18n } from '@/framework/text/I18nProvider';
import { FactsTable } from '../../parts/FactsTable';
import { PluginMarkdown } from '../../parts/PluginMarkdown';
import type { Skill } from '../../records/skills';
import { introductionOf, type SkillDetailVM } from './SkillDetailVM';

export function SkillIntroduction({ skill, vm }: { skill: Skill; vm: SkillDetailVM }) {
  const { t } = useI18n();
  const { readme } = vm;
  if (readme.status === 'loading') return <p role="status">{t('skillMarket.common.loading')}</p>;
  if (readme.status === 'failed') return <LoadFailed onRetry={vm.loadReadme} />;
  return <Introduction skill={skill} readme={readme.value} />;
}

function Introduction({ skill, readme }: { skill: Skill; readme: string | undefined }) {
  const { t } = useI18n();
  // Parses again only when the record or the text changes, not at every notification of the view
  // model. It sits in a component of its own because a hook may not follow the early returns of
  // SkillIntroduction.
  const { rows, body } = useMemo(() => introductionOf(skill, readme), [skill, readme]);
  return (
    <>
      <FactsTable rows={rows} />
      {body ? <PluginMarkdown text={body} /> : <p>{t('skillMarket.detail.noDetail')}</p>}
    </>
  );
}

export function LoadFailed({ onRetry }: { onRetry(): void }) {
  const { t } = useI18n();
  const retry = (
    <VZButton size="sm" onClick={onRetry}>
      {t('skillMarket.detail.retry')}
    </VZButton>
  );
  return <EmptyState error title={t('skillMarket.common.loadFailed')} action={retry} />;
}
