/*
 * Draws the small print of a task: when it was created, a chip for each source, and a notice when
 * documents were read in a particular version. TaskMetadata takes the detail from the context and
 * renders nothing without it; the parts below it get their sources as props.
 */
import { FileText, MessageSquare, UsersRound } from 'lucide-react';
import { CutText } from '@/framework/controls/CutText';
import { useI18n } from '@/framework/text/I18nProvider';
import { knownSourceName } from '../../selectors/knownNames';
import { getSourceTypeLabel } from '../../service/labels';
import { SourceType, type SummarySource } from '../../service/records';
import { formatDate } from '../../service/times';
import { useDetail } from '../detailContext';

/** When the task was made, and what it read. */
export function TaskMetadata() {
  const { t } = useI18n();
  const { detail } = useDetail().state;
  if (!detail) return null;
  const { created_at, sources = [] } = detail;
  return (
    <div className="vz-summary-detail__meta">
      <span>{t('summary.detail.createdAt', { values: { time: formatDate(created_at) } })}</span>
      {sources.length > 0 && <SourceRow sources={sources} createdAt={created_at} />}
    </div>
  );
}

/**
 * The chips are keyed by type and id together, so the same id under two types stays two chips.
 */
function SourceRow({ sources, createdAt }: { sources: SummarySource[]; createdAt: string }) {
  const { t } = useI18n();
  // Only documents that carry a version count. Two documents, one of them without a version, and a
  // group chat make three chips but a count of 1.
  const snapshots = sources.filter(
    ({ source_type, source_version }) => source_type === SourceType.DOCUMENT && source_version,
  );
  const time = formatDate(createdAt);
  // A '-' from formatDate is taken as having no time to show, and picks the wording that does
  // without one.
  const notice = time === '-' ? 'documentSnapshotNoticeWithoutTime' : 'documentSnapshotNotice';
  return (
    <>
      <span>{t('summary.source.label')}</span>
      {sources.map((source) => (
        <SourceChip key={`${source.source_type}:${source.source_id}`} source={source} />
      ))}
      {snapshots.length > 0 && <p>{t(`summary.source.${notice}`, { values: { count: snapshots.length, time } })}</p>}
    </>
  );
}

/**
 * With the role of an image, the chip is read out by its label alone, so the full name is heard
 * even where CutText shortens it on the screen.
 */
function SourceChip({ source }: { source: SummarySource }) {
  const { source_type } = source;
  const type = getSourceTypeLabel(source_type);
  const name = knownSourceName(source);
  return (
    <span className="vz-summary-detail__source" role="img" aria-label={`${type} · ${name}`}>
      <SourceIcon type={source_type} />
      <CutText>{`${type} · ${name}`}</CutText>
    </span>
  );
}

/**
 * Every type other than a group chat or a document gets the message icon.
 */
function SourceIcon({ type }: { type: SourceType }) {
  if (type === SourceType.GROUP_CHAT) return <UsersRound size={12} />;
  return type === SourceType.DOCUMENT ? <FileText size={12} /> : <MessageSquare size={12} />;
}
