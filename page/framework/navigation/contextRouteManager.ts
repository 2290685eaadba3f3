import type { ReactNode } from 'react';

/** The navigation stack of one pane. The main window fills the four slots; until then the operations do nothing. */
export class ContextRouteManager {
  setPush: ((view: ReactNode) => void) | undefined;
  setReplaceToRoot: ((view: ReactNode) => void) | undefined;
  setPop: (() => void) | undefined;
  setPopToRoot: (() => void) | undefined;

  push(view: ReactNode): void {
    this.setPush?.(view);
  }

  replaceToRoot(view: ReactNode): void {
    this.setReplaceToRoot?.(view);
  }

  pop(): void {
    this.setPop?.();
  }

  popToRoot(): void {
    this.setPopToRoot?.();
  }
}
