/*
 * Draws the side panel that lists the versions of a result and lets the user look at one or
 * restore it. What it shows comes from the shared detail state by way of getActiveVersionContext,
 * and the panel keeps no state of its own. A click on a card goes to actions.versions, which
 * changes versionPreview; that in turn moves the highlight and decides whether the restore button
 * appears.
 */
import { ChevronRight, History, X } from 'lucide-react';
import { Zoz } from '@/framework/analytics/zoz';
import { IconButton } from '@/framework/controls/IconButton';
import { Tag } from '@/framework/controls/Tag';
import { VZButton } from '@/framework/controls/VZButton';
import { useI18n } from '@/framework/text/I18nProvider';
import { t } from '@/framework/text/i18n';
import { usePersonName } from '../../citations/PersonName';
import type { SummaryVersion } from '../../service/records';
import { formatDate } from '../../service/times';
import { useDetail } from '../detailContext';
import { getActiveVersionContext, resolveMemberName } from '../model/detailRules';
import './SummaryVersionPanel.css';

/** The kept versions of a result. One that is chosen stands in the place of the current text. */
export function SummaryVersionPanel() {
  const { t } = useI18n();
  const { vm, state, actions } = useDetail();
  const context = getActiveVersionContext(state);
  if (!context) return null;
  // Without a limit in the context, the hint counts the versions at hand. The default reads
  // versions, so versions has to be destructured before it.
  const { versions, currentVersion, keepLimit = versions.length, canRestore } = context;
  // While a preview loads, versionPreview is an empty object. No id matches then, and the
  // highlight stays on the current version until the text has arrived.
  const previewed = versions.find(({ result_id }) => result_id === state.versionPreview?.version?.result_id);
  // With versions 3, 2 and 1 and 3 as current, a loaded preview of 2 selects 2, and no preview
  // selects 3. If the current one is not in the list, the first is taken; an empty list leaves
  // this undefined, which the restore button checks for.
  const selected = previewed ?? versions.find(({ version }) => version === currentVersion) ?? versions[0];

  // The view is tracked before the view model decides, so a click on the current version, or one
  // ignored during loading, counts as well.
  function select(version: SummaryVersion) {
    Zoz.shared.track('smart_summary_version_viewed', { summary_id: vm.taskId, version_number: version.version });
    actions.versions.select(version);
  }

  return (
    <aside className="vz-summary-versions" aria-label={t('summary.detail.versionRecords')}>
      <header>
        <History size={16} aria-hidden />
        <div>
          <h3>{t('summary.detail.versionRecords')}</h3>
          <p>{t('summary.detail.versionRetentionHint', { values: { count: keepLimit } })}</p>
        </div>
        <IconButton
          size="sm"
          icon={<X />}
          label={t('summary.detail.versionPanelClose')}
          onClick={() => actions.versions.closePanel()}
        />
      </header>
      <ul>
        {versions.map((version) => (
          <li key={version.result_id}>
            <VersionCard
              version={version}
              isCurrent={version.version === currentVersion}
              isSelected={version === selected}
              onSelect={() => select(version)}
            />
          </li>
        ))}
      </ul>
      {canRestore && selected && selected.version !== currentVersion && (
        <VZButton
          variant="primary"
          loading={state.restoringVersionId !== undefined}
          onClick={() => actions.versions.restore(selected)}
        >
          {t('summary.detail.restoreVersion')}
        </VZButton>
      )}
    </aside>
  );
}

/**
 * The two flags are independent: during a preview of an older version, the current card keeps its
 * tag while another card is pressed.
 */
interface VersionCardProps {
  version: SummaryVersion;
  isCurrent: boolean;
  isSelected: boolean;
  onSelect(): void;
}

function VersionCard({ version, isCurrent, isSelected, onSelect }: VersionCardProps) {
  const { t } = useI18n();
  const { state } = useDetail();
  const author = usePersonName(version.created_by, resolveMemberName(state, version.created_by));
  return (
    <button type="button" className="vz-summary-versions__card" aria-pressed={isSelected} onClick={onSelect}>
      <b>V{version.version}</b>
      <span className="vz-summary-versions__operation">
        {operationLabel(version)}
        {isCurrent && <Tag>{t('summary.detail.currentVersion')}</Tag>}
        {!isCurrent && version.operation_type === 'scheduled_generate' && (
          <Tag>{t('summary.detail.versionScheduledTaskTag')}</Tag>
        )}
      </span>
      <ChevronRight size={16} aria-hidden />
      <time>{[formatDate(version.generated_at), author].filter(Boolean).join(' · ')}</time>
      <span className="vz-summary-versions__note">{noteOf(version)}</span>
    </button>
  );
}

/** A newer service may know further operations. */
function operationLabel({ operation_type = 'generate' }: SummaryVersion): string {
  // The imported t is used because a plain function cannot call the hook. A record without an
  // operation counts as generate, and an operation without a text of its own gets the label of a
  // first generation.
  return t(`summary.detail.versionOperation.${operation_type}`, {
    defaultValue: t('summary.detail.versionInitialGenerate'),
  });
}

/**
 * A written note wins, unless it is blank. Otherwise the operation decides: a restore with
 * parent_result_id 70 names 70, which is a result id and not a version number, and a restore
 * without a parent falls back to its plain label.
 */
function noteOf(version: SummaryVersion): string {
  const { operation_note, operation_type = 'generate', parent_result_id: id } = version;
  if (operation_note?.trim()) return operation_note.trim();
  if (operation_type === 'generate') return t('summary.detail.versionInitialGenerateDesc');
  return operation_type === 'restore' && id
    ? t('summary.detail.versionRestoreFromResult', { values: { id } })
    : operationLabel(version);
}
