/*
 * Loads a bot's card settings and turns the user's switches into writes to the service. A toggle
 * moves from the queue into the batch being sent, and from there into the confirmed items;
 * `snapshot` lays the first two over the third to get the rows. Batches and resets share one
 * promise chain, while loads run beside it, except for the one that ends a reset. The first load
 * needs `reload`, since `renew` does nothing until there is data or a load error.
 */
import { Zoz } from '@/framework/analytics/zoz';
import { LatestAnswer } from '@/framework/requests/latestAnswer';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import { BotManageService } from './botManageService';
import { type BotSettingError, classifyBotSettingError } from './settingErrors';
import {
  applyOverrides,
  BOT_CARD_MASTER_KEY,
  buildRows,
  hasUsableMasterKey,
  indexSettingItems,
  type SettingItems,
} from './settingRows';

const DEFAULT_RETRY_DELAY_MS = 600;

type Service = Pick<typeof BotManageService, 'listSettings' | 'putSettings' | 'deleteSetting'>;

/**
 * Which cards one bot may send. A change shows at once: it lies over what the service has confirmed, so that taking
 * it away is the whole rollback. Writes leave one at a time, and go on when the page is left.
 */
export class BotCardSettingsVM extends ProviderListener {
  loading = false;
  loadError?: BotSettingError;
  writeError?: BotSettingError;

  readonly #robotId: string;
  readonly #service: Service;
  readonly #retryDelayMs: number;
  readonly #latestLoad = new LatestAnswer();
  readonly #queued = new Map<string, boolean>();
  readonly #resetting = new Set<string>();
  #sending: [key: string, value: boolean][] = [];
  #confirmed: SettingItems = new Map();
  #lastWrite = Promise.resolve();

  constructor(robotId: string, service: Service = BotManageService, retryDelayMs = DEFAULT_RETRY_DELAY_MS) {
    super();
    this.#robotId = robotId;
    this.#service = service;
    this.#retryDelayMs = retryDelayMs;
  }

  get hasData(): boolean {
    return this.#confirmed.size > 0;
  }

  snapshot() {
    // Queued values come last and so win: if a key is being sent as true and was since switched to
    // false, its row shows false.
    const unconfirmed = new Map([...this.#sending, ...this.#queued]);
    return buildRows(applyOverrides(this.#confirmed, unconfirmed), new Set(unconfirmed.keys()), this.#resetting);
  }

  override renew(): void {
    // Unlike `reload`, this leaves `loading` false, so a refresh in the background isn't announced
    // as a load.
    if ((this.hasData || this.loadError) && !this.loading) void this.#load();
  }

  readonly reload = (): void => {
    if (this.loading) return;
    this.loading = true;
    this.notifyListener();
    void this.#load();
  };

  toggle(key: string, value: boolean): void {
    // A key without a row counts as disabled, so nothing is sent before the settings have loaded.
    if (this.#rowOf(key)?.disabled ?? true) return;
    // The map holds one value per key: switching on, off and on again behind a running write sends
    // a single true.
    this.#queued.set(key, value);
    this.#write(() => this.#sendQueued());
  }

  resetToDefault(key: string): void {
    const row = this.#rowOf(key);
    if (!row?.resettable || row.disabled || row.pending) return;
    this.#resetting.add(key);
    this.#write(() => this.#sendReset(key));
  }

  #rowOf(key: string) {
    return this.snapshot().rows.find((row) => row.key === key);
  }

  #load(): Promise<void> {
    // Compared by identity when the answer arrives: the error from before the load is cleared, but
    // one that a write left meanwhile stays.
    const earlierWriteError = this.writeError;
    // A failed load passes an empty map, so the earlier rows go and `hasData` turns false.
    const show = (items: SettingItems, loadError?: BotSettingError) => {
      this.#confirmed = items;
      this.loadError = loadError;
      this.loading = false;
      this.notifyListener();
    };
    return this.#latestLoad.run(
      () => this.#withRetry(() => this.#service.listSettings(this.#robotId)),
      (list) => {
        const items = indexSettingItems(list);
        if (!hasUsableMasterKey(items)) {
          console.warn(`[BotCardSettings] ${BOT_CARD_MASTER_KEY} missing from settings response; assuming enabled`);
        }
        if (this.writeError === earlierWriteError) this.writeError = undefined;
        show(items);
      },
      (error) => show(new Map(), classifyBotSettingError(error)),
    );
  }

  #write(send: () => Promise<void>): void {
    this.writeError = undefined;
    this.notifyListener();
    // Both senders catch the errors of their requests. A rejection here would make `then` skip
    // every later write.
    this.#lastWrite = this.#lastWrite.then(send).then(() => this.notifyListener());
  }

  /** Takes all that has gathered behind the write before, which may be nothing. */
  async #sendQueued(): Promise<void> {
    // A load may have locked a setting while its change waited.
    this.#sending = [...this.#queued].filter(([key]) => this.#confirmed.get(key)?.editable !== false);
    // Emptied before the request, so that toggles made while it runs gather for the next batch.
    this.#queued.clear();
    const items = this.#sending.map(([key, value]) => ({ key, value }));
    if (items.length === 0) return;

    try {
      await this.#withRetry(() => this.#service.putSettings(this.#robotId, items));
      this.#dropOlderLoad();
      this.#confirmed = applyOverrides(this.#confirmed, this.#sending);
      for (const { key, value } of items) {
        Zoz.shared.track('card_message_setting_toggled', { bot_id: this.#robotId, key, enabled: value });
      }
    } catch (error) {
      // Gives up the toggles made during the failed request too, so that the rows fall back to
      // what is confirmed.
      this.#queued.clear();
      this.#noteFailure('putSettings', error);
    }
    this.#sending = [];
  }

  /** Only the service knows which default holds afterwards. */
  async #sendReset(key: string): Promise<void> {
    try {
      await this.#withRetry(() => this.#service.deleteSetting(this.#robotId, key));
      // Awaited, so that the key stays marked as resetting until the load has ended.
      await this.#load();
    } catch (error) {
      this.#noteFailure('deleteSetting', error, key);
    }
    this.#resetting.delete(key);
  }

  /** Its answer may have left the service before the write arrived. */
  #dropOlderLoad(): void {
    this.#latestLoad.drop();
    this.loading = false;
  }

  #noteFailure(call: string, error: unknown, key?: string): void {
    this.writeError = classifyBotSettingError(error);
    const { kind, field, code, message } = this.writeError;
    if (kind === 'invalid')
      console.warn(`[BotCardSettings] ${call} rejected as invalid`, { field, key, code, message });
  }

  /**
   * Makes at most two attempts. The second comes only after a retryable error and the delay, 600
   * ms by default, and its failure goes to the caller.
   */
  async #withRetry<Answer>(request: () => Promise<Answer>): Promise<Answer> {
    try {
      return await request();
    } catch (error) {
      if (classifyBotSettingError(error).kind !== 'retryable') throw error;
      await new Promise((resolve) => setTimeout(resolve, this.#retryDelayMs));
      return request();
    }
  }
}
