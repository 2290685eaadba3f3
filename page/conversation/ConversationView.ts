import { subscribeBus } from '@/framework/app/bus';
import { ZERuv } from '@/framework/app/ZERuv';
import { beginDeed } from '@/framework/controls/deed';
import { isShutOutOfCurrentImChannel } from '@/framework/im/currentImChannels';
import { currentImRuntime } from '@/framework/im/currentImRuntime';
import type { Place, UnfinishedWork } from '@/framework/leaving/places';
import type { WebhookIssuePreviewParam } from '@/framework/registry/slots';
import { isForbidden } from '@/framework/rest/normalizeApiError';
import { t } from '@/framework/text/i18n';
import type { ConversationVM } from '@/im/conversation/ConversationVM';
import type { MessageWrap } from '@/im/message/messageWrap';
import { isConversationDisbanded } from '@/imClient/cache/groupDisband';
import { owningGroupOf } from '@/imClient/channelIds';
import { type MessageContent, textOf } from '@/imClient/contents';
import type { Channel, Message } from '@/imClient/records';
import type { MenuRequest } from '@/messages/contracts';
import { forwardMessage } from './actions/forward';
import { Menus } from './actions/Menus';
import { keepReply, messageOfReference, parkReply, reply, replyAgain, resumeReply } from './actions/reply';
import { beginSelection, endSelection } from './actions/selection';
import { ComposerLink } from './ComposerLink';
import type { ConversationHandle, FileMessageReference } from './ConversationHandle';
import { ledgerOf } from './composer/attempts/attemptLedger';
import { isThere } from './composer/parts/standIn';
import { type AttachmentSource, type ChatComposerContext, HandlerType } from './contracts';
import type { ConversationProps } from './conversationProps';
import { ComposerDraft } from './drafts/ComposerDraft';
import { DraftSync } from './drafts/DraftSync';
import { applyInitialCompose } from './drafts/initialCompose';
import { Highlights } from './list/Highlights';
import { locateMessage } from './list/locateMessage';
import { VirtualGeometry } from './list/VirtualGeometry';
import { takeMainRole } from './mainRole';
import { composeRecoveryKey } from './recovery/composeKey';
import { keepFiles, restoreKeptFiles } from './recovery/keptFiles';
import { canReedit, reeditRevokedMessage } from './reedit/restoreBlocks';
import { addPendingAttachments } from './sending/pendingFiles';
import { SendRefusal } from './sending/sendFailure';
import { resendMessage, sendMessage } from './sending/sendMessage';

/** What cells, toolbars and the host can do with an open conversation. It only puts the parts together. */
export class ConversationView implements ConversationHandle {
  readonly vm: ConversationVM;
  /** Under it lies what outlives the view: parked reply, recovered content and the state of the draft. */
  readonly key: string;
  readonly geometry: VirtualGeometry;
  readonly draft: ComposerDraft;
  readonly composer = new ComposerLink();
  readonly highlights = new Highlights();
  readonly menus = new Menus(this);
  /** The host's properties as they were drawn last. */
  props: ConversationProps;
  /** What was sent needs only the page, and is guarded with it (`sentFiles`). */
  readonly #attachments: UnfinishedWork = {
    name: 'base.leaving.files',
    isUnfinished: () => this.getPendingAttachments().length > 0,
    ask: (leave) => ({
      title: t('base.chatPage.unsentAttachmentTitle'),
      content: t('base.chatPage.unsentAttachmentContent'),
      okText: t('base.chatPage.continueSwitch'),
      onOk: leave,
    }),
    keep: () => keepFiles(this.key, this.getPendingAttachments().filter(isThere)),
  };
  readonly #consumedComposeIds = new Set<string>();
  #isMounted = false;

  constructor(vm: ConversationVM, props: ConversationProps) {
    this.vm = vm;
    this.props = props;
    this.key = composeRecoveryKey(vm.channel);
    this.geometry = new VirtualGeometry(vm);
    // The service has one record of a person's chat for all spaces, so the writes of all go through one queue.
    const sync = new DraftSync(vm.channel.getChannelKey(), vm, this.geometry);
    this.draft = new ComposerDraft(this.key, sync, this.composer, vm, () => this.#onSent());
  }

  // Life

  /** Answers how to unmount. */
  mount(place: Place): () => void {
    const { vm } = this;
    // The event also comes when the page stays after all, so nothing is given up here.
    const onPageEnd = () => this.#tellService({ keepalive: true });
    window.addEventListener('beforeunload', onPageEnd);
    const stopListening = subscribeBus('vz:exit-multiple-mode', () => endSelection(vm));
    const stopKeepingReply = keepReply(this.key, vm);
    const stopWatchingDraft = this.draft.watch();
    const releaseFiles = place.hold(this.#attachments);
    const stopFollowingSends = this.#followSends();
    const leaveMainRole = this.props.isAuxiliary ? undefined : takeMainRole(vm.channel);
    this.#isMounted = true;
    return () => {
      this.#isMounted = false;
      window.removeEventListener('beforeunload', onPageEnd);
      stopListening();
      stopKeepingReply();
      stopWatchingDraft();
      releaseFiles();
      stopFollowingSends();
      this.highlights.stop();
      parkReply(this.key, vm, Boolean(this.composer.last?.text().trim()));
      this.#tellService();
      leaveMainRole?.();
      vm.releaseOpenConversationOwnership();
    };
  }

  /** Recovered content comes back right after this, into the draft and under the reply that are there by then. */
  readonly connectComposer = (composer: ChatComposerContext): void => {
    if (composer === this.composer.last) return;
    const draft = this.draft.toRestore();
    resumeReply(this.key, this.vm, draft !== '');
    this.composer.connect(composer, draft);
    // Without a database nothing was kept either.
    restoreKeptFiles(this.key, composer).catch(() => {});
    queueMicrotask(() => this.consumeInitialCompose());
  };

  async consumeInitialCompose(): Promise<void> {
    const [request, composer] = [this.props.initialCompose, this.composer.live];
    if (!request || !composer || this.#consumedComposeIds.has(request.requestId)) return;
    const { requestId } = request;
    this.#consumedComposeIds.add(requestId);
    const outcome = await applyInitialCompose(
      request,
      composer,
      (text) => this.restoreDraft(text),
      () => this.props.initialCompose?.requestId === requestId,
    );
    if (outcome) this.props.onInitialComposeStateChange?.(requestId, outcome.state, outcome.reason);
  }

  focusComposer(): void {
    this.composer.focus();
  }

  channel(): Channel {
    return this.vm.channel;
  }

  /** Why the user can't write here any more. Then there is no composer, and nothing may offer to write into it. */
  get closure(): string | undefined {
    const { channel, loadFailed, loadFailure } = this.vm;
    if (isConversationDisbanded(currentImRuntime(), channel)) return t('base.conversation.disband.inputNotice');
    // Whichever is refused first, the messages or the members.
    const isRefused = loadFailed && isForbidden(loadFailure) && owningGroupOf(channel) !== undefined;
    return isRefused || isShutOutOfCurrentImChannel(channel) ? t('base.messageBase.error.removedFromGroup') : undefined;
  }

  // The list

  readonly onUserScroll = (): void => {
    this.menus.hide();
    if (!this.geometry.hasResizedInScroll) this.#noteReadingOn();
  };

  locateMessage(messageSeq: number, onMissing?: () => void): Promise<void> {
    this.composer.collapse();
    this.#noteReadingOn();
    return this.load(locateMessage(this.vm, this.geometry, messageSeq, onMissing));
  }

  /** For a page that the user asked for. Its failure is told once: by the list's notice, else by a toast. */
  async load(request: Promise<void>): Promise<void> {
    const complain = beginDeed('base.conversationListWithCategory.loadFailed');
    await request.catch(() => this.vm.loadFailed || complain());
  }

  forceStandaloneMessage({ messageSeq, clientMsgNo }: Message): boolean {
    const { vm } = this;
    return vm.findFoldSessionByMessageSeq(messageSeq) !== undefined || vm.afterFoldSessionClientMsgNos.has(clientMsgNo);
  }

  // Multi-select

  editOn(): boolean {
    return this.vm.editOn;
  }

  setEditOn(on: boolean): void {
    if (on) beginSelection(this.vm);
    else endSelection(this.vm);
  }

  checkeMessage(message: Message, checked: boolean): void {
    this.vm.checkedMessage(message, checked);
  }

  getCheckedMessageCount(): number {
    return this.vm.getCheckedMessages().length;
  }

  clearCheckedMessages(): void {
    this.vm.unCheckAllMessages();
  }

  // Menus and people

  showContextMenus({ message }: MessageWrap, request: MenuRequest): void {
    this.menus.showForMessage(message, request);
  }

  isContextMenuOpen(message: Message): boolean {
    return this.menus.message === message;
  }

  getCachedSelectedText(): string | undefined {
    return this.menus.selectedText;
  }

  isAmongSelected(): boolean {
    return this.menus.isAmongSelected;
  }

  onTapAvatar(uid: string, request: MenuRequest): void {
    this.menus.showForSender(uid, request);
  }

  showUser(uid: string): void {
    const { channel } = this.vm;
    const vercode = textOf(this.vm.subscriberWithUID(uid)?.orgData?.vercode) || undefined;
    ZERuv.shared.baseContext?.showUserInfo(uid, owningGroupOf(channel) && channel, vercode);
  }

  // Acting on messages

  async sendMessage(content: MessageContent, channel?: Channel): Promise<Message> {
    this.vm.hasReadOn = false;
    const message = await sendMessage(this.vm, content, channel);
    if (this.vm.channel.isEqual(message.channel)) this.#onSent();
    return message;
  }

  async resendMessage(message: Message): Promise<Message> {
    // The button that was pressed goes with its row.
    this.composer.focus();
    this.vm.hasReadOn = false;
    const complain = beginDeed('base.conversation.message.sendFailed', message.clientMsgNo);
    const successor = await resendMessage(this.vm, message).catch((failure) => {
      complain(failure instanceof SendRefusal && failure.msg);
      throw failure;
    });
    this.#onSent();
    return successor;
  }

  reply(message: Message, handlerType: number): void {
    reply(this.vm, this.composer, message, handlerType);
  }

  replyToMessageId(messageID: string): void {
    const loaded = this.vm.findMessageWithMessageID(messageID);
    if (loaded) this.reply(loaded.message, HandlerType.reply);
  }

  replyToFileMessage(reference: FileMessageReference): void {
    this.reply(messageOfReference(this.vm, reference), HandlerType.reply);
  }

  fowardMessageUI(message: Message): void {
    forwardMessage(this.vm, message);
  }

  revokeMessage(message: Message): Promise<void> {
    // The message that has the focus is about to go.
    this.composer.focus();
    return this.vm.revokeMessage(message);
  }

  deleteMessages(messages: Message[]): Promise<void> {
    return this.vm.deleteMessages(messages);
  }

  canReeditRevokedMessage(message: MessageWrap): boolean {
    return !this.closure && canReedit(message);
  }

  reeditRevokedMessage(message: MessageWrap): Promise<void> {
    replyAgain(this.vm, this.composer, message.message);
    return reeditRevokedMessage(message, this.composer.live);
  }

  // The composer

  messageInputContext(): ChatComposerContext | undefined {
    return this.composer.live;
  }

  insertText(text: string): void {
    this.composer.insertText(text);
  }

  restoreDraft(text: string): void {
    this.composer.restoreDraft(text);
    if (text) this.composer.focus();
    this.draft.onEdit();
  }

  getPendingAttachments(): File[] {
    return this.composer.live?.getAttachmentFiles() ?? [];
  }

  async addPendingAttachments(files: File[], source?: AttachmentSource): Promise<string | undefined> {
    const composer = this.composer.live;
    composer?.focus();
    return composer ? addPendingAttachments(composer, files, source) : this.closure;
  }

  // The host's panels. Without one, a cell finds its own way.

  get openThreadPanel(): ((threadChannelId: string, threadName: string) => void) | undefined {
    return this.props.onOpenThreadPanel;
  }

  get openWebhookPreview(): ((target: WebhookIssuePreviewParam) => void) | undefined {
    return this.props.onOpenWebhookPreview;
  }

  getActivePreviewMessageId(): string | undefined {
    return this.props.activePreviewMessageId;
  }

  #tellService(options?: { keepalive: boolean }): void {
    this.vm.markUnread(options);
    void this.draft.tellAll(options);
  }

  /** A new send leads to the end, until the user scrolls. Answers how to stop. */
  #followSends(): () => void {
    const attempts = ledgerOf(this.key);
    let before = attempts.pending.length;
    this.#noteReadingOn();
    return attempts.addListener(() => {
      const { length } = attempts.pending;
      if (length > before) this.vm.hasReadOn = false;
      before = length;
    });
  }

  /** A text is in the list at once, wherever it was written. Files, and what waits for them, can take a while. */
  #noteReadingOn(): void {
    this.vm.hasReadOn = ledgerOf(this.key).pending.some(({ attachments }) => attachments.length > 0);
  }

  #onSent(): void {
    if (!this.#isMounted) return;
    // Written while reading far back, it lies beyond the loaded pages, or beyond the one that is still to come.
    const liesBeyond = this.vm.pullupHasMore || this.vm.loading;
    if (liesBeyond && !this.vm.hasReadOn) void this.load(this.vm.onDownArrow());
    // What is sent from now on leads to the end, also what is forwarded.
    if (ledgerOf(this.key).pending.length === 0) this.vm.hasReadOn = false;
    this.props.onMessageSent?.();
  }
}
