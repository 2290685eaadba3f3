import { holdDraft } from '@/conversation/drafts/keptDrafts';
import { ZERuv } from '@/framework/app/ZERuv';
import type { ConfirmOptions } from '@/framework/controls/ConfirmDialog';
import { closeWork, rightPane, type UnfinishedWork, type WayOut } from '@/framework/leaving/places';
import { type TextKey, t } from '@/framework/text/i18n';
import { throttle } from '@/framework/timing/throttle';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import type { ComposerProps } from '../composing';
import { draftContent, resolveDraftId, resolveDraftVersion } from '../drafts';
import { splitAddresses } from '../format';
import { DRAFT_CONFLICT, isAmbiguousDraftSendFailure, isDraftConflict } from '../gateway/failures';
import { MailService } from '../gateway/mailService';
import type { MailMessage, OutgoingMail, OutgoingReply } from '../gateway/records';
import {
  blobToAttachment,
  changeLikewise,
  fileToAttachment,
  type MailComposerAttachment,
  storedAttachment,
  withAdded,
} from './attachments';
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
const KEEP_EVERY_MS = 1000;

const OBSTACLE_TEXTS = {
  loading: 'mail.attachment.loading',
  incomplete: 'mail.attachment.incompleteDraft',
  failed: 'mail.attachment.downloadError',
  lost: 'mail.attachment.lost',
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
  readonly #keepWhileTyping = throttle(() => this.keep(), KEEP_EVERY_MS);
  #initialFiles: readonly MailComposerAttachment[];
  /** From the disk, or those that the draft came with. */
  #isReadingFiles: boolean;
  /** Some could not be loaded. */
  #hasMissedFiles = false;
  #draft: { id: string; version?: number };
  /** What the stored draft held when this window last heard of it, and when the files here were listed. */
  #stored: string;
  #listedFrom: string;
  /** It was on its way, and nobody has heard how that ended. */
  #mayBeSent: boolean;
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
    this.showsCopies = this.texts.cc !== '' || this.texts.bcc !== '';
    const { wholeFiles } = this.#keptTexts;
    const content = source ? draftContent(source) : '';
    // Those that were listed for an earlier composer are listed anew before one of them is loaded.
    this.#listedFrom = wholeFiles ? '' : content;
    this.#stored = kept?.stored ?? content;
    this.#draft = kept?.draft ?? draftOf(source);
    this.#mayBeSent = kept?.mayBeSent ?? false;
    const draftFiles = mode === 'edit-draft' && !source?.attachmentsTruncated ? source?.attachments : undefined;
    this.#initialFiles = wholeFiles?.initial ?? draftFiles?.map(storedAttachment) ?? [];
    this.attachments =
      wholeFiles?.attachments ?? (kept?.files ? changeLikewise(this.#initialFiles, kept.files) : this.#initialFiles);
    this.#isReadingFiles = this.missingFiles.length > 0;
    if (!this.#isReadingFiles) this.failure = this.#warning;
  }

  get obstacle(): AttachmentObstacle | undefined {
    const { mode, source } = this.#props;
    if (mode === 'edit-draft' && source?.attachmentsTruncated) return 'incomplete';
    if (this.#isReadingFiles) return 'loading';
    if (this.missingFiles.length > 0) return 'failed';
    return this.attachments.some(({ isLost }) => isLost) ? 'lost' : undefined;
  }

  /** Of those that the draft came with. */
  get missingFiles(): MailComposerAttachment[] {
    return this.attachments.filter(({ missing }) => missing);
  }

  /** Also while they are being loaded again. */
  get hasMissedFiles(): boolean {
    return this.#hasMissedFiles && this.missingFiles.length > 0;
  }

  get canAddFiles(): boolean {
    return this.obstacle !== 'failed' && this.canRemoveFiles;
  }

  /** Also while some are missing, since one of them may have gone for good. */
  get canRemoveFiles(): boolean {
    const { obstacle } = this;
    return obstacle !== 'loading' && obstacle !== 'incomplete' && !this.activity && !this.isLocked;
  }

  /** What the user has to know before the mail goes out. */
  get #warning(): ComposerFailure | undefined {
    const { obstacle } = this;
    if (this.#mayBeSent) return { fallback: 'mail.compose.mayBeSent' };
    return obstacle && { fallback: OBSTACLE_TEXTS[obstacle] };
  }

  override didMount(): void {
    // Whoever agrees to a reload still finds the text afterwards.
    window.addEventListener('pagehide', this.keep);
    const stopKeeping = () => window.removeEventListener('pagehide', this.keep);
    this.#removals = [stopKeeping, rightPane.hold(this), holdDraft(this.#keptTexts.key)];
    if (this.#isReadingFiles) void this.loadFiles();
  }

  /** The line is back. */
  override renew(): void {
    if (this.obstacle === 'failed') void this.loadFiles();
  }

  override didUnMount(): void {
    for (const remove of this.#removals ?? []) remove();
    this.#removals = undefined;
    this.#keepWhileTyping.cancel();
    if (!this.#hasChanged) this.#keptTexts.forget();
    clearTimeout(this.#closeTimer);
  }

  edit(changes: Partial<ComposerTexts>): void {
    this.texts = { ...this.texts, ...changes };
    // A program that is killed has no time to ask or to keep anything.
    if (this.#hasChanged) this.#keepWhileTyping();
    else this.#keptTexts.forget();
    this.notifyListener();
  }

  readonly showCopies = (): void => {
    this.showsCopies = true;
    this.notifyListener();
  };

  async addFiles(files: readonly File[]): Promise<void> {
    if (!this.canAddFiles || files.length === 0) return;
    this.#isReadingFiles = true;
    this.notifyListener();
    const added = await Promise.all(files.map(fileToAttachment)).catch((error) => {
      this.#fail('mail.error.fallback', error);
      return [];
    });
    this.#isReadingFiles = false;
    this.#changeFiles(withAdded(this.attachments, added));
  }

  removeFile(attachment: MailComposerAttachment): void {
    if (!this.canRemoveFiles) return;
    this.#changeFiles(this.attachments.filter((each) => each !== attachment));
  }

  #changeFiles(attachments: readonly MailComposerAttachment[]): void {
    const { obstacle } = this;
    this.attachments = attachments;
    if (obstacle && !this.obstacle) this.failure = this.#warning;
    this.keep();
    this.notifyListener();
  }

  /** Those of the draft that are missing. What the user has typed stays, and so do the files that are there. */
  readonly loadFiles = async (): Promise<void> => {
    this.#isReadingFiles = true;
    this.failure = undefined;
    this.notifyListener();
    try {
      await this.#followStoredFiles();
      const loads = await Promise.allSettled(this.missingFiles.map(this.#loadFile));
      for (const load of loads) if (load.status === 'rejected') throw load.reason;
    } catch (error) {
      this.failure = { fallback: OBSTACLE_TEXTS.failed, error };
    }
    this.#isReadingFiles = false;
    this.failure ??= this.#warning;
    this.#hasMissedFiles = this.missingFiles.length > 0;
    this.notifyListener();
  };

  /** A file is known by its place in the draft, where another window may have put another one by now. */
  async #followStoredFiles(): Promise<void> {
    const { mailboxContextId, source } = this.#props;
    const stored = await this.#gateway.getMessage(mailboxContextId, source?.id ?? '');
    const content = draftContent(stored);
    if (content === this.#listedFrom) return;
    this.#listedFrom = content;
    const files = stored.attachments.map(storedAttachment);
    this.attachments = changeLikewise(files, { attachments: this.attachments, initial: this.#initialFiles });
    this.#initialFiles = files;
  }

  readonly #loadFile = async (file: MailComposerAttachment): Promise<void> => {
    const { mailboxContextId, source } = this.#props;
    const { missing } = file;
    if (!missing) return;
    const content = await this.#gateway.downloadAttachment(mailboxContextId, source?.id ?? '', missing);
    const loaded = await blobToAttachment(content, missing.filename, missing.contentType);
    Object.assign(file, loaded, { id: file.id, missing: undefined });
  };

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
    // A draft that has gone out can't be opened again.
    this.#mayBeSent = this.#props.mode !== 'edit-draft';
    this.keep();
    try {
      await this.#deliver();
    } catch (error) {
      this.activity = undefined;
      this.#mayBeSent &&= isAmbiguousDraftSendFailure(error);
      this.keep();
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
      this.#initialFiles = this.attachments;
      this.keep();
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
      // Without a version, the gateway would write over what another window has saved.
      if (version === undefined && draftContent(await getStored()) !== this.#stored)
        throw { status: DRAFT_CONFLICT, msg: t('mail.compose.draftChanged') };
      const draft = { ...this.#mail(), draftVersion: version };
      const answer = await this.#gateway.updateDraft(mailboxContextId, id, draft);
      this.#draft = { id: answer.id, version: answer.draftVersion };
    } catch (error) {
      // Told that the draft has changed, the user may decide that what is here is to be kept.
      if (isDraftConflict(error)) {
        const stored = await getStored().catch(() => undefined);
        if (stored) {
          this.#draft = draftOf(stored);
          this.#stored = draftContent(stored);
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
    return {
      text: body,
      html,
      attachments: this.attachments.map(({ id, size, missing, isLost, ...attachment }) => attachment),
    };
  }

  get #hasChanged(): boolean {
    return (
      hasComposerChanges(this.texts, this.#initialTexts) ||
      attachmentFingerprint(this.attachments) !== attachmentFingerprint(this.#initialFiles)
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
    if (this.#isDone || this.activity === 'sent') return;
    if (this.#hasChanged)
      this.#keptTexts.keep({
        texts: this.texts,
        stored: this.#stored,
        draft: this.#draft,
        files: { attachments: this.attachments, initial: this.#initialFiles },
        mayBeSent: this.#mayBeSent,
      });
    else this.#keptTexts.forget();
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
