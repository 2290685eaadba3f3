import { type ComponentType, useEffect, useState, useSyncExternalStore } from 'react';
import { VZModal } from '../controls/VZModal';
import { LoadFailure } from './LoadFailure';
import { lateCode } from './lateCode';
import { useLateCode } from './useLateCode';

/** `lateView` for a whole dialog, which has no place in the page where a failure could stand: that gets a dialog too. */
export function lateDialog<Props extends { onClose(): void }>(download: () => Promise<ComponentType<Props>>) {
  const code = lateCode(download);
  // biome-ignore lint/correctness/noComponentHookFactories: it is called once, while a module loads or registers
  function LateDialog(props: Props) {
    const Dialog = useLateCode(code);
    // Whatever was fetched ahead in vain may not be due for half a minute.
    useEffect(code.retry, []);
    const { failures } = useSyncExternalStore(code.subscribe, code.getSnapshot);
    // Of an earlier opening. This one's download is on its way.
    const [toldBefore] = useState(failures);
    if (Dialog) return <Dialog {...props} />;
    return (
      <VZModal visible={failures > toldBefore} onCancel={props.onClose}>
        <LoadFailure onRetry={code.retry} failures={failures} />
      </VZModal>
    );
  }
  return Object.assign(LateDialog, { code });
}
