import { ZERuv } from '@/framework/app/ZERuv';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import type { SummaryTask } from '../../service/records';
import { type DetailState, newDetailState } from './state';

/** What is known of the task that a page shows, for as long as the page is open. */
export class DetailStore extends ProviderListener {
  #state = newDetailState(ZERuv.loginInfo.uid);
  #open = new AbortController();

  /** Each change makes a new one. */
  get state(): DetailState {
    return this.#state;
  }

  get isOpen(): boolean {
    return !this.signal.aborted;
  }

  /** Fires when the page closes. */
  get signal(): AbortSignal {
    return this.#open.signal;
  }

  /** After the page has closed, nothing changes any more. */
  patch(change: Partial<DetailState>): void {
    if (!this.isOpen) return;
    this.#state = { ...this.#state, ...change };
    this.notifyListener();
  }

  patchDetail(change: Partial<SummaryTask>): void {
    const { detail } = this.#state;
    if (detail) this.patch({ detail: { ...detail, ...change } });
  }

  override didMount(): void {
    if (!this.isOpen) this.#open = new AbortController();
  }

  override didUnMount(): void {
    this.#open.abort();
  }
}
