/*
 * Chooses which views stand under the title of a summary. It keeps no state: the rules in
 * `detailRules` are asked at each render about the state from the context. The main fork is
 * between tasks made by person, which have personal and team reports, and the rest, which have one
 * group result. Notices for failure, cancellation and waiting are common to both.
 */
import { Notice } from '@/framework/controls/Notice';
import { useI18n } from '@/framework/text/I18nProvider';
import { isTerminalStatus } from '../service/labels';
import { TaskStatus } from '../service/records';
import { useDetail } from './detailContext';
import {
  endedInVain,
  isByPerson,
  isInvited,
  isMultiCollab,
  isMultiCollabRegenerating,
  personalReady,
  personalShowsMetadata,
  shouldShowMySubmit,
  shouldShowProcessingCard,
  shouldShowWorkflowCard,
  shownPersonalStream,
} from './model/detailRules';
import { GroupResult } from './views/GroupResult';
import { MemberStatus } from './views/MemberStatus';
import { ParticipantReports } from './views/ParticipantReports';
import { PersonalSummary } from './views/PersonalSummary';
import {
  CancelledStatus,
  FailedStatus,
  InvitationBanner,
  ProcessingCard,
  RefineStatus,
  StreamedResult,
  TeamProgress,
  WaitingStatus,
} from './views/StatusViews';
import { SubmitButton } from './views/TeamButtons';
import { TeamSummary } from './views/TeamSummary';

/** What the page shows under the title, by the task's kind and state. */
export function DetailBody() {
  const { state } = useDetail();
  const { detail, refinement, edit, versionPreview } = state;
  // Without a detail there is no kind or status to choose by.
  if (!detail) return null;
  const { status, result } = detail;
  const isForPeople = isByPerson(state);
  // The group result waits for a final status, unless it is being edited or a version is
  // previewed. Tasks by person never show it, as their text comes from the team's and the members'
  // views.
  const showsResult = !isForPeople && (isTerminalStatus(status) || edit || versionPreview);
  // The failure notice carries the metadata only if no other view does. With a group result on the
  // page `hasMetadata` is false; with `showsResult` but no result it is true, provided the
  // personal summary doesn't show it.
  return (
    <>
      {isInvited(state) && <InvitationBanner />}
      {refinement && <RefineStatus target={refinement.target} />}
      {isForPeople ? <PeopleViews /> : <ChatViews />}
      {status === TaskStatus.FAILED && (
        <FailedStatus
          hasMetadata={!personalShowsMetadata(state) && !((showsResult || isMultiCollab(state)) && result)}
        />
      )}
      {status === TaskStatus.CANCELLED && <CancelledStatus />}
      {status === TaskStatus.WAITING_CONFIRM && <WaitingStatus />}
      {showsResult && <GroupResult />}
    </>
  );
}

function ChatViews() {
  const { state } = useDetail();
  // When the rules say no this returns false, which React draws as nothing.
  return shouldShowProcessingCard(state) && !personalReady(state) && <ProcessingCard />;
}

function PeopleViews() {
  const { t } = useI18n();
  const { state } = useDetail();
  const ownText = shownPersonalStream(state);
  // A stream of nothing but white space is trimmed to an empty string. It then counts as no
  // stream, and the stored team summary keeps its place.
  const teamText = state.teamStreamingContent?.trim();
  // Streamed team text takes the place of the stored summary, so the two don't appear twice over.
  // During a version preview the stored view stays as well, below the stream.
  return (
    <>
      {!isMultiCollab(state) && <PersonalSummary />}
      {isMultiCollabRegenerating(state) && (shouldShowWorkflowCard(state) ? <ProcessingCard /> : <TeamProgress />)}
      {shouldShowMySubmit(state) && !endedInVain(state) && <SubmitBar />}
      {teamText && <StreamedResult title={t('summary.detail.teamSummary')} content={teamText} />}
      {ownText && <StreamedResult content={ownText} />}
      {(!teamText || state.versionPreview) && <TeamSummary />}
      <MemberStatus />
      <ParticipantReports />
    </>
  );
}

/** The team waits for the user's report. */
function SubmitBar() {
  const { t } = useI18n();
  return <Notice action={<SubmitButton />}>{t('summary.detail.mySubmitHint')}</Notice>;
}
