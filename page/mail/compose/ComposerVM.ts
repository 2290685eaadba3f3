import { ZERuv } from '@/framework/app/ZERuv';
import type { ConfirmOptions } from '@/framework/controls/ConfirmDialog';
import { holdDraft } from '@/framework/leaving/kept/keptDrafts';
import { closeWork, rightPane, type UnfinishedWork, type WayOut } from '@/framework/leaving/places';
import { type TextKey, t } from '@/framework/text/i18n';
import { throttle } from '@/framework/timing/throttle';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import type { ComposerMode, ComposerProps } from '../composing';
import { type StoredDraft, storedDraft } from '../drafts';
import { splitAddresses } from '../format';
import { DRAFT_CONFLICT, isAmbiguousDraftSendFailure, isDraftConflict } from '../gateway/failures';
import { MailService } from '../gateway/mailService';
import type { MailMessage, OutgoingMail, OutgoingReply } from '../gateway/records';
import {
  type AttachmentObstacle,
  type ComposerFailure,
  type ComposerTexts,
  hasComposerChanges,
  hasRecipients,
  initialTexts,
  isWholeMail,
  questionBeforeLeaving,
} from './composerRules';
import { KeptTexts } from './keptTexts';
import { wordsOf } from './leavingQuestions';
import { type MailFile, MailFiles } from './MailFiles';

/** How long a sent mail stays in view. */
const SENT_NOTICE_MS = 450;
const KEEP_EVERY_MS = 1000;

const STATUS_TEXTS = {
  sending: 'mail.status.sending',
  saving: 'mail.status.savingDraft',
  sent: 'mail.status.sent',
  loading: 'mail.attachment.loading',
  incomplete: 'mail.attachment.incompleteDraft',
  failed: 'mail.attachment.downloadError',
  lost: 'mail.attachment.lost',
} as const;

/** A mail that is being written. It is stored only when the user saves or sends it. */
export class ComposerVM extends ProviderListener implements UnfinishedWork {
  readonly name = 'base.leaving.mail';
  readonly mode: ComposerMode;
  readonly files: MailFiles;
  texts: ComposerTexts;
  showsCopies: boolean;
  activity?: 'sending' | 'saving' | 'sent';
  /** What went wrong last, or what the user has yet to do. */
  failure?: ComposerFailure;
  /** It was on its way, and nobody has heard how that ended. */
  mayBeSent: boolean;

  readonly #props: ComposerProps;
  readonly #gateway: typeof MailService;
  readonly #initialTexts: ComposerTexts;
  readonly #keptTexts: KeptTexts;
  readonly #keepWhileTyping = throttle(() => this.keep(), KEEP_EVERY_MS);
  /** The mail that is edited. */
  readonly #edited?: MailMessage;
  /** As this window last heard of it. */
  #draft: StoredDraft;
  /** Sent, saved or given up. */
  #isDone = false;
  #removals?: (() => void)[];
  #closeTimer?: ReturnType<typeof setTimeout>;
  /** Where the user has asked to go while the mail was on its way. */
  #goOn?: () => void;

  constructor(props: ComposerProps, gateway = MailService) {
    super();
    const { mode, source } = props;
    this.mode = mode;
    this.#props = props;
    this.#gateway = gateway;
    this.#edited = mode === 'edit-draft' ? source : undefined;
    this.#initialTexts = initialTexts(mode, source);
    this.#keptTexts = new KeptTexts(props);
    const kept = this.#keptTexts.read();
    this.texts = kept?.texts ?? this.#initialTexts;
    this.showsCopies = this.texts.cc !== '' || this.texts.bcc !== '';
    this.files = new MailFiles(this.#edited, kept?.changes);
    this.#draft = kept?.draft ?? (this.#edited ? storedDraft(this.#edited) : { id: '' });
    // A draft that has gone out can't be opened again.
    this.mayBeSent = !this.#edited && kept?.mayBeSent === true;
  }

  get obstacle(): AttachmentObstacle | undefined {
    return this.#edited?.attachmentsTruncated ? 'incomplete' : this.files.gap;
  }

  /** The draft may have gone out already, so it can only be sent again as it is. */
  get isLocked(): boolean {
    return this.mayBeSent && this.#edited !== undefined;
  }

  get canChangeFiles(): boolean {
    const { obstacle } = this;
    return obstacle !== 'loading' && obstacle !== 'incomplete' && !this.activity && !this.isLocked;
  }

  /** What is going on, or keeps the mail from going out. */
  get status(): TextKey | undefined {
    const state = this.activity ?? this.obstacle;
    return state && STATUS_TEXTS[state];
  }

  override didMount(): void {
    // Whoever agrees to a reload still finds the text afterwards.
    window.addEventListener('pagehide', this.keep);
    const stopKeeping = () => window.removeEventListener('pagehide', this.keep);
    this.#removals = [stopKeeping, rightPane.hold(this), holdDraft(this.#keptTexts.key)];
    if (this.obstacle === 'loading') void this.loadFiles();
  }

  /** The line is back. */
  override renew(): void {
    if (this.obstacle === 'failed') void this.loadFiles();
  }

  override didUnMount(): void {
    for (const remove of this.#removals ?? []) remove();
    this.#removals = undefined;
    this.keep();
    this.#keepWhileTyping.cancel();
    clearTimeout(this.#closeTimer);
  }

  edit(changes: Partial<ComposerTexts>): void {
    this.texts = { ...this.texts, ...changes };
    // A program that is killed has no time to ask or to keep anything.
    if (this.hasChanged) this.#keepWhileTyping();
    else this.#keptTexts.forget();
    this.notifyListener();
  }

  readonly showCopies = (): void => {
    this.showsCopies = true;
    this.notifyListener();
  };

  async addFiles(files: readonly File[]): Promise<void> {
    if (this.canChangeFiles) await this.#followFiles(this.files.add(files));
  }

  removeFile(file: MailFile): void {
    if (this.canChangeFiles) void this.#followFiles(this.files.remove(file));
  }

  /** Those of the draft that are missing. */
  readonly loadFiles = (): Promise<void> =>
    this.#followFiles(this.files.load(this.#gateway, this.#props.mailboxContextId, this.#edited?.id ?? ''));

  async #followFiles(change: Promise<void> | void): Promise<void> {
    this.failure = undefined;
    this.keep();
    this.notifyListener();
    try {
      await change;
    } catch (error) {
      this.failure = { fallback: STATUS_TEXTS.failed, error };
    }
    this.notifyListener();
  }

  readonly cancel = (): void => {
    if (!this.activity) closeWork(this, this.drop);
  };

  readonly send = async (): Promise<void> => {
    if (this.activity || this.obstacle) return;
    const { to, body } = this.texts;
    const lacksRecipient = hasRecipients(this.mode) && splitAddresses(to).length === 0;
    if (lacksRecipient) return this.#fail('mail.compose.validationRecipient');
    if (!body.trim()) return this.#fail('mail.compose.validationBody');
    // What refuses this try says nothing about an earlier one.
    const wasDoubtful = this.mayBeSent && !this.#edited;
    this.#begin('sending');
    try {
      // While it isn't known whether a draft has gone out, the same version is sent again.
      if (this.#edited && !this.isLocked) await this.#updateDraft();
      this.mayBeSent ||= navigator.onLine;
      this.keep();
      await this.#deliver();
    } catch (error) {
      // The stored draft is another one now, and whoever gives up here may open it again.
      if (this.isLocked) ZERuv.mittBus.emit('mail-refresh');
      this.mayBeSent &&= wasDoubtful || isAmbiguousDraftSendFailure(error);
      this.keep();
      return this.#fail('mail.error.fallback', error);
    }
    this.#begin('sent');
    this.#keptTexts.forget();
    if (this.#removals) this.#closeTimer = setTimeout(this.#closeAndGoOn, SENT_NOTICE_MS);
    ZERuv.mittBus.emit('mail-changed');
    if (isWholeMail(this.mode) && !this.#goOn) ZERuv.mittBus.emit('mail-open-sent');
  };

  readonly saveAndClose = (): Promise<void> => this.save().then(this.#closeAndGoOn, () => undefined);

  /** Rejects when it fails, which keeps a question open. The text says why. */
  async save(): Promise<void> {
    if (this.obstacle || this.activity || this.isLocked) throw new Error('This draft can’t be saved now');
    this.#begin('saving');
    try {
      if (this.#edited) await this.#updateDraft();
      else await this.#gateway.createDraft(this.#props.mailboxContextId, this.#mail());
    } catch (error) {
      this.#fail('mail.error.fallback', error);
      throw error;
    }
    this.activity = undefined;
    ZERuv.mittBus.emit('mail-open-drafts');
    ZERuv.mittBus.emit('mail-refresh');
  }

  #deliver(): Promise<void> {
    const { mailboxContextId, source } = this.#props;
    const sourceId = source?.id ?? '';
    switch (this.mode) {
      case 'new':
        return this.#gateway.sendMessage(mailboxContextId, this.#mail());
      case 'edit-draft':
        return this.#gateway.sendDraft(mailboxContextId, this.#draft.id, this.#draft.version);
      case 'forward': {
        const to = splitAddresses(this.texts.to);
        return this.#gateway.forward(mailboxContextId, sourceId, { to, ...this.#content() });
      }
      case 'reply-all':
        return this.#gateway.replyAll(mailboxContextId, sourceId, this.#content());
      case 'reply':
        return this.#gateway.reply(mailboxContextId, sourceId, this.#content());
    }
  }

  async #updateDraft(): Promise<void> {
    const { id, version } = this.#draft;
    // Without a version, the gateway would write over what another window has saved.
    if (version === undefined) await this.#requireUnchanged();
    try {
      const draft = { ...this.#mail(), draftVersion: version };
      const answer = await this.#gateway.updateDraft(this.#props.mailboxContextId, id, draft);
      this.#draft = { id: answer.id, version: answer.draftVersion };
      this.files.settle();
    } catch (error) {
      if (isDraftConflict(error)) await this.#requireUnchanged();
      throw error;
    }
  }

  /** Told that the draft has changed, the user may decide that what is here is to be kept, and try again. */
  async #requireUnchanged(): Promise<void> {
    const { id, content } = this.#draft;
    // An agent's draft has an id of its own.
    const mailId = this.#edited && id === storedDraft(this.#edited).id ? this.#edited.id : id;
    const message = await this.#gateway.getMessage(this.#props.mailboxContextId, mailId);
    if (message.delivery) throw { status: DRAFT_CONFLICT, msg: t('mail.compose.mayBeSent') };
    this.#draft = storedDraft(message);
    if (this.#draft.content !== content) throw { status: DRAFT_CONFLICT, msg: t('mail.compose.draftChanged') };
  }

  #mail(): OutgoingMail {
    const { to, cc, bcc, subject } = this.texts;
    return {
      ...{ to: splitAddresses(to), cc: splitAddresses(cc), bcc: splitAddresses(bcc), subject },
      ...this.#content(),
    };
  }

  #content(): OutgoingReply {
    const { body } = this.texts;
    // The formatted body says the same as the text only for as long as nobody has changed that.
    const html = (body === this.#initialTexts.body && this.#edited?.bodyHtml) || '';
    return { text: body, html, attachments: this.files.outgoing };
  }

  get hasChanged(): boolean {
    const { added, removed } = this.files.changes;
    return hasComposerChanges(this.texts, this.#initialTexts) || added.length + removed.length > 0;
  }

  // Leaving

  /** Whoever looks whether it was sent finds it again. */
  get outlives(): 'place' | undefined {
    return this.mayBeSent && !this.activity ? 'place' : undefined;
  }

  isUnfinished(): boolean {
    if (this.#isDone || this.activity === 'sent') return false;
    return this.hasChanged || Boolean(this.activity || this.obstacle);
  }

  /** While a mail is on its way, whoever wants to go elsewhere waits for it, and stays when that fails. */
  ask(leave: () => void, way: WayOut): ConfirmOptions | undefined {
    const question = this.activity ? undefined : questionBeforeLeaving(this, way);
    // Somebody may ask to go elsewhere while the answer is being carried out.
    if (question) return wordsOf(question, this, () => (this.#goOn ?? leave)());
    this.#goOn = leave;
    return undefined;
  }

  /** Closes the composer. What was sent, saved or given up can't come back. */
  readonly drop = (): void => {
    if (this.#isDone) return;
    this.#isDone = true;
    this.#keptTexts.forget();
    this.#props.onClose();
  };

  readonly keep = (): void => {
    if (this.#isDone || this.activity === 'sent') return;
    const { texts, mayBeSent } = this;
    if (this.hasChanged) this.#keptTexts.keep({ texts, changes: this.files.changes, draft: this.#draft, mayBeSent });
    else this.#keptTexts.forget();
  };

  readonly #closeAndGoOn = (): void => {
    this.drop();
    this.#goOn?.();
  };

  #begin(activity: ComposerVM['activity']): void {
    this.activity = activity;
    this.failure = undefined;
    this.notifyListener();
  }

  #fail(fallback: TextKey, error?: unknown): void {
    this.activity = undefined;
    this.#goOn = undefined;
    this.failure = { fallback, error };
    this.notifyListener();
  }
}
