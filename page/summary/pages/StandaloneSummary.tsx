import { VZBase } from '@/base/VZBase';
import { ZERuv } from '@/framework/app/ZERuv';
import { loadPage } from '@/framework/navigation/loadPage';
import type { OverlayHost } from '@/framework/registry/slots';
import { VZViewQueue } from '@/framework/viewQueue/VZViewQueue';
import { legacySummaryMessagingPort } from '../port/legacySummaryMessagingPort';
import type { SummaryTaskId } from '../service/records';
import { BackPage } from './BackPage';
import { SummaryConfirmPage, SummaryDetailPage, SummaryWorkbenchCreateEntry } from './lazyViews';

function keepBaseContext(host: OverlayHost): void {
  ZERuv.shared.baseContext = host;
}

const goBack = () => ZERuv.routeRight.pop();

/** One summary as the whole window. What it leads to, such as a chat, lies over it. */
export function StandaloneSummary({ taskId }: { taskId: SummaryTaskId }) {
  return (
    <VZBase onContext={keepBaseContext}>
      <VZViewQueue onContext={(stack) => ZERuv.routeRight.bind(stack)}>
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
                />
              </BackPage>,
            )
          }
        />
      </VZViewQueue>
    </VZBase>
  );
}
