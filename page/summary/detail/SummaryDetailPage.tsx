/*
 * Puts together the page of one summary. A single view model holds the state, and the actions work
 * on that view model. Both reach the header, body, side panels and dialogs through a context, so
 * these need hardly any props. The page itself decides only between the large parts: error,
 * content or skeleton, table of contents or versions, and the footer while editing.
 */
import { useEffect, useRef, useState } from 'react';
import { Notice } from '@/framework/controls/Notice';
import { Skeleton } from '@/framework/controls/Skeleton';
import { VZButton } from '@/framework/controls/VZButton';
import { useI18n } from '@/framework/text/I18nProvider';
import { useLatest } from '@/framework/viewModel/useLatest';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import { SummaryMessagingContext, useSummaryMessaging } from '../port/SummaryMessagingContext';
import { createDetailActions } from './createDetailActions';
import { DetailBody } from './DetailBody';
import { DetailContext, useDetail } from './detailContext';
import { AddMember } from './members/AddMember';
import { isVersionPanelActuallyOpen } from './model/detailRules';
import { runQueuedAction } from './model/queuedAction';
import { type SummaryDetailProps, SummaryDetailVM } from './model/SummaryDetailVM';
import { RegenerateDialog } from './regenerate/RegenerateDialog';
import { ScheduleDialog } from './scheduling/ScheduleDialog';
import { Toc } from './Toc';
import { useSpaceLeft } from './useSpaceLeft';
import { SummaryVersionPanel } from './versions/SummaryVersionPanel';
import { DetailHeader } from './views/DetailHeader';
import './SummaryDetailPage.css';

/** Everything about one summary. Another task gets a page of its own, so that nothing of the last one is left. */
export function SummaryDetailPage(props: SummaryDetailProps) {
  // The key is what makes React discard the view model, the actions and open dialogs when the task
  // changes.
  return <TaskPage key={props.taskId} {...props} />;
}

function TaskPage(props: SummaryDetailProps) {
  const { t } = useI18n();
  const hostMessaging = useSummaryMessaging();
  // The view model outlives a single render, so it gets this holder of the newest props and not
  // the props of its first render.
  const latest = useLatest(props);
  // Messaging passed as a prop goes before that of the surrounding context. The choice is handed
  // down again below as `vm.messaging`, so that nested views use the same one as the view model.
  const vm = useViewModel(() => new SummaryDetailVM(latest, props.messaging ?? hostMessaging));
  // The initializer runs once for each mounted page, so the actions keep their identity, and
  // whatever state they hold, from render to render.
  const [actions] = useState(() => createDetailActions(vm));
  const { state } = vm;
  useSpaceLeft(vm.closePage);
  // There is no dependency list on purpose: the queue is looked at after every render, as each
  // change of state may be the one an action waits for.
  useEffect(() => runQueuedAction(vm, actions));
  const { detail, loading, error, edit } = state;
  const area = useRef<HTMLDivElement>(null);
  // The version panel and the table of contents exclude each other, and editing hides the latter
  // too.
  const isPanelOpen = isVersionPanelActuallyOpen(state);

  // The context value is a new object at each render, so the views that read it are drawn again
  // whenever the page is. An error doesn't hide a detail that is already there, and the skeleton
  // needs both a running load and no detail. The dialogs are mounted even before there is a
  // detail.
  return (
    <SummaryMessagingContext value={vm.messaging}>
      <DetailContext value={{ vm, state, actions }}>
        <div className="vz-summary-detail">
          <DetailHeader />
          <div className="vz-summary-detail__layout">
            <div ref={area} className="vz-summary-detail__area">
              {error !== undefined && <LoadError>{error}</LoadError>}
              {detail && <DetailBody />}
              {!detail && loading && <Skeleton label={t('summary.common.loading')} face={0} />}
            </div>
            {!isPanelOpen && !edit && <Toc area={area} />}
            {isPanelOpen && <SummaryVersionPanel />}
          </div>
          {detail && edit && <EditFooter />}
        </div>
        <AddMember vm={vm} task={actions.task} />
        <RegenerateDialog regenerate={actions.regenerate} />
        <ScheduleDialog scheduling={actions.scheduling} />
      </DetailContext>
    </SummaryMessagingContext>
  );
}

/**
 * Shows the message of a failed load, with a button that runs the same load again.
 */
function LoadError({ children }: { children: string }) {
  const { t } = useI18n();
  const { vm, state } = useDetail();
  const retry = (
    <VZButton size="sm" onClick={vm.loadDetail}>
      {t('summary.common.retry')}
    </VZButton>
  );
  // A refusal by the service explains itself. For other failures a possible cause is added: a 404
  // shows its message alone, a 500 also the hint about the network.
  return (
    <Notice tone="warning" action={retry}>
      <b>{children}</b>
      {!state.isRefused && <p>{t('summary.detail.errorCause')}</p>}
    </Notice>
  );
}

/**
 * Mounted only while there is an edit. During a save Cancel is disabled, so the edit can't be
 * dropped from here halfway through.
 */
function EditFooter() {
  const { t } = useI18n();
  const { state, actions } = useDetail();
  const isSaving = state.edit?.isSaving;
  // The handlers are wrapped in functions, so `cancel` and `save` are called on `editing` and
  // don't receive the click event.
  return (
    <footer className="vz-summary-detail__footer">
      <VZButton disabled={isSaving} onClick={() => actions.editing.cancel()}>
        {t('summary.common.cancel')}
      </VZButton>
      <VZButton variant="primary" loading={isSaving} onClick={() => actions.editing.save()}>
        {t('summary.common.save')}
      </VZButton>
    </footer>
  );
}
