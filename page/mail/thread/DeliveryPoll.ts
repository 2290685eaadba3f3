import { ZERuv } from '@/framework/app/ZERuv';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import { isRetryable } from '@/im/services/insist';
import type { DeliveryStatus, MailDelivery } from '../gateway/records';

/** The waits before each poll, so there are seven for each start. */
const DELIVERY_POLL_DELAYS = [0, 1500, 3000, 5000, 8000, 12_000, 15_000];

/** Follows a sent mail until it has arrived or failed. */
export class DeliveryPoll extends ProviderListener {
  delivery?: MailDelivery;
  failure?: { error: unknown };
  /** The mail is still under way, but nobody asks any more. */
  exhausted = false;

  readonly #ask: () => Promise<MailDelivery>;
  #known?: DeliveryStatus;
  /** As the mail itself last had it, which may lag behind the answers. */
  #followed?: DeliveryStatus;
  #attempt = 0;
  #timer?: ReturnType<typeof setTimeout>;
  /** Another one for every start, and none after the stop. */
  #run?: symbol;

  constructor(ask: () => Promise<MailDelivery>) {
    super();
    this.#ask = ask;
  }

  follow(status: DeliveryStatus): void {
    const isNews = status !== this.#followed && status !== this.#known;
    this.#followed = status;
    if (this.#run && !isNews && !this.failure) return;
    this.#known = status;
    this.restart();
  }

  readonly restart = (): void => {
    this.stop();
    this.#run = Symbol();
    this.#attempt = 0;
    this.failure = undefined;
    this.exhausted = false;
    void this.#poll(this.#run);
    this.notifyListener();
  };

  stop(): void {
    this.#run = undefined;
    clearTimeout(this.#timer);
  }

  async #poll(run: symbol): Promise<void> {
    const outcome = await this.#ask().then(
      (delivery) => ({ delivery }),
      (error: unknown) => ({ error }),
    );
    if (run !== this.#run) return;
    if ('delivery' in outcome) this.#take(outcome.delivery);
    else this.failure = outcome;

    const isOpen = 'delivery' in outcome ? this.#known === 'sending' : isRetryable(outcome.error);
    if (isOpen) this.#planNext(run);
    this.notifyListener();
  }

  #take(delivery: MailDelivery): void {
    this.delivery = delivery;
    this.failure = undefined;
    const hasChanged = delivery.status !== this.#known;
    this.#known = delivery.status;
    // The list shows the status too.
    if (hasChanged) ZERuv.mittBus.emit('mail-changed');
  }

  #planNext(run: symbol): void {
    const delay = DELIVERY_POLL_DELAYS[++this.#attempt];
    this.exhausted = delay === undefined;
    if (!this.exhausted) this.#timer = setTimeout(() => void this.#poll(run), delay);
  }
}
