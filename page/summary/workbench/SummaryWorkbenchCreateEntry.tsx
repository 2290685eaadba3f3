import { useState } from 'react';
import { Skeleton } from '@/framework/controls/Skeleton';
import { lateView } from '@/framework/late/lateView';
import { useI18n } from '@/framework/text/I18nProvider';
import { openSummaryTask } from '../pages/rightPane';
import { SummaryWorkbenchFeature } from './page/SummaryWorkbenchFeature';
import type { WorkbenchSetting } from './page/WorkbenchVM';
import { SummaryWorkbenchEntry } from './SummaryWorkbenchEntry';
import { useCurrentSummarySpaceId } from './useCurrentSummarySpaceId';

interface SummaryWorkbenchCreateEntryProps extends Pick<WorkbenchSetting, 'channel' | 'derivedFromTask' | 'source'> {
  /** In the place of the right pane. */
  onOpenTask?(taskId: number): void;
  // For the older creation page of a space without the workbench.
  legacyInitialMode?: 'normal' | 'agent';
  embedded?: boolean;
  onSubmit?(taskId: number): void;
}

const SummaryCreatePage = lateView(() => import('../create/SummaryCreatePage').then((code) => code.SummaryCreatePage));

/** The one way to a new summary. Another space, chat or summary to refine starts it anew. */
export function SummaryWorkbenchCreateEntry({
  channel,
  derivedFromTask: task,
  source,
  onOpenTask = openSummaryTask,
  legacyInitialMode,
  embedded,
  onSubmit,
}: SummaryWorkbenchCreateEntryProps) {
  const { t } = useI18n();
  const spaceId = useCurrentSummarySpaceId();
  const [firstSpaceId] = useState(spaceId);
  // The page outlasts a switch of space, and the summary belongs to the one in which the user asked for it.
  const derivedFromTask = firstSpaceId && spaceId !== firstSpaceId ? undefined : task;
  return (
    <SummaryWorkbenchEntry
      key={[channel?.getChannelKey(), derivedFromTask?.task_id].join(':')}
      spaceId={spaceId}
      renderPending={() => <Skeleton label={t('summary.common.loading')} />}
      renderNew={({ maxTimeRangeDays, directTeamWorkflow }) => (
        <SummaryWorkbenchFeature
          {...{ spaceId, channel, derivedFromTask, source, onOpenTask, maxTimeRangeDays, directTeamWorkflow }}
        />
      )}
      renderLegacy={() => (
        <SummaryCreatePage
          {...{ channel, derivedFromTask, source, embedded, onSubmit }}
          initialMode={legacyInitialMode}
        />
      )}
    />
  );
}
