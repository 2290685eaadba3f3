import type { ReactNode } from 'react';
import type { ViewStack } from '../viewQueue/viewStack';

/** The navigation stack of one pane. The window that has the pane fills the slots; until then nothing happens. */
export class ContextRouteManager {
  setPush: ((view: ReactNode) => () => void) | undefined;
  setReplaceToRoot: ((view: ReactNode) => void) | undefined;
  setPop: (() => void) | undefined;
  setPopToRoot: (() => void) | undefined;

  /** Leads to the pane's stack. */
  bind(stack: ViewStack): void {
    this.setPush = (view) => stack.push(view);
    this.setReplaceToRoot = (view) => stack.replaceToRoot(view);
    this.setPop = () => stack.pop();
    this.setPopToRoot = () => stack.popToRoot();
  }

  /** Answers how to take this very view away. */
  push(view: ReactNode): () => void {
    return this.setPush?.(view) ?? (() => {});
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
