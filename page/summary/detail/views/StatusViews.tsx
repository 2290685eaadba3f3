// What the page shows in place of a result, or above one, while the task is on its way or has ended without one.
import { Check, TriangleAlert } from 'lucide-react';
import type { ReactNode } from 'react';
import { EmptyState } from '@/framework/controls/EmptyState';
import { Notice } from '@/framework/controls/Notice';
import { Spinner } from '@/framework/controls/Spinner';
import { VZButton } from '@/framework/controls/VZButton';
import { useI18n } from '@/framework/text/I18nProvider';
import { CitationText } from '../../citations/CitationText';
import { SUMMARY_WORKFLOW_STAGES } from '../../service/stages';
import { useDetail } from '../detailContext';
import {
  awaitsReports,
  isByPerson,
  isDocumentSummaryDetail,
  isMultiCollab,
  isMultiCollabRegenerating,
  personalReady,
  waitingConfirmMode,
} from '../model/detailRules';
import type { RefineTarget } from '../model/state';
import { stageStates } from '../model/workflowProgress';
import { TaskMetadata } from './Sources';
import { InvitationAnswers } from './TeamButtons';

/**
 * The answers listen to the task's view model themselves, so the banner needs no listener for
 * their disabled state.
 */
export function InvitationBanner() {
  const { t } = useI18n();
  return <Notice action={<InvitationAnswers />}>{t('summary.detail.inviteQuestion')}</Notice>;
}

/**
 * Stands for a run that is under way, both for a task without a team and while WaitingForPeople is
 * still loading its mode. The wording depends on whether a team's summary is being made again, the
 * form on whether the task is by person: a list of stages, or a spinner with one line.
 */
export function ProcessingCard() {
  const { t } = useI18n();
  const { state } = useDetail();
  // `as const` keeps each pair a tuple of literal keys; without it both would widen to arrays of
  // plain strings.
  const [title, description] = isMultiCollabRegenerating(state)
    ? (['summary.detail.teamRegeneratingWorkflowTitle', 'summary.detail.teamRegeneratingWorkflowDesc'] as const)
    : (['summary.detail.processingTitle', 'summary.detail.processingDesc'] as const);
  // A task by chat has no stages to show.
  if (!isByPerson(state)) return <Busy title={t(title)}>{t(description)}</Busy>;
  return (
    <section className="vz-summary-detail__progress">
      <h3>{t(title)}</h3>
      <p>{t(description)}</p>
      <WorkflowProgress />
    </section>
  );
}

/** The stages of the user's own report. */
export function WorkflowProgress() {
  const { t } = useI18n();
  // The states are matched to the stages by position, so stageStates has to keep the order of
  // SUMMARY_WORKFLOW_STAGES. A stage without an entry gets no data-state and the open circle of
  // StageMark.
  const states = stageStates(useDetail().state);
  return (
    <ol className="vz-summary-detail__stages">
      {SUMMARY_WORKFLOW_STAGES.map(({ key, labelKey }, index) => (
        <li key={key} data-state={states[index]} aria-current={states[index] === 'active' ? 'step' : undefined}>
          <StageMark state={states[index]} />
          {t(labelKey)}
        </li>
      ))}
    </ol>
  );
}

/**
 * Everything but 'active', 'done' and 'failed' ends in the open circle, undefined included. The
 * characters are hidden from screen readers, which learn the current step from aria-current on the
 * list item.
 */
function StageMark({ state }: { state?: ReturnType<typeof stageStates>[number] }) {
  if (state === 'active') return <Spinner size="sm" />;
  if (state === 'done') return <Check size={16} />;
  return <span aria-hidden>{state === 'failed' ? '×' : '○'}</span>;
}

/**
 * Heading first, then the line beside the spinner. `satisfies` makes the compiler ask for an entry
 * for each RefineTarget, so a new target without texts doesn't compile.
 */
const REFINE_TEXTS = {
  personal: ['summary.detail.mySummary', 'summary.detail.refiningPersonal'],
  team: ['summary.detail.teamSummary', 'summary.detail.refiningTeam'],
  summary: ['summary.detail.contentTitle', 'summary.detail.refiningSummary'],
} as const satisfies Record<RefineTarget, readonly [string, string]>;

/**
 * For 'team' the heading is the team summary's title and the line says that the team's text is
 * being refined.
 */
export function RefineStatus({ target }: { target: RefineTarget }) {
  const { t } = useI18n();
  const [title, text] = REFINE_TEXTS[target];
  return <Busy title={t(title)}>{t(text)}</Busy>;
}

/** Once nothing of the user's own is being written. */
export function TeamProgress() {
  const { t } = useI18n();
  const { state } = useDetail();
  // With no report left to wait for, the team's text is taken to be in the making.
  if (!awaitsReports(state)) {
    return <Busy title={t('summary.detail.teamSummary')}>{t('summary.detail.teamGenerating')}</Busy>;
  }
  // A bar tells whoever has still to submit, and the list of people whoever writes nothing.
  if (!state.personalResult?.submitted_at) return null;
  // Reached only by a user who has submitted while reports of the team are still awaited. There is
  // no spinner, as the next step is up to people.
  return (
    <section className="vz-summary-detail__progress" role="status">
      <h3>{t('summary.detail.teamRegeneratingWaitingTitle')}</h3>
      <p>{t('summary.detail.teamRegeneratingWaitingDesc')}</p>
    </section>
  );
}

/**
 * The status role lets screen readers announce a change without moving the focus. The children are
 * a string, so callers pass text that is already translated.
 */
function Busy({ title, children }: { title: string; children: string }) {
  return (
    <section className="vz-summary-detail__progress" role="status">
      <h3>{title}</h3>
      <p className="vz-summary-detail__busy">
        <Spinner size="sm" />
        {children}
      </p>
    </section>
  );
}

/** The user's own report, or the team's result, while it is written. */
export function StreamedResult({ title, content }: { title?: string; content: string }) {
  // isStreaming is fixed here, so whoever renders this has to switch to another view once the
  // writing ends. No citations are passed with the growing text.
  return (
    <section>
      {title && <h3>{title}</h3>}
      <CitationText content={content} isStreaming />
    </section>
  );
}

/**
 * The caller says whether the metadata belongs here. The task's error message is shown as it came,
 * and without one the title stands alone.
 */
export function FailedStatus({ hasMetadata }: { hasMetadata: boolean }) {
  const { t } = useI18n();
  const { detail } = useDetail().state;
  return (
    <section>
      {hasMetadata && <TaskMetadata />}
      <EmptyState
        error
        icon={<TriangleAlert />}
        title={t('summary.detail.failedTitle')}
        description={detail?.error_message}
      />
    </section>
  );
}

export function CancelledStatus() {
  const { t } = useI18n();
  return (
    <EmptyState icon="🚫" title={t('summary.detail.cancelledTitle')} description={t('summary.detail.cancelledDesc')} />
  );
}

/** Three checks that don't exclude each other. */
export function WaitingStatus() {
  const { t } = useI18n();
  const { state } = useDetail();
  // The second and third check depend on hasTeam in opposite ways, so at most one of them shows. A
  // document summary with a schedule, no team and no personal result ready gets the notice and the
  // processing card; a document summary with a team gets at most the notice.
  const isDocument = isDocumentSummaryDetail(state);
  const hasTeam = isMultiCollab(state);
  return (
    <>
      {isDocument && Boolean(state.detail?.schedule_id) && (
        <Notice>{t('summary.detail.legacyDocumentSchedule')}</Notice>
      )}
      {!isDocument && hasTeam && <WaitingForPeople />}
      {!hasTeam && !personalReady(state) && <ProcessingCard />}
    </>
  );
}

function WaitingForPeople() {
  const { t } = useI18n();
  const { state, actions } = useDetail();
  // Three outcomes: 'loading' shows the processing card, 'v5' the hint about confirming the
  // schedule without a button, and any other mode the waiting text with a button that opens the
  // confirm status.
  const mode = waitingConfirmMode(state);
  if (mode === 'loading') return <ProcessingCard />;
  const isRecurring = mode === 'v5';
  // For a recurring task this is false, which React draws as nothing.
  const action: ReactNode = !isRecurring && (
    <VZButton onClick={() => actions.task.viewConfirm()}>{t('summary.detail.viewConfirmStatus')}</VZButton>
  );
  return (
    <EmptyState
      icon="⏳"
      title={t('summary.detail.waitingConfirmTitle')}
      description={t(isRecurring ? 'summary.detail.scheduleConfirmHint' : 'summary.detail.waitingConfirmDesc')}
      action={action}
    />
  );
}
