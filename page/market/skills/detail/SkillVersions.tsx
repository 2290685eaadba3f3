/*
 * Lists the versions of a skill with their dates and changelogs, or tells that they are loading,
 * have failed or are none. The versions state of the view model picks the case, and a retry calls
 * loadVersions alone.
 */
import { Tag } from '@/framework/controls/Tag';
import { useI18n } from '@/framework/text/I18nProvider';
import { formatFullDate } from '../../rules/formats';
import type { SkillDetailVM } from './SkillDetailVM';
import { LoadFailed } from './SkillIntroduction';

/** The newest first, as the service sends them. */
export function SkillVersions({ vm }: { vm: SkillDetailVM }) {
  const { t } = useI18n();
  const { versions } = vm;
  if (versions.status === 'loading') return <p role="status">{t('skillMarket.common.loading')}</p>;
  if (versions.status === 'failed') return <LoadFailed onRetry={vm.loadVersions} />;
  if (versions.value.length === 0) return <p>{t('skillMarket.detail.noVersions')}</p>;
  // The mark for the latest goes by position, not by comparing version numbers, so sorting the
  // list otherwise would mark the wrong one. On the other rows undefined leaves aria-current out
  // altogether.
  return (
    <ol className="vz-skill-versions" aria-label={t('skillMarket.detail.tabVersions')}>
      {versions.value.map(({ id, version, changelog, createdAt }, place) => (
        <li key={id} aria-current={place === 0 || undefined}>
          <div className="vz-skill-versions__head">
            <b>v{version}</b>
            {place === 0 && <Tag tone="success">{t('skillMarket.detail.latest')}</Tag>}
            <time dateTime={createdAt}>{formatFullDate(createdAt)}</time>
          </div>
          {changelog && <p>{changelog}</p>}
        </li>
      ))}
    </ol>
  );
}
