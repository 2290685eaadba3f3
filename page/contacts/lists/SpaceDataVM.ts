import { ZERuv } from '@/framework/app/ZERuv';
import { LatestAnswer } from '@/framework/requests/latestAnswer';
import { extractErrorMsg } from '@/framework/rest/normalizeApiError';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import { captureCurrentImConversationSyncContext } from '@/im/model/syncContext';
import { subscribeSpaceEntered } from '@/im/spaces/subscribeSpaceEntered';

/** A page's data from the service, which belongs to the current space and goes with it. */
export abstract class SpaceDataVM<Data> extends ProviderListener {
  /** Missing until it has arrived. It stays while it loads again, and when that fails. */
  data: Data | undefined;
  /** Why the last load failed; the text may be empty. */
  failure: string | undefined;

  readonly #latest = new LatestAnswer();
  #spaceId = '';
  #stops: (() => void)[] = [];

  protected abstract fetch(): Promise<Data>;

  /** Subscribes to what the page follows besides the space, and answers the removals. */
  protected follow(): (() => void)[] {
    return [];
  }

  override didMount(): void {
    this.#stops = [subscribeSpaceEntered(this.load), ...this.follow()];
    void this.load();
  }

  override didUnMount(): void {
    for (const stop of this.#stops.splice(0)) stop();
    this.#latest.drop();
  }

  override renew(): void {
    void this.load();
  }

  readonly load = async (): Promise<void> => {
    const isSameContext = captureCurrentImConversationSyncContext();
    const { currentSpaceId } = ZERuv.shared;
    const kept = this.#spaceId === currentSpaceId ? this.data : undefined;
    this.#spaceId = currentSpaceId;
    this.#show(kept);
    await this.#latest.run(
      () => this.fetch(),
      (data) => isSameContext() && this.#show(data),
      (error) => isSameContext() && this.#show(this.data, extractErrorMsg(error)),
    );
  };

  #show(data: Data | undefined, failure?: string): void {
    this.data = data;
    this.failure = failure;
    this.notifyListener();
  }
}
