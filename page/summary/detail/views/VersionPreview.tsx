/*
 * Shows an older version of a result under a head that names it and offers the way back.
 * ResultBody renders it for as long as state.versionPreview is set, in place of the current text
 * and its actions.
 */
import { History } from 'lucide-react';
import { Spinner } from '@/framework/controls/Spinner';
import { VZButton } from '@/framework/controls/VZButton';
import { useI18n } from '@/framework/text/I18nProvider';
import { CitationText } from '../../citations/CitationText';
import { useDetail } from '../detailContext';

/** An older version, in the place of the current text. */
export function VersionPreview({ hidePlainCitations }: { hidePlainCitations: boolean }) {
  const { t } = useI18n();
  const { state, actions } = useDetail();
  // A preview can be open before its version is there. The head then has no number to show and a
  // spinner stands in for the text, but the button back works already, as it doesn't depend on the
  // version.
  const version = state.versionPreview?.version;
  return (
    <div>
      <div className="vz-summary-detail__preview-head">
        <History size={16} />
        <div>
          <b>{t('summary.detail.versionPreviewTitle', { values: { version: version?.version } })}</b>
          <p>{t('summary.detail.versionPreviewDesc')}</p>
        </div>
        <VZButton size="sm" variant="ghost" onClick={() => actions.versions.closePreview()}>
          {t('summary.detail.versionPreviewBack')}
        </VZButton>
      </div>
      {version ? (
        <CitationText
          content={version.content ?? ''}
          citations={version.citations}
          teamCitations={version.team_citations}
          members={state.members}
          hidePlainCitations={hidePlainCitations}
          disableTeamMemberPreview
        />
      ) : (
        <Spinner />
      )}
    </div>
  );
}
