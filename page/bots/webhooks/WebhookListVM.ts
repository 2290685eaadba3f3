import { ZERuv } from '@/framework/app/ZERuv';
import { beginDeed } from '@/framework/controls/deed';
import { toast } from '@/framework/controls/toast';
import { getCurrentImChannelSubscriberOfMe } from '@/framework/im/currentImChannels';
import { currentImRuntime } from '@/framework/im/currentImRuntime';
import { LatestAnswer } from '@/framework/requests/latestAnswer';
import { t } from '@/framework/text/i18n';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import { memberOf, namesOf } from '@/im/channels/channelName';
import { isGroupManagerOrOwner } from '@/im/model/roles';
import {
  type IncomingWebhook,
  IncomingWebhookService,
  type WebhookPushUrls,
} from '@/im/sources/incomingWebhookService';
import { IncomingWebhookStatus, isWebhookEnabled, type WebhookScope } from './webhookRules';

const TEST_COOLDOWN_MS = 3000;

/** The webhooks of one group or thread, and what can be done to one without a form. Another scope gets another model. */
export class WebhookListVM extends ProviderListener {
  items: IncomingWebhook[] = [];
  loading = true;
  failed = false;
  /** One switch is saved at a time, and one test runs. */
  togglingId?: string;
  testingId?: string;
  /** Tested a moment ago. */
  coolingTestId?: string;
  /** The secret addresses, from their making until the user has closed them. */
  pushUrls?: WebhookPushUrls;
  readonly myUid = ZERuv.loginInfo.uid ?? '';
  readonly #scope: WebhookScope;
  readonly #service: IncomingWebhookService;
  readonly #loads = new LatestAnswer();
  #stopFollowing?: () => void;
  #mounted = false;
  #cooldown?: ReturnType<typeof setTimeout>;

  constructor(scope: WebhookScope, service = IncomingWebhookService.shared) {
    super();
    this.#scope = scope;
    this.#service = service;
  }

  /** By the members at hand, since the role may change while the page is open. */
  get isManager(): boolean {
    const { channel, isManager } = this.#scope;
    const me = getCurrentImChannelSubscriberOfMe(channel);
    return me ? isGroupManagerOrOwner(me.role) : isManager;
  }

  override didMount(): void {
    this.#mounted = true;
    const { channelManager } = currentImRuntime();
    this.#stopFollowing = channelManager.watchSubscribers(this.#scope.channel, () => this.notifyListener());
    void this.#load();
  }

  override didUnMount(): void {
    this.#mounted = false;
    this.#stopFollowing?.();
    this.#loads.drop();
    clearTimeout(this.#cooldown);
  }

  readonly retry = (): void => {
    this.#change({ loading: true, failed: false });
    void this.#load();
  };

  override renew(): void {
    if (this.#mounted) void this.#load({ silent: true });
  }

  /** The form has saved, and hands over the addresses of a webhook that it has made. */
  saved(pushUrls?: WebhookPushUrls): void {
    this.#change({ pushUrls });
    void this.#load();
  }

  readonly closePushUrls = (): void => this.#change({ pushUrls: undefined });

  /** From the members at hand; empty for a creator who isn't among them. */
  creatorNameOf({ creator_uid: uid }: IncomingWebhook): string {
    const member = memberOf(uid, this.#scope.channel);
    const name = (member && namesOf(member)[0]) ?? '';
    return name || uid !== this.myUid ? name : ZERuv.loginInfo.selfDisplayName() || t('base.channelWebhook.meta.me');
  }

  canTest(webhook: IncomingWebhook): boolean {
    const isBusy = this.testingId !== undefined || [this.togglingId, this.coolingTestId].includes(webhook.webhook_id);
    return isWebhookEnabled(webhook) && !isBusy;
  }

  async toggle({ webhook_id: id }: IncomingWebhook, enabled: boolean): Promise<void> {
    if (this.togglingId) return;
    const status = enabled ? IncomingWebhookStatus.enabled : IncomingWebhookStatus.disabled;
    this.#change({ togglingId: id });
    const saved = await this.#ask('updateFailed', id, (group, thread) =>
      this.#service.update(group, id, { status }, thread),
    );
    if (saved) this.#show(this.items.map((item) => (item.webhook_id === id ? { ...item, status } : item)));
    this.#change({ togglingId: undefined });
  }

  async test(webhook: IncomingWebhook): Promise<void> {
    if (!this.canTest(webhook)) return;
    const id = webhook.webhook_id;
    this.#change({ testingId: id });
    const sent = await this.#ask('testFailed', id, (group, thread) => this.#service.test(group, id, thread));
    if (!this.#mounted) return;
    if (sent) toast.success(t('base.channelWebhook.toast.testSent'));
    this.#change({ testingId: undefined, coolingTestId: id });
    clearTimeout(this.#cooldown);
    this.#cooldown = setTimeout(() => this.#change({ coolingTestId: undefined }), TEST_COOLDOWN_MS);
  }

  /** Answers whether it is done. */
  async regenerate({ webhook_id: id }: IncomingWebhook): Promise<boolean> {
    const reset = await this.#ask('regenerateFailed', id, (group, thread) =>
      this.#service.regenerate(group, id, thread),
    );
    if (!reset) return false;
    this.#change({ pushUrls: reset.answer ?? {} });
    void this.#load({ silent: true });
    return true;
  }

  /** Answers whether it is done. */
  async delete({ webhook_id: id }: IncomingWebhook): Promise<boolean> {
    if (!(await this.#ask('deleteFailed', id, (group, thread) => this.#service.delete(group, id, thread))))
      return false;
    toast.success(t('base.channelWebhook.toast.deleted'));
    this.#show(this.items.filter((item) => item.webhook_id !== id));
    return true;
  }

  #load({ silent = false } = {}): Promise<void> {
    const complain = beginDeed('base.channelWebhook.error.loadFailed');
    return this.#loads.run(
      () => this.#service.list(this.#scope.channel.channelID, this.#scope.threadShortId),
      (items) => this.#change({ items, loading: false, failed: false }),
      (error) => {
        // A quiet reading may have taken the place of one that somebody waits for.
        this.#change({ loading: false, failed: !silent || this.failed || this.loading });
        if (!silent) complain(error);
      },
    );
  }

  /** What the service has accepted shows at once, also when the list can't be read again. */
  #show(items: IncomingWebhook[]): void {
    this.#change({ items });
    void this.#load({ silent: true });
  }

  /** Nothing after a failure, which it reports, and when the panel has gone meanwhile. */
  async #ask<Answer>(
    failure: `${'update' | 'regenerate' | 'delete' | 'test'}Failed`,
    webhookId: string,
    request: (group: string, thread?: string) => Promise<Answer>,
  ): Promise<{ answer: Answer } | undefined> {
    const complain = beginDeed(`base.channelWebhook.error.${failure}`, webhookId);
    try {
      const answer = await request(this.#scope.channel.channelID, this.#scope.threadShortId);
      return this.#mounted ? { answer } : undefined;
    } catch (error) {
      complain(error);
      return undefined;
    }
  }

  #change(state: Partial<WebhookListVM>): void {
    Object.assign(this, state);
    this.notifyListener();
  }
}
