/*
 * Keeps the state of one webhook form from its opening until it is saved. The form starts as
 * formOf makes it, change replaces it with an altered copy, and save checks it, has
 * buildWebhookUpsertReq reduce it to a request body and sends that through the service. What the
 * dialog passes in is read through a callback whenever it is needed, so the outcome goes to the
 * handlers that are current by then. If the view was unmounted before the service answered,
 * onOutdated is called in place of onSaved.
 */
import { isBotMember } from '@/contacts/members/memberFacts';
import { ZERuv } from '@/framework/app/ZERuv';
import { beginDeed } from '@/framework/controls/deed';
import { toast } from '@/framework/controls/toast';
import { getCurrentImChannelSubscribers, syncCurrentImChannelSubscribers } from '@/framework/im/currentImChannels';
import { t } from '@/framework/text/i18n';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import {
  type IncomingWebhook,
  IncomingWebhookService,
  type WebhookPushUrls,
  type WebhookUpsertReq,
} from '@/im/sources/incomingWebhookService';
import {
  buildWebhookUpsertReq,
  formOf,
  MENTION_UID_MAX_LENGTH,
  MENTION_UIDS_MAX,
  validateMentionUids,
  type WebhookForm,
  type WebhookScope,
} from '../webhookRules';
import { buildMemberOptions, type WebhookMemberOption } from './memberOptions';

export interface WebhookEditing {
  scope: WebhookScope;
  /** Absent for a new one. */
  webhook?: IncomingWebhook;
  onClose(): void;
  /** With the addresses of a webhook that was just made. */
  onSaved(created?: WebhookPushUrls): void;
  /** The form was closed while it saved, so the list doesn't show that yet. */
  onOutdated(): void;
}

/** The form of one webhook. After a failure it stays as it was typed. */
export class WebhookEditorVM extends ProviderListener {
  form: WebhookForm;
  options: ReadonlyMap<string, WebhookMemberOption>;
  saving = false;
  readonly #editing: () => WebhookEditing;
  readonly #service: IncomingWebhookService;
  /**
   * Read after the wait in save. It is false until didMount has run, so a save without a mount
   * would end in onOutdated.
   */
  #mounted = false;

  constructor(editing: () => WebhookEditing, service = IncomingWebhookService.shared) {
    super();
    this.#editing = editing;
    this.#service = service;
    this.form = formOf(editing().webhook);
    // Has to come after the form is set, since #readOptions takes the chosen uids from it.
    this.options = this.#readOptions();
  }

  override didMount(): void {
    this.#mounted = true;
    syncCurrentImChannelSubscribers(this.#editing().scope.channel).then(
      () => {
        // Built from the form as it is by now, so somebody chosen during the sync keeps an entry
        // even if the new members lack them.
        this.options = this.#readOptions();
        this.notifyListener();
      },
      // The members at hand will do.
      () => {},
    );
  }

  override didUnMount(): void {
    this.#mounted = false;
  }

  change(fields: Partial<WebhookForm>): void {
    this.form = { ...this.form, ...fields };
    this.notifyListener();
  }

  readonly toggleMentionUid = (uid: string): void => {
    const chosen = this.form.mentionUids;
    // A chosen uid is taken out and a new one goes to the end: from ['a', 'b'], toggling 'a' gives
    // ['b'], and toggling it again gives ['b', 'a'].
    this.change({ mentionUids: chosen.includes(uid) ? chosen.filter((each) => each !== uid) : [...chosen, uid] });
  };

  readonly save = async (): Promise<void> => {
    // Without this, a second click during the request would create a second webhook.
    if (this.saving) return;
    const { scope, webhook, onClose } = this.#editing();
    const complain = beginDeed(`base.channelWebhook.error.${webhook ? 'updateFailed' : 'createFailed'}`);
    const excess = validateMentionUids(this.form.mentionUids);
    if (excess) return complain(excessText(excess));
    const body = buildWebhookUpsertReq(this.form, { isManager: scope.isManager, webhook });
    // Only an edit without changes has no body; it closes with neither a request nor a toast. A
    // new webhook gets a body even when nothing was typed.
    if (!body) return onClose();

    this.#setSaving(true);
    try {
      const created = await this.#send(body);
      if (!this.#mounted) return this.#editing().onOutdated();
      toast.success(t(webhook ? 'base.channelWebhook.toast.updated' : 'base.channelWebhook.toast.created'));
      this.#editing().onSaved(created);
    } catch (error) {
      complain(error);
    } finally {
      // Runs after the early return for an unmounted form too, so saving never stays true once the
      // request has settled.
      this.#setSaving(false);
    }
  };

  async #send(body: WebhookUpsertReq): Promise<WebhookPushUrls | undefined> {
    const { scope, webhook } = this.#editing();
    const [group, thread] = [scope.channel.channelID, scope.threadShortId];
    // A new webhook yields an object even if the service gives nothing back, while an update
    // yields undefined; onSaved can tell the two apart by that.
    if (!webhook) return (await this.#service.create(group, body, thread)) ?? {};
    await this.#service.update(group, webhook.webhook_id, body, thread);
    return undefined;
  }

  #readOptions() {
    const { loginInfo } = ZERuv;
    return buildMemberOptions({
      members: getCurrentImChannelSubscribers(this.#editing().scope.channel),
      isBot: isBotMember,
      self: { uid: loginInfo.uid ?? '', name: loginInfo.selfDisplayName() || t('base.channelWebhook.meta.me') },
      mentionUids: this.form.mentionUids,
    });
  }

  #setSaving(saving: boolean): void {
    this.saving = saving;
    this.notifyListener();
  }
}

const excessText = (excess: 'tooMany' | 'tooLong') =>
  excess === 'tooMany'
    ? t('base.channelWebhook.form.mentionUidsTooMany', { values: { max: MENTION_UIDS_MAX } })
    : t('base.channelWebhook.form.mentionUidsTooLong', { values: { max: MENTION_UID_MAX_LENGTH } });
