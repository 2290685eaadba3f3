/*
 * Draws one summary or one shared summary as the whole window and lays further pages over it on
 * ZERuv.routeRight. WholeWindow gives ZERuv the base context and binds the queue's stack to
 * routeRight; the callbacks in Summary push and pop there, so they need WholeWindow around them. A
 * task reached from a pushed page is the same Summary again inside a BackPage, so pages can nest.
 */
import type { ReactNode } from 'react';
import { VZBase } from '@/base/VZBase';
import { ZERuv } from '@/framework/app/ZERuv';
import { loadPage } from '@/framework/navigation/loadPage';
import type { OverlayHost } from '@/framework/registry/slots';
import { VZViewQueue } from '@/framework/viewQueue/VZViewQueue';
import { legacySummaryMessagingPort } from '../port/legacySummaryMessagingPort';
import type { SummaryTaskId } from '../service/records';
import { BackPage } from './BackPage';
import {
  SummaryConfirmPage,
  SummaryDetailPage,
  SummaryShareDetailPage,
  SummaryWorkbenchCreateEntry,
} from './lazyViews';

function keepBaseContext(host: OverlayHost): void {
  ZERuv.shared.baseContext = host;
}

const goBack = () => ZERuv.routeRight.pop();

/**
 * Both opening a task and submitting one from the creation form end here. The form is not popped
 * first, so going back from the task leads to the form again.
 */
function pushTask(taskId: SummaryTaskId): void {
  ZERuv.routeRight.push(
    <BackPage onBack={goBack}>
      <Summary taskId={taskId} />
    </BackPage>,
  );
}

/** One summary as the whole window. */
export function StandaloneSummary({ taskId }: { taskId: SummaryTaskId }) {
  return (
    <WholeWindow>
      <Summary taskId={taskId} />
    </WholeWindow>
  );
}

export function StandaloneShare({ shareId }: { shareId: string }) {
  return (
    <WholeWindow>
      <SummaryShareDetailPage shareId={shareId} />
    </WholeWindow>
  );
}

/** What the page leads to, such as a chat that a notification opens, lies over it. */
function WholeWindow({ children }: { children: ReactNode }) {
  return (
    <VZBase onContext={keepBaseContext}>
      <VZViewQueue onContext={(stack) => ZERuv.routeRight.bind(stack)}>{children}</VZViewQueue>
    </VZBase>
  );
}

/**
 * The confirm page takes onBack itself and so has no BackPage around it, unlike the creation form.
 */
function Summary({ taskId }: { taskId: SummaryTaskId }) {
  return (
    <SummaryDetailPage
      taskId={taskId}
      emitSelection
      messaging={legacySummaryMessagingPort}
      onAfterMutate={() => loadPage('/summary')}
      onViewConfirm={(id) =>
        ZERuv.routeRight.push(<SummaryConfirmPage taskId={id} onBack={goBack} onDeclined={goBack} />)
      }
      onContinueRefine={(task) =>
        ZERuv.routeRight.push(
          <BackPage onBack={goBack}>
            <SummaryWorkbenchCreateEntry
              source="detail_optimize"
              legacyInitialMode="agent"
              derivedFromTask={task}
              onOpenTask={pushTask}
              onSubmit={pushTask}
            />
          </BackPage>,
        )
      }
    />
  );
}
