import { fetchCurrentImChannelInfo, getCurrentImChannelInfo } from '@/framework/im/currentImChannels';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import { CHANNEL_TYPE_PERSON, stripSpacePrefix } from '@/imClient/channelIds';
import { Channel, type ChannelInfo } from '@/imClient/records';
import { CalmRefresh } from './CalmRefresh';

const ONLINE_REFRESH_CONCURRENCY = 6;

const channelOf = (uid: string) => new Channel(stripSpacePrefix(uid), CHANNEL_TYPE_PERSON);

/** Whether the bots that the directory has shown are online. Only they are asked for, never a whole space. */
export class BotPresence extends ProviderListener {
  readonly #tracked = new Set<string>();
  readonly #refresh = new CalmRefresh();
  readonly #fetchInfo: (channel: Channel) => Promise<unknown>;

  constructor(fetchInfo: (channel: Channel) => Promise<unknown> = fetchCurrentImChannelInfo) {
    super();
    this.#fetchInfo = fetchInfo;
  }

  of(uid: string): ChannelInfo | undefined {
    return getCurrentImChannelInfo(channelOf(uid));
  }

  track(uids: readonly string[]): void {
    for (const uid of uids.map(stripSpacePrefix)) {
      if (this.#tracked.has(uid)) continue;
      this.#tracked.add(uid);
      if (!this.of(uid)) void this.#fetch(uid);
    }
  }

  /** Forgets the bots that no longer exist. */
  keepOnly(uids: readonly string[]): void {
    const existing = new Set(uids.map(stripSpacePrefix));
    for (const uid of this.#tracked) if (!existing.has(uid)) this.#tracked.delete(uid);
  }

  onChanged(channelId: string): void {
    if (this.#tracked.has(stripSpacePrefix(channelId))) this.notifyListener();
  }

  /** Asks for every tracked bot again, a few at a time. */
  refresh(): Promise<void> {
    return this.#refresh.run(async (isWanted) => {
      const waiting = [...this.#tracked];
      let succeeded = waiting.length > 0;
      const work = async () => {
        for (let uid = waiting.shift(); uid && isWanted(); uid = waiting.shift()) {
          if (this.#tracked.has(uid) && !(await this.#fetch(uid))) succeeded = false;
        }
      };
      await Promise.all(Array.from({ length: ONLINE_REFRESH_CONCURRENCY }, work));
      return succeeded;
    });
  }

  clear(): void {
    this.#tracked.clear();
    this.#refresh.reset();
  }

  /** The answer comes back through `onChanged`. A bot whose state isn't known just has no badge. */
  #fetch(uid: string): Promise<boolean> {
    return this.#fetchInfo(channelOf(uid)).then(
      () => true,
      () => false,
    );
  }
}
