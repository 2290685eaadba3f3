import { ZERuv } from '@/framework/app/ZERuv';
import { ProviderListener } from '@/framework/viewModel/providerListener';

/** What the screens on the way into a space share: one request at a time, whose late answer is dropped. */
export class RequestVM extends ProviderListener {
  /** A request of the user's is under way. */
  busy = false;

  #generation = 0;

  override didUnMount(): void {
    this.abandon();
  }

  /** Whatever is under way will be ignored when it answers. */
  protected abandon(): void {
    this.#generation++;
    this.busy = false;
  }

  /** Hands the outcome on only while the screen still waits for it in the same session, and then draws again. */
  protected async settle<Reply>(
    request: Promise<Reply>,
    onReply: (reply: Reply) => void,
    onFailure: (failure: unknown) => void,
  ): Promise<void> {
    const generation = this.#generation;
    const { sessionRevision } = ZERuv.loginInfo;
    const [result] = await Promise.allSettled([request]);
    if (generation !== this.#generation || sessionRevision !== ZERuv.loginInfo.sessionRevision) return;
    this.busy = false;
    if (result.status === 'fulfilled') onReply(result.value);
    else onFailure(result.reason);
    this.notifyListener();
  }

  /** `settle` for a request that the user starts. A second start while one runs does nothing. */
  protected async submit<Reply>(
    send: () => Promise<Reply>,
    onReply: (reply: Reply) => void,
    onFailure: (failure: unknown) => void,
  ): Promise<void> {
    if (this.busy) return;
    this.busy = true;
    this.notifyListener();
    await this.settle(send(), onReply, onFailure);
  }
}
