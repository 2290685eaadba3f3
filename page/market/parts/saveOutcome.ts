/** What a press on one of a form's save buttons came to. */
export interface SaveOutcome {
  /** All is done, and this tells so. Without it the form stays open. */
  notice?: string;
  /** The service holds something new, even if the publication failed. */
  isStored: boolean;
}

/** Whoever has opened a form. */
export interface SaveHost {
  /** Something was saved, though the form stays open: its publication failed. */
  onStored(): void;
  /** All is done, and this tells so. The form then closes. */
  onDone(notice: string): void;
  onClose(): void;
}

export function tellOutcome({ notice, isStored }: SaveOutcome, { onStored, onDone, onClose }: SaveHost): void {
  if (notice !== undefined) {
    onDone(notice);
    onClose();
  } else if (isStored) {
    onStored();
  }
}
