import { CitationText } from '../../citations/CitationText';
import type { PersonalSummaryResult, SummaryTaskResult } from '../../service/records';
import { useDetail } from '../detailContext';
import type { ResultKey } from '../export/ExportVM';
import { SummaryResultActions } from '../export/SummaryResultActions';
import { refinedContent } from '../model/detailRules';
import type { RefineTarget } from '../model/state';
import { AbstractCallout } from '../versions/AbstractCallout';
import { VersionPreview } from './VersionPreview';

interface ResultBodyProps {
  result: Partial<SummaryTaskResult & PersonalSummaryResult>;
  /** Where the result's own is empty. */
  fallbackAbstract?: string;
  target: RefineTarget;
  resultKey: ResultKey;
}

/** The text of a result with what can be done with it; or an older version, while one is looked at. */
export function ResultBody({ result, fallbackAbstract, target, resultKey }: ResultBodyProps) {
  const { state } = useDetail();
  // The team's text rests on its people's reports, whose own citations only they may see.
  const isTeam = target === 'team';
  if (state.versionPreview) return <VersionPreview hidePlainCitations={isTeam} />;
  const { content = '', abstract, citations, team_citations } = result;
  const growing = refinedContent(state, target);
  return (
    <>
      <AbstractCallout abstract={abstract || fallbackAbstract} />
      {growing === undefined ? (
        <CitationText
          content={content}
          citations={citations}
          teamCitations={isTeam ? team_citations : undefined}
          members={state.members}
          hidePlainCitations={isTeam}
        />
      ) : (
        <CitationText content={growing} isStreaming />
      )}
      <SummaryResultActions resultKey={resultKey} content={content} />
    </>
  );
}
