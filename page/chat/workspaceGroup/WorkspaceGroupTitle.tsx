import { type ReactNode, use, useEffect, useMemo } from 'react';
import { useI18n } from '@/framework/text/I18nProvider';
import { useLasting } from '@/framework/viewModel/useLasting';
import { useListener } from '@/framework/viewModel/useViewModel';
import { CHANNEL_TYPE_GROUP } from '@/imClient/channelIds';
import { WorkspaceGroupEntry } from './WorkspaceGroupEntry';
import { WorkspaceGroupVM } from './WorkspaceGroupVM';
import { type WorkspaceGroupHost, WorkspaceGroupHostContext } from './workspaceGroupHost';

/** Most groups have no relation, and a quick answer saying so must not flash a control. */
const PENDING_DELAY_MS = 400;

interface WorkspaceGroupTitleProps {
  channelId: string;
  channelType: number;
  children: ReactNode;
}

/** A group's title, followed by its workspace where a host knows of one. */
export function WorkspaceGroupTitle({ channelId, channelType, children }: WorkspaceGroupTitleProps) {
  const host = use(WorkspaceGroupHostContext);
  const isGroup = channelType === CHANNEL_TYPE_GROUP && channelId !== '';
  return (
    <>
      {children}
      {host && isGroup && <Relation key={channelId} host={host} channelId={channelId} />}
    </>
  );
}

function Relation({ host, channelId }: { host: WorkspaceGroupHost; channelId: string }) {
  const { t } = useI18n();
  const vm = useWorkspaceGroup(host, channelId);
  const { context, refreshing, failure } = vm;
  const pendingShows = useLasting(!context && (refreshing || failure !== undefined), PENDING_DELAY_MS);
  if (!context && !pendingShows) return null;
  return (
    <WorkspaceGroupEntry
      key={context?.projectId}
      workspace={context}
      busy={vm.busy}
      refreshing={refreshing}
      error={failure && t(`base.workspaceGroup.${failure}Failed`)}
      onOpen={() => void vm.open()}
      onManage={() => void vm.manage()}
      onRetry={() => vm.refresh()}
    />
  );
}

/** Another host gets a new view model, so that nothing of the old one's shows under it. */
function useWorkspaceGroup(host: WorkspaceGroupHost, channelId: string): WorkspaceGroupVM {
  const vm = useMemo(() => new WorkspaceGroupVM(host, channelId), [host, channelId]);
  useListener(vm);
  useEffect(() => {
    vm.didMount();
    return () => vm.didUnMount();
  }, [vm]);
  return vm;
}
