/*
 * Draws one artifact of the agent as a message card with a title, tags, a body and buttons.
 * ResultCard looks up the title and badge by the artifact's `resultType`, while Content picks the
 * body by the properties the artifact has. Facts lays out the labelled values of proposals and
 * tasks. Nothing here keeps state of its own: whether the card is stale, busy or current comes in
 * through props, and a click only hands the action's name to `onAction`.
 */
import { type ReactNode, useId } from 'react';
import { Tag } from '@/framework/controls/Tag';
import { VZButton } from '@/framework/controls/VZButton';
import { useI18n } from '@/framework/text/I18nProvider';
import type { TextKey } from '@/framework/text/i18n';
import { CardFoot, MessageCard } from '@/messages/cards/MessageCard';
import type { SummaryWorkbenchArtifact } from '../protocol/records';
import type { ArtifactType, SummaryWorkspaceAction } from '../protocol/wireRecords';

/**
 * The Record type makes the compiler demand an entry for each artifact type. A preview and its
 * revision share one title and differ only in the badge.
 */
const WORDS: Record<ArtifactType, { title: TextKey; badge: TextKey }> = {
  workflow_confirmation: {
    title: 'summary.workbench.card.teamConfirmationTitle',
    badge: 'summary.workbench.card.teamConfirmationBadge',
  },
  workflow_started: {
    title: 'summary.workbench.card.workflowStartedTitle',
    badge: 'summary.workbench.card.workflowStartedBadge',
  },
  workflow_completed: {
    title: 'summary.workbench.card.workflowCompletedTitle',
    badge: 'summary.workbench.card.workflowCompletedBadge',
  },
  agent_preview: { title: 'summary.workbench.card.previewTitle', badge: 'summary.workbench.card.previewBadge' },
  agent_revision: { title: 'summary.workbench.card.previewTitle', badge: 'summary.workbench.card.revisionBadge' },
};

/**
 * An action without `isPrimary` becomes a secondary button: `save_preview` is primary,
 * `view_summary` is not.
 */
const ACTIONS: Record<SummaryWorkspaceAction, { label: TextKey; isPrimary?: boolean }> = {
  confirm_workflow: { label: 'summary.workbench.actions.confirmWorkflow', isPrimary: true },
  save_preview: { label: 'summary.workbench.actions.savePreview', isPrimary: true },
  view_summary: { label: 'summary.workbench.actions.viewSummary' },
  view_progress: { label: 'summary.workbench.actions.viewProgress' },
  continue_chat: { label: 'summary.workbench.actions.continueChat' },
};

interface ResultCardProps {
  artifact: SummaryWorkbenchArtifact;
  /** The one that counts now, with what may be done with it. Earlier ones offer nothing. */
  isCurrent: boolean;
  /**
   * Takes precedence over `isCurrent`: a stale artifact with version 3 gets the stale tag and
   * neither the current nor the historical one.
   */
  isStale: boolean;
  /**
   * Drawn in the order given and whatever `isCurrent` says, so it is the caller who passes an
   * empty list for an earlier card. An action may occur only once, as it is also the button's key.
   */
  actions: readonly SummaryWorkspaceAction[];
  isBusy: boolean;
  onAction(action: SummaryWorkspaceAction): void;
}

/** What an answer of the agent brought: a preview, a proposal or a task. */
export function ResultCard({ artifact, isCurrent, isStale, actions, isBusy, onAction }: ResultCardProps) {
  const { t } = useI18n();
  const titleId = useId();
  const { title, badge } = WORDS[artifact.resultType];
  // Not every kind of artifact has a version. Without one, the title is given undefined and
  // neither the current nor the historical tag appears.
  const version = 'version' in artifact ? artifact.version : undefined;
  return (
    <MessageCard wide className="vz-workbench-result" aria-labelledby={titleId}>
      <h3 id={titleId}>{t(title, { values: { version } })}</h3>
      <div className="vz-workbench-result__tags">
        <Tag tone={artifact.resultType === 'workflow_completed' ? 'success' : 'info'}>{t(badge)}</Tag>
        {isStale && <Tag tone="warning">{t('summary.workbench.card.staleBadge')}</Tag>}
        {!isStale && version !== undefined && (
          <Tag>{t(`summary.workbench.card.${isCurrent ? 'currentBadge' : 'historicalBadge'}`)}</Tag>
        )}
      </div>
      <Content artifact={artifact} />
      {actions.length > 0 && (
        <div className="vz-workbench-result__actions">
          {actions.map((action) => (
            <VZButton
              key={action}
              variant={ACTIONS[action].isPrimary ? 'primary' : 'secondary'}
              disabled={isBusy}
              onClick={() => onAction(action)}
            >
              {t(ACTIONS[action].label)}
            </VZButton>
          ))}
        </div>
      )}
    </MessageCard>
  );
}

function Content({ artifact }: { artifact: SummaryWorkbenchArtifact }) {
  const { t } = useI18n();
  // The presence of the token marks a proposal; the token itself is not shown. This test comes
  // first, so it would win over a `taskId` in the same artifact.
  if ('proposalToken' in artifact) {
    return (
      <Facts
        facts={[
          [t('summary.workbench.card.participants'), artifact.participantNames.join(', ')],
          [t('summary.workbench.card.template'), artifact.templateLabel],
          [t('summary.workbench.card.timeRange'), artifact.timeRangeLabel],
          [t('summary.workbench.card.requirement'), artifact.requirement],
        ]}
      />
    );
  }
  if ('taskId' in artifact) {
    return (
      <>
        <p className="vz-workbench-result__text">{artifact.taskTitle}</p>
        <Facts
          facts={[
            [t('summary.workbench.card.taskId'), artifact.taskId],
            [t('summary.workbench.card.participants'), artifact.participantCount],
          ]}
        />
      </>
    );
  }
  // What remains is a text of the agent. Its foot appears only if there is at least one
  // assumption.
  return (
    <>
      <p className="vz-workbench-result__text">{artifact.content}</p>
      {artifact.assumptions.length > 0 && (
        <CardFoot>
          <h4>{t('summary.workbench.card.assumptions')}</h4>
          <ul>
            {artifact.assumptions.map((assumption) => (
              <li key={assumption}>{assumption}</li>
            ))}
          </ul>
        </CardFoot>
      )}
    </>
  );
}

/**
 * Leaves out a row only if its value is undefined. A participant count of 0, or the empty string
 * from joining no names, keeps its row, which a plain truthiness test would drop. Labels serve as
 * keys, so they have to differ within one list.
 */
function Facts({ facts }: { facts: [label: string, value: ReactNode][] }) {
  return (
    <dl className="vz-workbench-result__facts">
      {facts.map(
        ([label, value]) =>
          value !== undefined && (
            <div key={label}>
              <dt>{label}</dt>
              <dd>{value}</dd>
            </div>
          ),
      )}
    </dl>
  );
}
