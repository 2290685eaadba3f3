import { ZERuv } from '@/framework/app/ZERuv';
import { beginDeed, type Complain } from '@/framework/controls/deed';
import { countActs } from '@/framework/controls/usePage';
import { noteDrawing } from '@/framework/durable/hungDrawings';
import { LatestAnswer } from '@/framework/requests/latestAnswer';
import { isNotFound } from '@/framework/rest/normalizeApiError';
import { tellOutdated } from '@/framework/rest/outdated';
import { type TextKey, t } from '@/framework/text/i18n';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import { isDraftMessage, storedDraft } from '../drafts';
import { downloadBlob, FLAGGED, hasKeyword } from '../format';
import { getErrorMessage } from '../gateway/failures';
import { MailService } from '../gateway/mailService';
import type { MailAttachment, MailMessage } from '../gateway/records';
import { followMail } from '../mailEvents';
import { KEYWORD_CHANGES, withMark } from '../marks';
import { DeliveryPoll } from './DeliveryPoll';
import { loadThreadDetails } from './loadThreadDetails';

interface MessageOptions {
  /** As the list has it. */
  starred?: boolean;
  gateway?: typeof MailService;
}

/** One mail with its thread, and what the user does with it. */
export class MessageVM extends ProviderListener {
  /** The thread, with the mail itself in front; empty until that has come. */
  messages: MailMessage[] = [];
  loading = true;
  failure?: { error: unknown; fallback: TextKey };
  busy = false;
  /** The attachment that is on its way. */
  downloadingPartId = '';
  readonly delivery: DeliveryPoll;

  readonly #mailboxContextId: string;
  readonly #messageId: string;
  readonly #gateway: typeof MailService;
  readonly #latest = new LatestAnswer();
  /** As last set here or in the list. */
  #starred?: boolean;
  #unsubscribe?: () => void;
  #complain?: Complain;

  constructor(mailboxContextId: string, messageId: string, { starred, gateway = MailService }: MessageOptions = {}) {
    super();
    this.#mailboxContextId = mailboxContextId;
    this.#messageId = messageId;
    this.#starred = starred;
    this.#gateway = gateway;
    this.delivery = new DeliveryPoll(() => gateway.getMessageDelivery(mailboxContextId, messageId));
    // What the list knows of the mail is drawn at once.
    void noteDrawing(mailboxContextId, messageId);
  }

  get current(): MailMessage | undefined {
    return this.messages[0];
  }

  override didMount(): void {
    // A draft may have been written anew, and a thread has grown by the answer that was just sent.
    this.#unsubscribe = followMail(this);
    this.reload();
  }

  override renew(): void {
    // Without a mail there is a failure to show, or one that is about to come.
    if (!this.loading) this.#read((error) => isNotFound(error) && this.#fail(error));
  }

  override didUnMount(): void {
    this.#leave();
    this.#latest.drop();
    this.delivery.stop();
  }

  readonly reload = (): void => {
    this.loading = true;
    this.#succeed();
    const askedAfter = countActs();
    this.#read((error) => {
      this.loading = false;
      this.#fail(error);
      if (isNotFound(error)) tellOutdated(askedAfter);
    });
  };

  #read(onFailure: (error: unknown) => void): void {
    const starred = this.#starred;
    void this.#latest.run(
      () => this.#fetch(this.#messageId),
      (message) => {
        // What kept the mail from coming is over. A deed that has failed stays told.
        if (!this.loading && !this.current) this.failure = undefined;
        this.#take([message, ...this.messages.slice(1)]);
        // The answer may be older than a star that was set meanwhile.
        if (this.#starred !== undefined && this.#starred !== starred) this.showStar(this.#starred);
        this.loading = false;
        this.notifyListener();
        if (message.delivery) this.delivery.follow(message.delivery.status);
        void this.#loadThread(message);
      },
      onFailure,
    );
  }

  /** The star was changed elsewhere. */
  showStar(starred: boolean): void {
    this.#starred = starred;
    const [message, ...others] = this.messages;
    if (!message || hasKeyword(message.keywords, FLAGGED) === starred) return;
    this.messages = [withMark(message, starred ? 'starred' : 'unstarred'), ...others];
    this.notifyListener();
  }

  // These take the mail as it is shown, which may still be the list's summary.

  toggleStar({ id, keywords }: MailMessage): Promise<void> {
    return this.#perform(async () => {
      const starred = hasKeyword(keywords, FLAGGED);
      this.showStar(!starred);
      const changes = KEYWORD_CHANGES[starred ? 'unstarred' : 'starred'];
      try {
        await this.#gateway.updateKeywords(this.#mailboxContextId, id, ...changes);
      } catch (error) {
        this.showStar(starred);
        throw error;
      }
      ZERuv.mittBus.emit('mail-changed');
    });
  }

  sendDraft(draft: MailMessage): Promise<void> {
    return this.#perform(async () => {
      const { id, version } = storedDraft(draft);
      // Without a version the gateway sends whatever another window has made of the draft, which nobody here has seen.
      const seen = version === undefined && this.current && storedDraft(this.current).content;
      const stored = seen ? await this.#fetch(draft.id) : undefined;
      // It may have gone out there, or here when only the answer was lost.
      if (!stored?.delivery) {
        if (stored && storedDraft(stored).content !== seen) {
          this.renew();
          return this.#fail(undefined, 'mail.error.draftChanged');
        }
        await this.#gateway.sendDraft(this.#mailboxContextId, id, version);
      }
      ZERuv.mittBus.emit('mail-changed');
      if (this.#unsubscribe) ZERuv.mittBus.emit('mail-open-sent');
    });
  }

  downloadRaw({ id, subject }: MailMessage): Promise<void> {
    return this.#perform(async () => {
      const raw = await this.#gateway.getRawMessage(this.#mailboxContextId, id);
      downloadBlob(raw, `${subject || 'message'}.eml`);
    });
  }

  async downloadAttachment(attachment: MailAttachment): Promise<void> {
    if (this.downloadingPartId) return;
    this.downloadingPartId = attachment.partId;
    this.#succeed();
    try {
      const content = await this.#gateway.downloadAttachment(this.#mailboxContextId, this.#messageId, attachment);
      downloadBlob(content, attachment.filename || 'attachment');
    } catch (error) {
      this.#fail(error, 'mail.attachment.downloadError');
    }
    this.downloadingPartId = '';
    this.notifyListener();
  }

  /** Rejects when it fails, which keeps the question open. */
  deleteMessage(onDeleted: () => void): Promise<void> {
    return this.#remove(this.#gateway.deleteMessage, onDeleted);
  }

  /** Rejects when it fails, which keeps the question open. */
  restoreNotJunk(onRestored: () => void): Promise<void> {
    return this.#remove(this.#gateway.restoreNotJunk, onRestored);
  }

  async #remove(request: (ctx: string, id: string) => Promise<void>, onRemoved: () => void): Promise<void> {
    this.#succeed();
    try {
      await request(this.#mailboxContextId, this.#messageId);
    } catch (error) {
      this.#fail(error);
      throw error;
    }
    // There is nothing left to load anew.
    this.#leave();
    onRemoved();
    ZERuv.mittBus.emit('mail-changed');
  }

  #leave(): void {
    this.#unsubscribe?.();
    this.#unsubscribe = undefined;
  }

  async #perform(action: () => Promise<void>): Promise<void> {
    if (this.busy) return;
    this.busy = true;
    this.#succeed();
    try {
      await action();
    } catch (error) {
      this.#fail(error);
    }
    this.busy = false;
    this.notifyListener();
  }

  #fetch(id: string): Promise<MailMessage> {
    return this.#gateway.getMessage(this.#mailboxContextId, id);
  }

  /** The mail shows without its thread when that fails. */
  async #loadThread(message: MailMessage): Promise<void> {
    const isNewest = this.#latest.begin();
    const threadId = message.threadId || message.agentDraft?.threadId;
    const thread = threadId
      ? await this.#gateway.getThread(this.#mailboxContextId, threadId).catch(() => undefined)
      : undefined;
    const ids = thread?.messages?.map(({ id }) => id) ?? [];
    const known = new Map(
      this.messages.filter((member) => !isDraftMessage(member)).map((member) => [member.id, member]),
    );
    const fetchNew = async (id: string) => known.get(id) ?? this.#fetch(id);
    const messages = await loadThreadDetails(message, ids, fetchNew, isNewest);
    if (!isNewest()) return;
    // The mail's star may have changed meanwhile.
    this.#take([this.current ?? message, ...messages.slice(1)]);
    this.notifyListener();
  }

  #take(messages: MailMessage[]): void {
    void noteDrawing(this.#mailboxContextId, this.#messageId);
    this.messages = messages;
  }

  #succeed(): void {
    this.failure = undefined;
    this.#complain = beginDeed('mail.error.fallback', this.#messageId);
    this.notifyListener();
  }

  /** The user may have gone on to another mail, and would take a failed deed for done. */
  #fail(error: unknown, fallback: TextKey = 'mail.error.fallback'): void {
    if (!this.#unsubscribe) this.#complain?.(getErrorMessage(error, t(fallback)));
    this.failure = { error, fallback };
    this.notifyListener();
  }
}
