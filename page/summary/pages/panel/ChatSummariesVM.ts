import { bus } from '@/framework/app/bus';
import { beginDeed } from '@/framework/controls/deed';
import { isCanceled } from '@/framework/rest/normalizeApiError';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import type { Channel } from '@/imClient/records';
import { listenToSummaryEvent } from '../../events';
import { listSummaries } from '../../service/calls/tasks';

/** Whether a chat has summaries, which decides what its panel opens with. It is asked for at the first click only. */
export class ChatSummariesVM extends ProviderListener {
  readonly #channel: Channel;
  /** Unknown until it was asked for. */
  #hasSummaries?: boolean;
  #count?: AbortController;
  #stops: (() => void)[] = [];

  constructor(channel: Channel) {
    super();
    this.#channel = channel;
  }

  override didMount(): void {
    const isHere = ({ channelId }: { channelId: string }) => channelId === this.#channel.channelID;
    this.#stops = [
      listenToSummaryEvent('chat-summary-created', (created) => {
        if (isHere(created)) this.#hasSummaries = true;
      }),
      listenToSummaryEvent('chat-summary-deleted', (deleted) => {
        if (isHere(deleted)) this.#hasSummaries = undefined;
      }),
    ];
  }

  override didUnMount(): void {
    for (const stop of this.#stops.splice(0)) stop();
    this.#count?.abort();
  }

  /** Opens the panel, or closes an open one. */
  async toggle(): Promise<void> {
    const complain = beginDeed('summary.common.loadingFailed');
    try {
      this.#hasSummaries ??= await this.#ask();
    } catch (failure) {
      if (!isCanceled(failure)) complain();
      return;
    }
    const { channelID: channelId, channelType } = this.#channel;
    bus.emit('vz:toggle-summary-panel', {
      channelId,
      channelType,
      summaryPanelView: this.#hasSummaries ? 'history' : 'new',
    });
  }

  /** A newer click takes over from one that still waits. */
  async #ask(): Promise<boolean> {
    this.#count?.abort();
    this.#count = new AbortController();
    const query = { origin_channel_id: this.#channel.channelID, page: 1, page_size: 1 };
    const { total } = await listSummaries(query, { signal: this.#count.signal });
    return total > 0;
  }
}
