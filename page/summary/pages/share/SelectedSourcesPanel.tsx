import { FileText, Layers, MessageCircleMore, Users } from 'lucide-react';
import { useI18n } from '@/framework/text/I18nProvider';
import { SourceType, type SummarySource } from '../../service/records';
import './SelectedSourcesPanel.css';

const ICONS: Partial<Record<SourceType, typeof Users>> = {
  [SourceType.GROUP_CHAT]: Users,
  [SourceType.DOCUMENT]: FileText,
};

/** What a summary was made from. */
export function SelectedSourcesPanel({ sources = [] }: { sources?: readonly SummarySource[] }) {
  const { t } = useI18n();
  const count = sources.filter(
    ({ source_type, source_version }) => source_type === SourceType.DOCUMENT && source_version,
  ).length;
  return (
    <section className="vz-sources">
      <h3>
        <Layers size={16} aria-hidden />
        {t('summary.source.selectedHeader')}
      </h3>
      {sources.length === 0 && <p className="vz-sources__note">{t('summary.source.empty')}</p>}
      <ul>
        {sources.map(({ source_type, source_id, source_name }) => {
          const Icon = ICONS[source_type] ?? MessageCircleMore;
          return (
            <li key={`${source_type}:${source_id}`}>
              <Icon size={16} aria-hidden />
              {source_name || source_id}
            </li>
          );
        })}
      </ul>
      {count > 0 && (
        <p className="vz-sources__note">
          {t('summary.source.documentSnapshotNoticeWithoutTime', { values: { count } })}
        </p>
      )}
    </section>
  );
}
