import { ZERuv } from '@/framework/app/ZERuv';
import type { ConfirmOptions } from '@/framework/controls/ConfirmDialog';
import { closeWork, rightPane, type UnfinishedWork, type WayOut } from '@/framework/leaving/places';
import { LatestAnswer } from '@/framework/requests/latestAnswer';
import { type TextKey, t } from '@/framework/text/i18n';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import type { ComposerProps } from '../composing';
import { resolveDraftId, resolveDraftVersion } from '../drafts';
import { splitAddresses } from '../format';
import { DRAFT_CONFLICT, isAmbiguousDraftSendFailure, isDraftConflict } from '../gateway/failures';
import { MailService } from '../gateway/mailService';
import type { MailMessage, OutgoingMail, OutgoingReply } from '../gateway/records';
import { blobToAttachment, fileToAttachment, type MailComposerAttachment } from './attachments';
import {
  type AttachmentObstacle,
  attachmentFingerprint,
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

/** How long a sent mail stays in view. */
const SENT_NOTICE_MS = 450;

const OBSTACLE_TEXTS = {
  loading: 'mail.attachment.loading',
  incomplete: 'mail.attachment.incompleteDraft',
  failed: 'mail.attachment.downloadError',
} satisfies Record<AttachmentObstacle, TextKey>;

/** A mail that is being written. It is stored only when the user saves or sends it. */
export class ComposerVM extends ProviderListener implements UnfinishedWork {
  readonly name = 'base.leaving.mail';
  texts: ComposerTexts;
  showsCopies: boolean;
  attachments: readonly MailComposerAttachment[] = [];
  activity?: 'sending' | 'saving' | 'sent';
  /** What is going on. */
  status?: TextKey;
  /** What went wrong, or what the user has yet to do. */
  failure?: ComposerFailure;
  /** The draft may have gone out already, so it can only be sent again as it is. */
  isLocked = false;

  readonly #props: ComposerProps;
  readonly #gateway: typeof MailService;
  readonly #initialTexts: ComposerTexts;
  readonly #keptTexts: KeptTexts;
  #initialFiles = '';
  /** Concerns the attachments that the draft came with. */
  #draftObstacle?: AttachmentObstacle;
  readonly #draftDownload = new LatestAnswer();
  #isReadingFiles = false;
  #draft: { id: string; version?: number };
  /** What the stored draft said when this window last heard of it. */
  #storedTexts: ComposerTexts;
  /** Sent, saved or given up. */
  #isDone = false;
  #removals?: (() => void)[];
  #closeTimer?: ReturnType<typeof setTimeout>;
  /** Where the user has asked to go while the mail was on its way. */
  #goOn?: () => void;

  constructor(props: ComposerProps, gateway = MailService) {
    super();
    const { mode, source } = props;
    this.#props = props;
    this.#gateway = gateway;
    this.#initialTexts = initialTexts(mode, source);
    this.#keptTexts = new KeptTexts(props);
    const kept = this.#keptTexts.read();
    this.texts = kept?.texts ?? this.#initialTexts;
    this.#storedTexts = kept?.storedTexts ?? this.#initialTexts;
    this.attachments = this.#keptTexts.files ?? [];
    this.showsCopies = this.texts.cc !== '' || this.texts.bcc !== '';
    this.#draft = kept?.draft ?? draftOf(source);
    if (mode === 'edit-draft' && source?.attachmentsTruncated) this.#draftObstacle = 'incomplete';
    else if (mode === 'edit-draft' && source?.attachments.length) this.#draftObstacle = 'loading';
    if (this.#draftObstacle === 'incomplete') this.failure = { fallback: OBSTACLE_TEXTS.incomplete };
  }

  get obstacle(): AttachmentObstacle | undefined {
    return this.#isReadingFiles ? 'loading' : this.#draftObstacle;
  }

  /** Files can be added and taken away. */
  get canChangeFiles(): boolean {
    return !this.obstacle && !this.activity && !this.isLocked;
  }

  override didMount(): void {
    // Whoever agrees to a reload still finds the text afterwards.
    window.addEventListener('pagehide', this.keep);
    this.#removals = [() => window.removeEventListener('pagehide', this.keep), rightPane.hold(this)];
    if (this.#draftObstacle === 'loading') void this.#loadDraftFiles();
  }

  override didUnMount(): void {
    for (const remove of this.#removals ?? []) remove();
    this.#removals = undefined;
    if (!this.#hasChanged) this.#keptTexts.forget();
    this.#draftDownload.drop();
    clearTimeout(this.#closeTimer);
  }

  edit(changes: Partial<ComposerTexts>): void {
    this.texts = { ...this.texts, ...changes };
    this.notifyListener();
  }

  readonly showCopies = (): void => {
    this.showsCopies = true;
    this.notifyListener();
  };

  async addFiles(files: readonly File[]): Promise<void> {
    if (!this.canChangeFiles || files.length === 0) return;
    this.#isReadingFiles = true;
    this.notifyListener();
    try {
      this.attachments = [...this.attachments, ...(await Promise.all(files.map(fileToAttachment)))];
    } catch (error) {
      this.#fail('mail.error.fallback', error);
    }
    this.#isReadingFiles = false;
    this.notifyListener();
  }

  removeFile(attachment: MailComposerAttachment): void {
    if (!this.canChangeFiles) return;
    this.attachments = this.attachments.filter((each) => each !== attachment);
    this.notifyListener();
  }

  readonly cancel = (): void => {
    if (!this.activity) closeWork(this, this.drop);
  };

  readonly send = async (): Promise<void> => {
    if (this.activity) return;
    const missing = this.#missingText();
    if (missing) {
      this.#fail(missing);
      return;
    }
    this.activity = 'sending';
    this.#goOn = undefined;
    this.#tell('mail.status.sending');
    try {
      await this.#deliver();
    } catch (error) {
      this.activity = undefined;
      this.#fail('mail.error.fallback', error);
      return;
    }
    this.activity = 'sent';
    this.#tell('mail.status.sent');
    this.#keptTexts.forget();
    const leave = () => {
      this.drop();
      this.#goOn?.();
    };
    if (this.#removals) this.#closeTimer = setTimeout(leave, SENT_NOTICE_MS);
    ZERuv.mittBus.emit('mail-changed');
    if (isWholeMail(this.#props.mode) && !this.#goOn) ZERuv.mittBus.emit('mail-open-sent');
  };

  readonly saveAndClose = (): Promise<void> => this.save().then(this.drop, () => undefined);

  /** Rejects when it fails, which keeps a question open. The text says why. */
  async save(): Promise<void> {
    const { obstacle } = this;
    if (obstacle || this.activity || this.isLocked) {
      this.#fail(obstacle ? OBSTACLE_TEXTS[obstacle] : 'mail.error.fallback');
      throw new Error('This draft can’t be saved now');
    }
    this.activity = 'saving';
    this.#tell('mail.status.savingDraft');
    try {
      if (this.#props.mode === 'edit-draft') await this.#updateDraft();
      else await this.#gateway.createDraft(this.#props.mailboxContextId, this.#mail());
    } catch (error) {
      this.#fail('mail.error.fallback', error);
      throw error;
    } finally {
      this.activity = undefined;
      this.notifyListener();
    }
    ZERuv.mittBus.emit('mail-open-drafts');
    ZERuv.mittBus.emit('mail-refresh');
  }

  #missingText(): TextKey | undefined {
    const { obstacle, texts } = this;
    if (obstacle) return OBSTACLE_TEXTS[obstacle];
    if (hasRecipients(this.#props.mode) && splitAddresses(texts.to).length === 0) {
      return 'mail.compose.validationRecipient';
    }
    return texts.body.trim() ? undefined : 'mail.compose.validationBody';
  }

  #deliver(): Promise<void> {
    const { mode, source, mailboxContextId } = this.#props;
    const sourceId = source?.id ?? '';
    switch (mode) {
      case 'new':
        return this.#gateway.sendMessage(mailboxContextId, this.#mail());
      case 'edit-draft':
        return this.#sendDraft();
      case 'forward':
        return this.#gateway.forward(mailboxContextId, sourceId, {
          to: splitAddresses(this.texts.to),
          ...this.#content(),
        });
      case 'reply-all':
        return this.#gateway.replyAll(mailboxContextId, sourceId, this.#content());
      case 'reply':
        return this.#gateway.reply(mailboxContextId, sourceId, this.#content());
    }
  }

  /** In two steps. While it isn't known whether the second has worked, only that is repeated, for the same version. */
  async #sendDraft(): Promise<void> {
    if (!this.isLocked) {
      await this.#updateDraft();
      this.isLocked = true;
    }
    const { id, version } = this.#draft;
    try {
      await this.#gateway.sendDraft(this.#props.mailboxContextId, id, version);
    } catch (error) {
      this.isLocked = isAmbiguousDraftSendFailure(error);
      // The stored draft is another one now, and whoever gives up here may open it again.
      ZERuv.mittBus.emit('mail-refresh');
      throw error;
    }
  }

  async #updateDraft(): Promise<void> {
    const { id, version } = this.#draft;
    const { mailboxContextId } = this.#props;
    const getStored = () => this.#gateway.getMessage(mailboxContextId, id);
    try {
      // Without a version, the gateway would write over the text of another window.
      if (version === undefined && hasComposerChanges(initialTexts('edit-draft', await getStored()), this.#storedTexts))
        throw { status: DRAFT_CONFLICT, msg: t('mail.compose.draftChanged') };
      const draft = { ...this.#mail(), draftVersion: version };
      const answer = await this.#gateway.updateDraft(mailboxContextId, id, draft);
      this.#draft = { id: answer.id, version: answer.draftVersion };
    } catch (error) {
      // Told that the draft has changed, the user may decide that the text here is the one to keep.
      if (isDraftConflict(error)) {
        const stored = await getStored().catch(() => undefined);
        if (stored) {
          this.#draft = draftOf(stored);
          this.#storedTexts = initialTexts('edit-draft', stored);
        }
      }
      throw error;
    }
  }

  #mail(): OutgoingMail {
    const { to, cc, bcc, subject } = this.texts;
    return {
      ...{ to: splitAddresses(to), cc: splitAddresses(cc), bcc: splitAddresses(bcc), subject },
      ...this.#content(),
    };
  }

  #content(): OutgoingReply {
    const { mode, source } = this.#props;
    const { body } = this.texts;
    // The formatted body says the same as the text only for as long as nobody has changed that.
    const html = mode === 'edit-draft' && body === this.#initialTexts.body ? (source?.bodyHtml ?? '') : '';
    return { text: body, html, attachments: this.attachments.map(({ id, size, ...attachment }) => attachment) };
  }

  #loadDraftFiles(): Promise<void> {
    const { mailboxContextId, source } = this.#props;
    return this.#draftDownload.run(
      () =>
        Promise.all(
          (source?.attachments ?? []).map(async (attachment) => {
            const content = await this.#gateway.downloadAttachment(mailboxContextId, source?.id ?? '', attachment);
            return blobToAttachment(content, attachment.filename, attachment.contentType);
          }),
        ),
      (attachments) => {
        this.attachments = this.#keptTexts.files ?? attachments;
        this.#initialFiles = attachmentFingerprint(attachments);
        this.#draftObstacle = undefined;
        this.notifyListener();
      },
      (error) => {
        this.#draftObstacle = 'failed';
        this.#fail('mail.attachment.downloadError', error);
      },
    );
  }

  get #hasChanged(): boolean {
    return (
      hasComposerChanges(this.texts, this.#initialTexts) ||
      attachmentFingerprint(this.attachments) !== this.#initialFiles
    );
  }

  // Leaving

  isUnfinished(): boolean {
    if (this.#isDone || this.activity === 'sent') return false;
    return this.#hasChanged || Boolean(this.activity || this.obstacle);
  }

  /** While a mail is on its way, whoever wants to go elsewhere waits for it, and stays when that fails. */
  ask(leave: () => void, way: WayOut): ConfirmOptions | undefined {
    const { obstacle, isLocked } = this;
    const state = { mode: this.#props.mode, obstacle, hasChanged: this.#hasChanged, isLocked };
    const question = this.activity ? undefined : questionBeforeLeaving(state, way);
    if (question) return wordsOf(question, this, leave);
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
    if (!this.#isDone && this.activity !== 'sent' && this.#hasChanged)
      this.#keptTexts.keep(
        { texts: this.texts, storedTexts: this.#storedTexts, draft: this.#draft },
        this.obstacle ? undefined : this.attachments,
      );
  };

  #tell(status: TextKey): void {
    this.status = status;
    this.failure = undefined;
    this.notifyListener();
  }

  #fail(fallback: TextKey, error?: unknown): void {
    this.status = undefined;
    this.failure = { fallback, error };
    this.notifyListener();
  }
}

const draftOf = (message?: MailMessage) =>
  message ? { id: resolveDraftId(message), version: resolveDraftVersion(message) } : { id: '' };
