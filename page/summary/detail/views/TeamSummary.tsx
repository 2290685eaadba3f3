/*
 * Shows the team's result with its version, its time and the number of people who submitted, or,
 * while a new one is being made, the previous result under a heading that says so. The current
 * text goes through ResultBody, which adds the actions and can show an older version instead; the
 * previous one is drawn directly and has neither.
 */
import { Tag } from '@/framework/controls/Tag';
import { useI18n } from '@/framework/text/I18nProvider';
import { CitationText } from '../../citations/CitationText';
import type { SummaryTaskResult } from '../../service/records';
import { formatDate } from '../../service/times';
import { useDetail } from '../detailContext';
import { hasSubmitted, isMultiCollab, isMultiCollabRegenerating, showsTeamSummary } from '../model/detailRules';
import { ResultBody } from './ResultBody';
import { TaskMetadata } from './Sources';

/** What the reports of a team became. */
export function TeamSummary() {
  const { t } = useI18n();
  const { state } = useDetail();
  const { detail, members, versionPreview } = state;
  // Both forms need a stored result, so a team's first run shows nothing here.
  if (!detail?.result) return null;
  // Has to be asked before showsTeamSummary, or that rule could hide the previous text during a
  // new run. An open version preview skips this branch, because only ResultBody can draw it.
  if (isMultiCollabRegenerating(state) && !versionPreview) return <PreviousTeamSummary result={detail.result} />;

  if (!showsTeamSummary(state)) return null;
  // Counts people, not reports shown: with three of five members in, the tag gets 3, and with none
  // it is left out.
  const submitted = members.filter(hasSubmitted).length;
  const isTeam = isMultiCollab(state);
  return (
    <section>
      {isTeam && <TaskMetadata />}
      <div className="vz-summary-detail__head">
        <h3>{t('summary.detail.teamSummary')}</h3>
        {isTeam && submitted > 0 && <Tag>{t('summary.detail.submittedPeople', { values: { count: submitted } })}</Tag>}
        <ResultTags result={detail.result} />
      </div>
      <ResultBody result={detail.result} target="team" resultKey="team-collab" />
    </section>
  );
}

/** It stays in view until the new one is there. */
function PreviousTeamSummary({ result }: { result: SummaryTaskResult }) {
  const { t } = useI18n();
  // The members go along with the team citations below. The result's plain citations are neither
  // passed nor shown, the same rule that ResultBody keeps for a team.
  const { members } = useDetail().state;
  return (
    <section>
      <div className="vz-summary-detail__head">
        <h3>{t('summary.detail.previousTeamSummary')}</h3>
        <ResultTags result={result} />
      </div>
      <p className="vz-summary-detail__hint">{t('summary.detail.previousTeamSummaryDesc')}</p>
      <CitationText
        content={result.content}
        teamCitations={result.team_citations}
        members={members}
        hidePlainCitations
      />
    </section>
  );
}

/**
 * Reads the result it is given, so above a previous summary the tags tell that one's version and
 * time.
 */
function ResultTags({ result: { version, generated_at } }: { result: SummaryTaskResult }) {
  const { t } = useI18n();
  return (
    <>
      <Tag>{t('summary.common.version', { values: { version } })}</Tag>
      <Tag>{t('summary.detail.generatedAt', { values: { time: formatDate(generated_at) } })}</Tag>
    </>
  );
}
