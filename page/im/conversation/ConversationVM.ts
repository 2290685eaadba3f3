import { currentImRuntime } from '@/framework/im/currentImRuntime';
import type { HttpRequest } from '@/framework/rest/http';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import type { MessageContent } from '@/imClient/contents';
import {
  type Channel,
  type ChannelInfo,
  type ImConversation,
  lastSeqOf,
  type Message,
  type Subscriber,
} from '@/imClient/records';
import type { MessageWrap } from '../message/messageWrap';
import { isImReadAttentionAllowed } from '../services/readAttention';
import { type ConversationEnv, createPageConversationEnv } from './conversationEnv';
import { foldSessionPreviewOf } from './foldSessionPreview';
import { leftConversationsOf } from './leftConversations';
import { isMessageSelectable } from './list/displayRules';
import type { FoldSession } from './list/foldSession';
import { supportsFolding } from './list/layout';
import { messageKeyOf } from './list/messageOrder';
import type { RenderItem } from './list/renderItems';
import { Selection } from './list/selection';
import type { ListGeometry } from './listGeometry';
import { OpenConversation } from './openConversation';
import { buildMergeforwardContent, type MergeforwardKit } from './sending/mergeforward';
import { sendQueueOf } from './sending/sendQueue';

export interface ConversationOptions {
  /** False for an auxiliary view, such as the thread panel. */
  registerAsOpenConversation?: boolean;
  env?: ConversationEnv;
}

let nextMessageContainerSeq = 0;

/**
 * The view model of one open conversation. Its lists and their entries change in place, so that one more message
 * costs the same however many are loaded: a view compares `notifyRevision`, a row the `revision` of what it shows.
 */
export class ConversationVM extends ProviderListener {
  /** The limit for one attachment, and for all of one message together. */
  static readonly MAX_TOTAL_SIZE = 100 * 1024 * 1024;

  static get sendQueue() {
    return sendQueueOf(currentImRuntime());
  }

  static get foldSessionPreview() {
    return foldSessionPreviewOf(currentImRuntime());
  }

  readonly channel: Channel;
  readonly messageContainerId = `viewport-${nextMessageContainerSeq++}`;
  /** Called once the first page after mount is shown. */
  onFirstMessagesLoaded?: () => void;
  readonly #env: ConversationEnv;
  readonly #open: OpenConversation;
  /** The user comes back, and its messages are there. */
  readonly #isHeld: boolean;
  readonly #requestedSeq: number;
  readonly #selection = new Selection((key) => this.#open.timeline.loaded.byKey.get(key));
  #editOn = false;
  #currentHandlerType = 0;
  #currentReplyMessage?: Message;
  #selectMessage?: Message;

  constructor(channel: Channel, initLocateMessageSeq = 0, options: ConversationOptions = {}) {
    super();
    const { env = createPageConversationEnv(), registerAsOpenConversation = true } = options;
    this.channel = channel;
    this.#env = env;
    this.#requestedSeq = initLocateMessageSeq;
    const left = registerAsOpenConversation ? leftConversationsOf(env.im).find(channel) : undefined;
    const held = left?.reopenAt(initLocateMessageSeq) ? left : undefined;
    this.#open = held ?? new OpenConversation(channel, env, registerAsOpenConversation);
    this.#isHeld = held !== undefined;
  }

  /** The first page is on its way while the view is still being made. */
  askAhead(): void {
    if (!this.#isHeld) this.#open.askAhead(this.#requestedSeq);
  }

  override didMount(): void {
    const view = {
      notify: (afterRender?: () => void) => this.notifyListener(afterRender),
      beforePage: (messages: readonly MessageWrap[]) => this.#selection.tick(messages),
      onFirstPageShown: () => this.onFirstMessagesLoaded?.(),
    };
    this.#open.start(view, this.#requestedSeq);
  }

  override didUnMount(): void {
    this.#selection.clear();
    this.#open.stop();
  }

  // The conversation and its members

  get currentConversation(): ImConversation | undefined {
    return this.#env.im.conversationManager.findConversation(this.channel);
  }

  /** Of a group or thread. */
  get channelInfo(): ChannelInfo | undefined {
    return this.#open.members.channelInfo;
  }

  get subscribers(): readonly Subscriber[] {
    return this.#open.members.list;
  }

  /** Else somebody who isn't among them may be a member all the same. */
  get knowsAllSubscribers(): boolean {
    return this.#open.members.areAllKnown;
  }

  subscriberWithUID(uid: string): Subscriber | undefined {
    return this.subscribers.find((member) => member.uid === uid);
  }

  ensureSubscribersLoaded(timeoutMs = 3000): Promise<void> {
    return this.#open.members.whenKnown(timeoutMs);
  }

  conversationLastMessageSeq(): number {
    return lastSeqOf(this.currentConversation);
  }

  // The lists

  /** The loaded messages, also those that are not shown. */
  get messagesOfOrigin(): readonly MessageWrap[] {
    return this.#open.timeline.loaded.list;
  }

  /** What arrived while newer pages lie beyond the loaded ones. */
  get pendingMessages(): readonly MessageWrap[] {
    return this.#open.timeline.pending.list;
  }

  /** The shown messages, with markers and the typing row. */
  get messages(): readonly MessageWrap[] {
    return this.#layout.rows;
  }

  get renderItems(): readonly RenderItem[] {
    return this.#layout.items;
  }

  get lastMessage(): MessageWrap | undefined {
    return this.#open.lastMessage;
  }

  /** The view's own note, which the next view finds again when the user comes back. */
  get rowHeights(): Map<string, number> {
    return this.#open.rowHeights;
  }

  findMessageWithMessageID(messageID: string): MessageWrap | undefined {
    return this.#open.timeline.find((store) => store.byId.get(messageID));
  }

  findMessageWithClientMsgNo(clientMsgNo: string): MessageWrap | undefined {
    return this.#open.timeline.findShown((store) => store.byClientMsgNo.get(clientMsgNo));
  }

  findMessageWithMessageSeq(messageSeq: number): MessageWrap | undefined {
    return this.#open.timeline.findShown((store) => store.bySeq.get(messageSeq));
  }

  findMessageByStreamNo(streamNo: string): MessageWrap | undefined {
    return this.#open.timeline.findShown((store) => store.byStreamNo.get(streamNo));
  }

  /** Among the user's own messages only: every sender counts for themselves. */
  findMessageWithClientSeq(clientSeq: number): MessageWrap | undefined {
    const matches = (message: MessageWrap) => message.send && message.clientSeq === clientSeq;
    const queued = sendQueueOf(this.#env.im).get(this.channel.getChannelKey());
    return this.#open.timeline.find(({ list }) => list.findLast(matches)) ?? queued?.findLast(matches);
  }

  // Folded sessions of bot replies

  get supportsFolding(): boolean {
    return supportsFolding(this.channel);
  }

  /** The messages that directly follow a session; they are drawn as bubbles of their own. */
  readonly afterFoldSessionClientMsgNos = {
    has: (clientMsgNo: string): boolean => {
      const message = this.findMessageWithClientMsgNo(clientMsgNo);
      return !this.#layout.sessionOf(message) && this.#layout.sessionOf(message?.preMessage) !== undefined;
    },
  };

  findFoldSessionByMessageSeq(messageSeq: number): FoldSession | undefined {
    return this.#layout.sessionOf(this.findMessageWithMessageSeq(messageSeq));
  }

  setFoldSessionExpanded(sessionId: string, isExpanded: boolean, afterRender?: () => void): void {
    this.#setFoldState(sessionId, { isExpanded }, afterRender);
  }

  toggleFoldSession(sessionId: string): void {
    this.setFoldSessionExpanded(sessionId, !this.#layout.sessionWithId(sessionId)?.isExpanded);
  }

  highlightFoldSessionSummary(sessionId: string, afterRender?: () => void): void {
    this.#setFoldState(sessionId, { highlightSummary: true }, afterRender);
  }

  clearFoldSessionSummaryHighlight(sessionId: string): void {
    if (!this.#layout.sessionWithId(sessionId)?.highlightSummary) return;
    this.#setFoldState(sessionId, { highlightSummary: false });
  }

  clearFoldSessionAnimation(sessionId: string): void {
    if (!this.#layout.sessionWithId(sessionId)?.shouldAppear) return;
    this.#setFoldState(sessionId, { shouldMergeFlash: false, shouldAppear: false });
  }

  // Paging. A failed request rejects and leaves the list as it was; one that a later jump overtook just ends.

  get loading(): boolean {
    return this.#open.pager.loading;
  }

  /** The first page is on its way. What is written meanwhile stands alone. */
  get isOpening(): boolean {
    const { loading, hasPage } = this.#open.pager;
    return loading && !hasPage;
  }

  /** Rows show, but not yet those that were asked for or missed. */
  get isAwaited(): boolean {
    const { loading, isQuiet, hasPage } = this.#open.pager;
    return loading && !isQuiet && hasPage;
  }

  /** The list could not be loaded or brought up to date. It is tried again when there is reason for hope. */
  get loadFailed(): boolean {
    return this.#open.navigator.freshness.failed;
  }

  get loadFailure(): unknown {
    return this.#open.navigator.freshness.reason;
  }

  get pullupHasMore(): boolean {
    return this.#open.timeline.hasNewer;
  }

  get pulldownFinished(): boolean {
    return this.#open.pager.pulldownFinished;
  }

  get initLocateMessageSeq(): number {
    return this.#open.navigator.initLocateMessageSeq;
  }

  /** Without a sequence it opens where the user left off; with 0, at the end. */
  requestMessagesOfFirstPage(messageSeq?: number, onShown?: () => void): Promise<void> {
    return this.#open.navigator.openAt(messageSeq, onShown);
  }

  syncMessages(locateSeq = 0, onShown?: () => void, keepOffsetY = 0, remind = false): Promise<void> {
    return this.#open.navigator.loadAt({ messageSeq: locateSeq, offsetY: keepOffsetY }, remind, onShown);
  }

  /** The view goes to the message itself, in `onShown`. */
  requestMessagesAroundMessageSeq(messageSeq: number, onShown?: () => void): Promise<void> {
    return this.#open.navigator.loadAround(messageSeq, onShown);
  }

  pulldownMessages(): Promise<void> {
    return this.#open.pager.loadOlder();
  }

  pullupMessages(): Promise<void> {
    return this.#open.pager.loadNewer();
  }

  // Scrolling

  /** The message list asks before it is drawn for the first time. */
  goToOpening(geometry: ListGeometry): void {
    this.#open.navigator.goToOpening(geometry);
  }

  /** The message list hands in its geometry while it is mounted. Answers the removal. */
  attachGeometry(geometry: ListGeometry): () => void {
    return this.#open.navigator.attach(geometry);
  }

  get showScrollToBottomBtn(): boolean {
    return this.#open.isReadingOlder;
  }

  set showScrollToBottomBtn(show: boolean) {
    this.#open.setReadingOlder(show);
  }

  /** Whether the user has gone on reading while something that they sent wasn't in the list yet. Then it takes them nowhere. */
  get hasReadOn(): boolean {
    return this.#open.hasReadOn;
  }

  set hasReadOn(hasReadOn: boolean) {
    this.#open.hasReadOn = hasReadOn;
  }

  scrollToBottom(animated = false): void {
    this.#open.navigator.scrollToEnd(animated);
  }

  scrollToMessage(message: MessageWrap, offsetY = 0): void {
    this.#open.navigator.scrollToMessage(message, offsetY);
  }

  scrollToFoldSession(sessionId: string): void {
    const first = this.#layout.sessionWithId(sessionId)?.messages[0];
    if (first) this.scrollToMessage(first);
  }

  /** The button that goes to the latest message. */
  onDownArrow(): Promise<void> {
    return this.#open.goToLatest();
  }

  // Reading

  get unreadCount(): number {
    return this.#open.unread.count;
  }

  get orgUnreadCount(): number {
    return this.#open.unread.countAtMount;
  }

  get needSetUnread(): boolean {
    return this.#open.unread.needSetUnread;
  }

  /** The highest sequence that the user has seen. It only grows. */
  get browseToMessageSeq(): number {
    return this.#open.unread.position.seq;
  }

  set browseToMessageSeq(messageSeq: number) {
    this.#open.unread.position.see(this.#open.timeline.readThrough(messageSeq));
  }

  refreshNewMsgCount({ reconcileRead = false } = {}): Promise<void> {
    return this.#open.unread.recount(reconcileRead);
  }

  /** False while a host that embeds the page forbids it, and while messages may be missing among those that show. */
  get mayRecordReading(): boolean {
    return isImReadAttentionAllowed(this.#env.readGate) && this.#open.navigator.showsAllBefore;
  }

  /** The list is in view, with or without the focus. True when it has to be drawn before anything there counts as seen. */
  lookAtList(wasOutOfSight: boolean): boolean {
    return this.#open.navigator.look(wasOutOfSight);
  }

  /** Counts as read what the list shows now. The view calls it only while the user can really see the list. */
  markVisibleAsRead(): Promise<void> {
    return this.#open.markVisibleAsRead();
  }

  /** Stores the unread count on the service, if it needs to be. */
  markUnread(options?: Pick<HttpRequest, 'keepalive'>): void {
    this.#open.unread.markUnread(options);
  }

  releaseOpenConversationOwnership(): void {
    this.#open.slot?.release();
  }

  // Sending and removing

  /** Resolves once the message shows as waiting, also offline. Rejects with "group disbanded". */
  sendMessage(content: MessageContent, channel = this.channel): Promise<Message> {
    return this.#open.dispatcher.send(content, channel, this.subscribers);
  }

  /** Sends a failed message anew. It leaves the list only once its successor is on its way. */
  resendMessage(message: Message): Promise<Message> {
    return this.#open.resend(message);
  }

  fillOrder(message: MessageWrap): void {
    this.#open.timeline.fillOrder(message);
  }

  addSendMessageToQueue({ message }: MessageWrap): void {
    this.#open.dispatcher.enqueue(message);
  }

  revokeMessage(message: Message): Promise<void> {
    return this.#open.dispatcher.revoke(message);
  }

  editMessage(messageID: string, messageSeq: number, channelID: string, channelType: number, contentJson: string) {
    return this.#env.conversationProvider.editMessage(messageID, messageSeq, channelID, channelType, contentJson);
  }

  async deleteMessages(messages: readonly Message[]): Promise<void> {
    // The service knows nothing of those that haven't got out.
    const stored = messages.filter(({ messageSeq }) => messageSeq > 0);
    try {
      if (stored.length > 0) await this.#env.conversationProvider.deleteMessages(stored);
    } catch (failure) {
      console.error('Failed to delete messages remotely:', failure);
      throw failure;
    }
    this.#open.deleteLocally(messages);
  }

  async deleteMessagesFromLocal(messages: readonly Message[]): Promise<void> {
    this.#open.deleteLocally(messages);
  }

  buildMergeforwardContent<Content>(messages: readonly MessageWrap[], kit: MergeforwardKit<Content>): Content {
    return buildMergeforwardContent(this.channel.channelType, messages, kit);
  }

  // Selection and the composer's target

  /** Multi-select mode. */
  get editOn(): boolean {
    return this.#editOn;
  }

  set editOn(editOn: boolean) {
    this.#editOn = editOn;
    this.notifyListener();
  }

  checkedMessage(message: Message | MessageWrap, checked: boolean): void {
    const shown = this.#open.timeline.findShown((store) => store.byKey.get(messageKeyOf(message)));
    if (!shown || (checked && !isMessageSelectable(shown))) return;
    this.#selection.set(shown, checked);
    this.notifyListener();
  }

  getCheckedMessages(): MessageWrap[] {
    return this.#selection.messages;
  }

  unCheckAllMessages(): void {
    if (this.#selection.clear()) this.notifyListener();
  }

  /** The message that a context action is for. */
  get selectMessage(): Message | undefined {
    return this.#selectMessage;
  }

  set selectMessage(message: Message | undefined) {
    this.#selectMessage = message;
    this.notifyListener();
  }

  get currentReplyMessage(): Message | undefined {
    return this.#currentReplyMessage;
  }

  set currentReplyMessage(message: Message | undefined) {
    this.#currentReplyMessage = message;
    this.notifyListener();
  }

  /** What the composer does with `currentReplyMessage`; the values are the view's. */
  get currentHandlerType(): number {
    return this.#currentHandlerType;
  }

  set currentHandlerType(handlerType: number) {
    this.#currentHandlerType = handlerType;
    this.notifyListener();
  }

  get #layout() {
    return this.#open.timeline.layout;
  }

  #setFoldState(sessionId: string, state: Parameters<FoldSession['set']>[0], afterRender?: () => void): void {
    const session = this.#layout.sessionWithId(sessionId);
    if (!session) return;
    session.set(state);
    this.notifyListener(afterRender);
  }
}
