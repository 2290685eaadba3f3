/*
 * Loads a group's workspace relation from a host, and reloads it on the host's notices, on window
 * focus and after failures. A load and an action are each held as an object whose identity is
 * compared after every wait, so results that were given up are dropped. Actions start only while
 * no load, failure or other action stands in the way. Listeners are told when a load or action
 * begins and when it ends. `didMount` must run first, and `didUnMount` ends the subscription, the
 * timers and the request.
 */
import { ProviderListener } from '@/framework/viewModel/providerListener';
import { CHANNEL_TYPE_GROUP } from '@/imClient/channelIds';
import { type Cancel, type Clock, systemClock } from '@/imClient/clock';
import {
  canManageRelation,
  isWorkspaceGroupContext,
  type WorkspaceGroupContext,
  type WorkspaceGroupHost,
  WorkspaceGroupReadUnavailable,
  type WorkspaceGroupRequest,
} from './workspaceGroupHost';

const REQUEST_TIMEOUT_MS = 20_000;
/**
 * Indexed by the retries already made. A host that keeps failing gets four requests, with waits of
 * 1, 2 and 4 seconds between them.
 */
const RETRY_DELAYS_MS = [1000, 2000, 4000];

export type WorkspaceAction = 'open' | 'manage';

/** One group's relation to a workspace: loads it from the host, keeps it fresh, and opens or manages it. */
export class WorkspaceGroupVM extends ProviderListener {
  context: WorkspaceGroupContext | null = null;
  /**
   * Any value here blocks opening and managing until a refresh or a successful load clears it.
   */
  failure: WorkspaceAction | 'load' | undefined;

  readonly #host: WorkspaceGroupHost;
  readonly #group: WorkspaceGroupRequest;
  readonly #clock: Clock;
  /**
   * `isOutdated` marks a load during which the host announced a change.
   */
  #request: { abort: Cancel; isOutdated: boolean } | undefined;
  #action: { kind: WorkspaceAction } | undefined;
  #retries = 0;
  #cancelRetry: Cancel | undefined;
  #unsubscribe: Cancel | undefined;

  constructor(host: WorkspaceGroupHost, channelId: string, clock = systemClock) {
    super();
    this.#host = host;
    this.#group = { channelId, channelType: CHANNEL_TYPE_GROUP };
    this.#clock = clock;
  }

  /**
   * False while a retry is merely waiting for its delay.
   */
  get refreshing(): boolean {
    return this.#request !== undefined;
  }

  get busy(): WorkspaceAction | undefined {
    return this.#action?.kind;
  }

  /**
   * Subscribes before the first load, so a change announced during it isn't missed.
   */
  override didMount(): void {
    this.#unsubscribe = this.#host.subscribe((changed) => this.#onNotice(changed));
    window.addEventListener('focus', this.#onFocus);
    this.#startOver();
  }

  override didUnMount(): void {
    this.#unsubscribe?.();
    window.removeEventListener('focus', this.#onFocus);
    this.#stop();
  }

  /**
   * Starts the retry count afresh. Retries call `#load` directly, since going through here would
   * make them endless.
   */
  refresh(): void {
    if (this.#request) return;
    this.#forgetRetries();
    this.failure = undefined;
    void this.#load();
  }

  async open(): Promise<void> {
    const { context } = this;
    if (!context?.canOpen) return;
    await this.#act('open', context, () => this.#host.open({ ...this.#group, projectId: context.projectId }));
  }

  async manage(): Promise<void> {
    const { context } = this;
    if (!context || !canManageRelation(context)) return;
    const { projectId, linkedBy, linkedByName } = context;
    // Sent only with both an id and a name that isn't blank; a name of two spaces leaves the whole
    // presentation out.
    const presentation = linkedBy && linkedByName.trim() ? { presentation: { linkedBy, linkedByName } } : {};
    await this.#act('manage', context, () => this.#host.manage({ ...this.#group, projectId, ...presentation }));
  }

  async #act(kind: WorkspaceAction, { projectId }: WorkspaceGroupContext, run: () => Promise<unknown>): Promise<void> {
    if (this.#request || this.failure || this.#action) return;
    const action = { kind };
    this.#action = action;
    this.notifyListener();
    try {
      await run();
      // Managing may have changed the relation, so it is loaded again.
      if (this.#action === action && kind === 'manage') this.refresh();
    } catch {
      // A reload may have brought another project meanwhile, and this failure would then appear
      // against the wrong one.
      if (this.#action === action && this.context?.projectId === projectId) this.failure = kind;
    }
    if (this.#action !== action) return;
    this.#action = undefined;
    this.notifyListener();
  }

  /**
   * A notice without a group may concern any relation, so the known one is dropped. One for this
   * group keeps it on display during the reload, and one for another group is ignored.
   */
  #onNotice(changed: WorkspaceGroupRequest | undefined): void {
    if (!changed) {
      this.#startOver();
    } else if (changed.channelId === this.#group.channelId && changed.channelType === this.#group.channelType) {
      // The answer under way may predate the change. It is still taken, then `#load` asks again.
      if (this.#request) this.#request.isOutdated = true;
      else this.refresh();
    }
  }

  /** A host that keeps failing isn't asked again just because the user looks at the window. */
  readonly #onFocus = (): void => {
    if (this.#request || this.#cancelRetry || this.#retries >= RETRY_DELAYS_MS.length) return;
    this.failure = undefined;
    void this.#load();
  };

  #startOver(): void {
    // Must come first, as `refresh` does nothing while a request is running.
    this.#stop();
    this.context = null;
    this.refresh();
  }

  #stop(): void {
    const request = this.#request;
    // With this cleared, the rejection caused by the abort no longer matches in `#load` and isn't
    // counted as a failure.
    this.#request = undefined;
    this.#action = undefined;
    this.#forgetRetries();
    request?.abort();
  }

  #forgetRetries(): void {
    this.#retries = 0;
    this.#cancelRetry?.();
    this.#cancelRetry = undefined;
  }

  async #load(): Promise<void> {
    const controller = new AbortController();
    const request = { abort: () => controller.abort(), isOutdated: false };
    this.#request = request;
    this.notifyListener();

    // Settling instead of throwing matters because callers don't wait for this method.
    const [answer] = await Promise.allSettled([this.#ask(controller)]);
    if (this.#request !== request) return;
    this.#request = undefined;
    if (answer.status === 'fulfilled') {
      this.context = answer.value;
      this.failure = undefined;
      this.#retries = 0;
    } else {
      this.#fail(answer.reason);
    }
    // The refresh also cancels a retry that `#fail` has just scheduled.
    if (request.isOutdated) this.refresh();
    else this.notifyListener();
  }

  /** The time-out holds also for a host that ignores the signal. */
  async #ask(controller: AbortController): Promise<WorkspaceGroupContext | null> {
    const { signal } = controller;
    const aborted = new Promise<never>((_, reject) => signal.addEventListener('abort', () => reject(signal.reason)));
    const cancelTimeout = this.#clock.after(REQUEST_TIMEOUT_MS, () =>
      controller.abort(new Error('Workspace group context request timed out')),
    );
    try {
      const answer: unknown = await Promise.race([aborted, this.#host.getContext({ ...this.#group }, signal)]);
      // Null is a valid answer, meaning no relation. Anything else must fit this group or counts
      // as a failed load.
      if (answer === null || isWorkspaceGroupContext(answer, this.#group)) return answer;
      throw new Error('Invalid workspace relation');
    } finally {
      cancelTimeout();
    }
  }

  /**
   * An ordinary error keeps the known relation, shows the failure and retries. An unavailable read
   * drops the relation and any action: with the reason `scope` it retries silently and shows the
   * failure once the delays run out, with other reasons it shows none and doesn't retry.
   */
  #fail(error: unknown): void {
    const delay = RETRY_DELAYS_MS[this.#retries];
    this.failure = 'load';
    if (error instanceof WorkspaceGroupReadUnavailable) {
      this.context = null;
      this.#action = undefined;
      if (error.reason !== 'scope' || delay !== undefined) this.failure = undefined;
      if (error.reason !== 'scope') return;
    }
    if (delay === undefined) return;
    this.#retries++;
    this.#cancelRetry = this.#clock.after(delay, () => {
      // If this stayed set after firing, `#onFocus` would take a retry to be still waiting and
      // ignore the window.
      this.#cancelRetry = undefined;
      void this.#load();
    });
  }
}
