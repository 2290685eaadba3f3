import { isDialogOpen, onFloatingHostChange } from './dialogStack';

/** For moving the focus after a question: while its dialog is still open, the page can't take it. */
export function afterDialogs(run: () => void): void {
  if (!isDialogOpen()) {
    run();
    return;
  }
  const stop = onFloatingHostChange(() => {
    if (isDialogOpen()) return;
    stop();
    // The dialog leaves the document, and offers the focus to its opener, right after this call.
    queueMicrotask(run);
  });
}
