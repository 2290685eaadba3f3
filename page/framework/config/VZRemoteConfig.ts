/*
 * Fetches the service's configuration, keeps it in public fields and tells two kinds of listeners.
 * startRequestConfig wraps requestConfig with retries at doubling intervals; requestConfig can
 * also be called directly, and then its failure reaches the caller. Each reply passes through
 * #apply, after which the old and new values are compared to decide whether the change listeners
 * run. The first-outcome listeners run once, at the first success or when the retries are used up.
 */
import { isJsonObject } from '@/imClient/frames';
import { ListenerList } from '../registry/listenerList';
import type { APIClient } from '../rest/apiClient';
import {
  messageReactionCapabilityEqual,
  type OidcProviderInfo,
  oidcProvidersEqual,
  parseMessageReactionCapability,
  parseOidcProviders,
  parseRemoteBool,
  parseStickerUploadLimits,
  parseZunoAssistantUids,
  stickerUploadLimitsEqual,
  stringArraysEqual,
} from './remoteValues';

const FIRST_RETRY_MS = 3000;

/** The switches whose change redraws views, each with its key in the reply. */
const WATCHED_SWITCHES = [
  ['messagesSearchOn', 'messages_search_on'],
  ['profileContactInfoOn', 'profile_contact_info_on'],
  ['disableUserCreateSpace', 'disable_user_create_space'],
  ['stickerCustomEnabled', 'sticker_custom_enabled'],
  ['docsOn', 'docs_on'],
  ['docsSearchOn', 'docs_search_on'],
  ['pmskeinOn', 'pmskein_on'],
  ['pmpersonalOn', 'pmpersonal_on'],
  ['driveOn', 'drive_on'],
  ['driveSearchOn', 'drive_search_on'],
  ['mailOn', 'mail_on'],
] as const;

interface Collaborators {
  apiClient: Pick<APIClient, 'get'>;
  setTrackingEnabled(enabled: boolean): void;
}

/** The service's configuration, which switches features on and off while the client runs. */
export class VZRemoteConfig {
  /** No value means no time limit. */
  revokeSecond: number | undefined = 120;
  threadOn = false;
  trackingEnabled = false;
  messagesSearchOn = false;
  profileContactInfoOn = false;
  disableUserCreateSpace = false;
  stickerCustomEnabled = false;
  docsOn = false;
  docsSearchOn = false;
  pmskeinOn = false;
  pmpersonalOn = false;
  driveOn = false;
  driveSearchOn = false;
  mailOn = false;
  messageReaction = parseMessageReactionCapability(undefined);
  stickerUploadLimits = parseStickerUploadLimits(undefined);
  zunoAssistantUids: string[] = [];
  oidcProviders: OidcProviderInfo[] = [];

  requestSuccess = false;
  /** The start-up request gave up, and none has succeeded since. */
  requestFailed = false;
  /**
   * Retries used so far. It isn't set back after a success, so maxRetries holds for the whole life
   * of the instance.
   */
  retryCount = 0;
  maxRetries = 5;

  readonly #with: Collaborators;
  readonly #firstOutcome = new ListenerList((error) => console.error('[VZRemoteConfig] listener threw', error));
  readonly #changes = new ListenerList((error) =>
    console.error('[VZRemoteConfig] config change listener threw', error),
  );
  #retryTimer: ReturnType<typeof setTimeout> | undefined;
  #stopped = false;

  constructor(collaborators: Collaborators) {
    this.#with = collaborators;
  }

  /** The request of the start-up. It never fails; the retries go on after it has completed. */
  async startRequestConfig(): Promise<void> {
    try {
      await this.requestConfig();
    } catch (error) {
      // A request still under way when stop was called must not schedule another retry.
      if (this.#stopped) return;
      console.warn('[VZRemoteConfig] requestConfig failed, will retry', error);
    }
    // A requestConfig called directly may have succeeded in the meantime, and then no retry is
    // needed.
    if (this.requestSuccess || this.requestFailed) return;

    if (this.retryCount < this.maxRetries) {
      // The count is raised after its use: 0 gives 3000 ms, 1 gives 6000, and the last retry, at
      // 4, waits 48,000.
      const delay = FIRST_RETRY_MS * 2 ** this.retryCount++;
      this.#retryTimer = setTimeout(() => void this.startRequestConfig(), delay);
    } else {
      this.requestFailed = true;
      console.warn('[VZRemoteConfig] requestConfig failed after max retries');
      this.notifyListeners();
    }
  }

  /** Ends the retries for good. */
  stop(): void {
    this.#stopped = true;
    // This cancels only a waiting retry; the flag covers a request already under way.
    clearTimeout(this.#retryTimer);
  }

  async requestConfig(): Promise<void> {
    const reply = await this.#with.apiClient.get('common/appconfig');
    // A shallow copy is enough for the comparison below, because #apply replaces arrays and
    // objects instead of altering them.
    const before = { ...this };
    this.requestSuccess = true;
    this.requestFailed = false;
    // A reply that is no JSON object still counts as a success, but leaves the values as they are.
    if (isJsonObject(reply)) this.#apply(reply);

    if (!before.requestSuccess) this.notifyListeners();
    // A recovery after the final failure counts as a change even when all values are equal.
    // revokeSecond, threadOn and trackingEnabled are left out, so a change in these alone calls
    // nobody.
    const unchanged =
      !before.requestFailed &&
      WATCHED_SWITCHES.every(([field]) => before[field] === this[field]) &&
      messageReactionCapabilityEqual(before.messageReaction, this.messageReaction) &&
      stickerUploadLimitsEqual(before.stickerUploadLimits, this.stickerUploadLimits) &&
      stringArraysEqual(before.zunoAssistantUids, this.zunoAssistantUids) &&
      oidcProvidersEqual(before.oidcProviders, this.oidcProviders);
    if (!unchanged) this.notifyConfigChangeListeners();
  }

  /** Called once, at the first success or the final failure. After that it is neither kept nor called. */
  addListener(listener: () => void): () => void {
    return this.requestSuccess || this.requestFailed ? () => {} : this.#firstOutcome.add(listener);
  }

  /** Called after every reply that changed something that views show. */
  addConfigChangeListener(listener: () => void): () => void {
    return this.#changes.add(listener);
  }

  notifyListeners(): void {
    this.#firstOutcome.call();
    // Emptying the list is what keeps each listener to a single call.
    this.#firstOutcome.clear();
  }

  notifyConfigChangeListeners(): void {
    this.#changes.call();
  }

  /**
   * A key missing from the reply puts its field back to the parser's default, not to the value of
   * the reply before.
   */
  #apply(reply: Record<string, unknown>): void {
    // Number(null) would be 0, so null and a missing value become NaN first and end as no limit. A
    // given 0 stays 0.
    const revokeSecond = Number(reply.revoke_second ?? Number.NaN);
    this.revokeSecond = Number.isFinite(revokeSecond) ? revokeSecond : undefined;
    // This one goes by truthiness: the text '0' turns it on, whereas parseRemoteBool reads '0' as
    // off.
    this.threadOn = Boolean(reply.thread_on);
    for (const [field, key] of WATCHED_SWITCHES) this[field] = parseRemoteBool(reply[key]);
    this.messageReaction = parseMessageReactionCapability(reply.message_reaction);
    this.stickerUploadLimits = parseStickerUploadLimits(reply.sticker_upload_limits);
    this.zunoAssistantUids = parseZunoAssistantUids(reply.zuno_assistant_uids);
    this.oidcProviders = parseOidcProviders(reply.oidc_providers);
    this.trackingEnabled = parseRemoteBool(reply.tracking_enabled);
    this.#with.setTrackingEnabled(this.trackingEnabled);
  }
}
