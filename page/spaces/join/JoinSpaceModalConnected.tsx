import type { JoinDialogHost } from './JoinDialogVM';
import { JoinSpaceModal } from './JoinSpaceModal';
import { useJoinSpace } from './useJoinSpace';

/** The join dialog, ready to use. The host hides it in `onClose`. */
export function JoinSpaceModalConnected({ visible, ...host }: JoinDialogHost & { visible: boolean }) {
  return <JoinSpaceModal visible={visible} {...useJoinSpace(host)} />;
}
