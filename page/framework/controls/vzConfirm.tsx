import { ConfirmDialog, type ConfirmOptions } from './ConfirmDialog';
import { createOverlay } from './overlays';

export interface ConfirmHandle {
  update(changes: ConfirmOptions): void;
  /** Closes the dialog without running either callback. */
  destroy(): void;
}

/** Asks the user a question in a dialog with Cancel and OK. It needs no host in the tree. */
export function vzConfirm(initial: ConfirmOptions): ConfirmHandle {
  const overlay = createOverlay();
  let options: ConfirmOptions = {};

  function update(changes: ConfirmOptions) {
    options = { ...options, ...changes };
    overlay.show(<ConfirmDialog options={options} onClose={overlay.close} />);
  }

  update(initial);
  return { update, destroy: overlay.close };
}
