/*
 * Draws the head of the detail page: the title, the schedule line, the creator behind a bot, and
 * the buttons that fit the task. Each component here reads the shared detail state through
 * useDetail and hands clicks to actions, so DetailHeader passes nothing down to them. The task's
 * status picks most buttons; whether the user is its creator, and whether another text is open,
 * narrow them further.
 */
import { Forward, History, RefreshCw, Sparkles, Trash2 } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { Zoz } from '@/framework/analytics/zoz';
import { CutText } from '@/framework/controls/CutText';
import { IconButton } from '@/framework/controls/IconButton';
import { Tooltip } from '@/framework/controls/Tooltip';
import { VZButton, type VZButtonProps } from '@/framework/controls/VZButton';
import { vzConfirm } from '@/framework/controls/vzConfirm';
import { useI18n } from '@/framework/text/I18nProvider';
import { usePersonName } from '../../citations/PersonName';
import { PageHead } from '../../pages/PageHead';
import { isReferenceable } from '../../service/labels';
import { TaskStatus, TriggerType } from '../../service/records';
import { useDetail } from '../detailContext';
import { getActiveVersionContext, isCreator, isMultiCollab, taskHeading } from '../model/detailRules';
import { MoreMenu } from './MoreMenu';
import { ScheduleConfirmation, ScheduleLine } from './ScheduleViews';

export function DetailHeader() {
  const { t } = useI18n();
  const { detail } = useDetail().state;
  const bot = detail?.creator_bot_name;
  // The hook stands before the early return because React needs the same hooks in each render.
  // Without a bot no id is passed, and the line that names the owner is left out anyway.
  const owner = usePersonName(bot && detail?.creator_id, detail?.creator_name);
  if (!detail) return null;
  return (
    <>
      <PageHead
        title={<CutText>{taskHeading(detail) || t('summary.detail.defaultTitle')}</CutText>}
        lines={
          <div className="vz-summary-detail__lines">
            <ScheduleLine />
            {bot && owner && <CutText>{t('summary.detail.botCreatedByFor', { values: { bot, owner } })}</CutText>}
          </div>
        }
        actions={
          <>
            <HeaderActions />
            <MoreMenu />
          </>
        }
      />
      <ScheduleConfirmation />
    </>
  );
}

/**
 * The status sorts the buttons. A completed task can be forwarded and, where allowed, refined and
 * regenerated; a cancelled one can be regenerated; a failed one offers a retry instead. An open
 * edit hides both regenerate and retry.
 */
function HeaderActions() {
  const { t } = useI18n();
  const { state, actions } = useDetail();
  const { detail, personalResult, edit, versionPreview, refinement } = state;
  if (!detail) return null;
  const { status, trigger_type, result } = detail;
  const isCompleted = status === TaskStatus.COMPLETED;
  // One text with more than blanks is enough, be it the team's or the user's own. This matters for
  // tasks triggered by an agent, which cannot be forwarded without it.
  const hasText = [result?.content, personalResult?.content].some((text) => text?.trim());
  // A preview that is still loading is an empty object and therefore counts too, so forwarding is
  // disabled from the click on a version onwards.
  const showsOtherText = Boolean(edit || versionPreview || refinement);
  // A new run would write over a text that is being edited.
  const mayRegenerate = !edit && (isCreator(state) || isMultiCollab(state));
  return (
    <>
      {isCompleted && isReferenceable(detail) && (
        <HeaderAction variant="primary" icon={<Sparkles />} onClick={() => actions.task.continueRefine()}>
          {t('summary.detail.continueRefine')}
        </HeaderAction>
      )}
      <VersionsButton />
      {isCompleted && (
        <HeaderAction
          icon={<Forward />}
          disabled={showsOtherText || (trigger_type === TriggerType.AGENT && !hasText)}
          onClick={() => actions.exporting.forward()}
        >
          {t('summary.detail.forwardToChat')}
        </HeaderAction>
      )}
      {(isCompleted || status === TaskStatus.CANCELLED) && mayRegenerate && (
        <HeaderAction
          icon={<RefreshCw />}
          data-testid="summary-detail-regenerate-btn"
          onClick={() => actions.regenerate.open()}
        >
          {t('summary.detail.regenerate')}
        </HeaderAction>
      )}
      {status === TaskStatus.FAILED && !edit && (
        <HeaderAction variant="primary" icon={<RefreshCw />} onClick={() => actions.regenerate.retry()}>
          {t('summary.summaryCard.retry')}
        </HeaderAction>
      )}
      {isCreator(state) && <DeleteButton />}
    </>
  );
}

function VersionsButton() {
  const { t } = useI18n();
  const { vm, state, actions } = useDetail();
  const context = getActiveVersionContext(state);
  if (!context) return null;
  const { versionPanelOpen } = state;
  const { length } = context.versions;

  // versionPanelOpen is the value from before the toggle, so false means that the panel is about
  // to open. Closing it is not tracked.
  function toggle() {
    const props = { summary_id: vm.taskId, version_count: length };
    if (!versionPanelOpen) Zoz.shared.track('smart_summary_version_history_opened', props);
    actions.versions.togglePanel();
  }
  return (
    <HeaderAction icon={<History />} aria-expanded={versionPanelOpen} onClick={toggle}>
      {t('summary.detail.versionRecords')} {length}
    </HeaderAction>
  );
}

function DeleteButton() {
  const { t } = useI18n();
  const { state, actions } = useDetail();
  // The detail may be missing, and destructuring undefined would throw. An empty title falls back
  // to the task number in the question below.
  const { title, task_no } = state.detail ?? {};

  function ask() {
    vzConfirm({
      title: t('summary.summaryCard.deleteTitle'),
      content: t('summary.summaryCard.deleteContent', { values: { title: title || task_no } }),
      okText: t('summary.common.delete'),
      okType: 'danger',
      onOk: () => actions.task.remove(),
    });
  }
  return (
    <IconButton
      icon={<Trash2 />}
      label={t('summary.common.delete')}
      danger
      data-testid="summary-detail-delete-btn"
      onClick={ask}
    />
  );
}

/** In a narrow pane only its icon has room, and a tooltip says what it does. */
function HeaderAction({ children, ...button }: VZButtonProps & { icon: ReactNode }) {
  // Measured each time the pointer enters, so no resize has to be watched. A button no wider than
  // it is high is taken to show its icon alone: 32 by 32 gets the tooltip, 110 by 32 does not.
  const [isNarrow, setNarrow] = useState(false);
  // The order of props matters. The spread follows variant, so a caller's primary replaces ghost;
  // it precedes onPointerEnter, so a handler passed in by a caller would give way to the measuring
  // one.
  return (
    <Tooltip content={isNarrow && children}>
      <VZButton
        variant="ghost"
        {...button}
        onPointerEnter={({ currentTarget }) => setNarrow(currentTarget.clientWidth <= currentTarget.clientHeight)}
      >
        {children}
      </VZButton>
    </Tooltip>
  );
}
