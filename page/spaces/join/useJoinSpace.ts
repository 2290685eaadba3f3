/*
 * Ties a JoinDialogVM to a component and returns its state and actions as a plain JoinFlow. The
 * host goes in through useLatest, so the view model can ask for the current callbacks instead of
 * keeping those of one render.
 */
import { useLatest } from '@/framework/viewModel/useLatest';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import { type JoinDialogHost, JoinDialogVM } from './JoinDialogVM';
import type { JoinFlow } from './JoinSpaceModal';

export function useJoinSpace(host: JoinDialogHost = {}): JoinFlow {
  const latestHost = useLatest(host);
  const vm = useViewModel(() => new JoinDialogVM(latestHost));
  return {
    step: vm.step,
    code: vm.code,
    inviteInfo: vm.inviteInfo,
    verifyLoading: vm.verifyLoading,
    joinLoading: vm.joinLoading,
    onCodeChange: (text) => vm.setCode(text),
    onVerify: () => void vm.verify(),
    onJoin: () => void vm.join(),
    onBack: () => vm.back(),
    onCancel: () => vm.cancel(),
  };
}
