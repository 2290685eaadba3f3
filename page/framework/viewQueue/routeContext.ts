import type { ReactNode } from 'react';
import { type FinishButtonContext, FinishButtonState } from './finishButtonState';
import { ViewStack } from './viewStack';

/** The route page's header while one pushed view is on top. */
export interface RouteContextConfig {
  title: ReactNode;
  showFinishButton?: boolean;
  finishButtonClassName?: string;
  onFinish?: () => void;
  /** Called when the view is pushed, so that it can set the Done button's state then and later. */
  onFinishContext?: (context: FinishButtonContext) => void;
}

/** The operations of a `RoutePage`: they keep its header in step with its stack of views. */
export class RouteContext<Data = unknown> implements FinishButtonContext {
  readonly stack = new ViewStack();
  readonly finishButton = new FinishButtonState();
  #configs: readonly RouteContextConfig[] = [];
  #data: Data | undefined;

  push(view: ReactNode, config: RouteContextConfig): void {
    config.onFinishContext?.(this);
    this.#configs = [...this.#configs, config];
    this.stack.push(view);
  }

  pop(): void {
    this.#configs = this.#configs.slice(0, -1);
    this.stack.pop();
  }

  popToRoot(): void {
    this.#configs = [];
    this.stack.popToRoot();
  }

  replace(view: ReactNode, config: RouteContextConfig): void {
    config.onFinishContext?.(this);
    this.#configs = [...this.#configs.slice(0, -1), config];
    this.stack.replace(view);
  }

  loading(loading: boolean): void {
    this.finishButton.loading(loading);
  }

  disable(disabled: boolean): void {
    this.finishButton.disable(disabled);
  }

  /** Whatever the root view shares with the views it pushes. */
  routeData(): Data | undefined {
    return this.#data;
  }

  setRouteData(data: Data): void {
    this.#data = data;
  }

  /** The config of the view on top; none at the root. It changes together with the stack. */
  readonly topConfig = (): RouteContextConfig | undefined => this.#configs.at(-1);
}
