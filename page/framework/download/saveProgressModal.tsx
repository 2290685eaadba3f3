import { createOverlay } from '../controls/overlays';
import { SaveProgressDialog } from './SaveProgressDialog';

/** Long enough to see that the bar is full. */
const LINGER_MS = 600;

export interface SaveProgress {
  setPercent(percent: number): void;
  /** Shows 100 % and closes a moment later. */
  done(): void;
  close(): void;
  /** What the dialog's button does: tells the owner, once, and closes. */
  cancel(): void;
}

export function openSaveProgressModal(filename: string, indeterminate = false, onCancel?: () => void): SaveProgress {
  const overlay = createOverlay();
  let closed = false;

  function draw(percent: number | undefined, finished = false) {
    overlay.show(
      <SaveProgressDialog filename={filename || 'download'} percent={percent} finished={finished} onCancel={cancel} />,
    );
  }

  function close() {
    closed = true;
    overlay.close();
  }

  function cancel() {
    if (closed) return;
    close();
    onCancel?.();
  }

  draw(indeterminate ? undefined : 0);
  return {
    setPercent: (percent) => draw(clampPercent(percent)),
    done() {
      if (closed) return;
      draw(100, true);
      setTimeout(close, LINGER_MS);
    },
    close,
    cancel,
  };
}

function clampPercent(percent: number): number {
  return Number.isFinite(percent) ? Math.min(100, Math.max(0, Math.round(percent))) : 0;
}
