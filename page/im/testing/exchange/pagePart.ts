// One page as the exchange plays it: all that holds and changes messages, and no views. It is a program of its own, so
// that every page has its own modules. The exchange sees only plain values of it.

import { CONTENT_CLASSES } from '@/base/contents';
import { onCommand } from '@/base/listeners/commands';
import { hideChat, markAsRead } from '@/chat/list/rowActions';
import { getCurrentImConversationStore } from '@/chat/store/conversationStore';
import { applyImSpaceContext } from '@/chat/store/spaceContext';
import { clearChannelSettingMessages } from '@/contacts/operations/leave';
import { ZERuv } from '@/framework/app/ZERuv';
import { currentImRuntime } from '@/framework/im/currentImRuntime';
import { ConversationVM } from '@/im/conversation/ConversationVM';
import { isMessageSelectable } from '@/im/conversation/list/displayRules';
import { UnsentStore } from '@/im/conversation/sending/unsentStore';
import { type MountedConversation, mountConversation, shownTextOf } from '@/im/conversation/testing/mountConversation';
import type { Random } from '@/im/conversation/testing/seededRandom';
import { Convert } from '@/im/convert/convert';
import { patchSdkDecodeForExternalFields } from '@/im/convert/senderSpace';
import type { ServerConversation } from '@/im/convert/serverRecords';
import { MessageWrap } from '@/im/message/messageWrap';
import type { ConversationWrap } from '@/im/model/conversationWrap';
import { pageScope } from '@/im/model/imScope';
import { isFromOtherSpace, spaceIdOfMessage, unreadInSpace } from '@/im/model/spaceRules';
import { MessageReactionService } from '@/im/reactions/messageReactionService';
import { ForwardService } from '@/im/services/forwardService';
import { applyUnreadConversationUpdate, getBrowserUnreadConversationSync } from '@/im/services/unreadConversationSync';
import { DataSourceModule } from '@/im/sources/DataSourceModule';
import { CHANNEL_TYPE_PERSON } from '@/imClient/channelIds';
import { isSystemContentType } from '@/imClient/contentRegistry';
import { BuiltInContentType, type MessageContent, PlainTextContent, UploadContent } from '@/imClient/contents';
import { DeviceFlag, type WireMessage } from '@/imClient/frames';
import { TaskStatus } from '@/imClient/messageTask';
import { Channel, lastSeqOf, type Message, MessageStatus } from '@/imClient/records';
import { getEffectiveContent } from '@/messages/cards/forwarding';
import { FileContent } from '@/messages/files/fileContent';
import { mergeforwardKit } from '@/messages/forward/mergeforwardKit';
import { ImageContent } from '@/messages/images/imageContent';
import { Card } from '@/messages/invitations/cardContent';
import { LottieSticker } from '@/messages/stickers/stickerContent';
import { createRichTextContent, makeTextBlock } from '@/messages/text/richTextContent';

export interface PageOptions {
  uid: string;
  token: string;
  spaceId: string;
  random: Random;
  /** Each text of an exchange is there once. */
  newText(): string;
  /** Whom this one can write to. */
  others: string[];
  /** The user has no other window. */
  isAlone(): boolean;
}

/**
 * Follows from what `openPage` returns, so a member added there is part of the type at once.
 */
export type Page = ReturnType<typeof openPage>;

/**
 * It takes both values to tell one chat from another, as `goBack` does when it compares visits
 * with the list.
 */
interface Where {
  id: string;
  type: number;
}

export interface Written {
  clientMsgNo: string;
  channelKey: string;
  /** A page that ends takes the local file along. */
  isUpload: boolean;
}

/**
 * Sets up the runtime, connects, and returns the functions by which the exchange plays and
 * inspects the page. Content types, data sources, the address callback and the listeners are in
 * place before `im.connect()`, so nothing arrives that they would miss. The state lies partly in
 * this closure and partly in what the imported modules share, so a second call among the same
 * modules would meet the first one's login and space.
 */
export function openPage({ uid, token, spaceId, random, newText, others, isAlone }: PageOptions) {
  const { apiClient, loginInfo } = ZERuv;
  apiClient.config.apiURL = 'http://zuno.test/v1/';
  // This callback and the next read their value when they are called, so a changed token or space
  // needs no new setup.
  apiClient.config.tokenCallback = () => loginInfo.token;
  apiClient.config.spaceIdCallback = () => ZERuv.shared.currentSpaceId;
  Object.assign(loginInfo, { uid, token });
  ZERuv.shared.currentSpaceId = spaceId;

  const im = currentImRuntime();
  Object.assign(im.config, { uid, token, deviceFlag: DeviceFlag.browser });
  patchSdkDecodeForExternalFields();
  for (const [type, create] of CONTENT_CLASSES) im.registerMessageContent(type, create);
  new DataSourceModule().init();
  im.config.provider.connectAddrCallback = (deliver) => deliver('ws://zuno.test/ws');
  im.chatManager.addCommandListener(onCommand);
  // When an upload fails or is cancelled, its message in the send queue is marked as failed, which
  // is the status that `retry` looks for. A message that has left the queue is left alone.
  im.taskManager.addListener(({ status, message }) => {
    if (status !== TaskStatus.failed && status !== TaskStatus.cancelled) return;
    const queued = ConversationVM.sendQueue.find(message.clientMsgNo);
    if (!queued) return;
    queued.status = MessageStatus.failed;
    ZERuv.mittBus.emit('task-upload-failed', { channelKey: message.channel.getChannelKey() });
  });
  getBrowserUnreadConversationSync().subscribe((update) => applyUnreadConversationUpdate(update));
  const unsent = new UnsentStore(pageScope);
  unsent.start();
  const store = getCurrentImConversationStore();
  store.retain();
  im.connect();

  // This array and `replaced` are handed out as they are, not as copies. They must be added to in
  // place, or the exchange would go on reading an old one.
  const written: Written[] = [];
  /** The messages that won’t be stored any more: failed ones that were sent anew, and what a sign-out has ended. */
  const replaced: string[] = [];
  // Only `open` and `close` set it, and it may change during any `await`. A step that goes on
  // after one should keep what it needs in a constant, as `remove` does.
  let chat: MountedConversation | undefined;
  /** The latest comes last. */
  const visited: Where[] = [];
  /** The user is looking at the open chat. */
  let isAttended = true;
  // Set by a look that found the user away, so that the first look after the return can be told
  // from the later ones.
  let wasOutOfSight = false;
  /** The reminders that the user has seen. Each is told once. */
  const finished = new Set<number>();

  // Called once the sending call has given a message back, so one whose call rejects is not in
  // `written`.
  function note(message: Message): void {
    const { clientMsgNo, channel, content } = message;
    written.push({ clientMsgNo, channelKey: channel.getChannelKey(), isUpload: content instanceof UploadContent });
  }

  // Chats

  function open({ id, type }: Where, locateSeq = 0): void {
    // The former chat has to be closed before `chat` points to the new one, since `close` works on
    // whatever `chat` holds.
    close();
    visited.push({ id, type });
    const channel = new Channel(id, type);
    const opened = mountConversation(channel, locateSeq, {});
    ZERuv.shared.openChannel = channel;
    chat = opened;
    opened.vm.markUnread();
    // Gathers a burst of changes into one look. The first change clears the flag and plans a look
    // 16 ms later, and those that follow within that time find it cleared and return. Ten changes
    // in 5 ms thus lead to one look. The comparison with `opened` keeps a timer that outlives its
    // chat from looking at the next one.
    let isDrawn = true;
    opened.vm.addListener(() => {
      if (!isDrawn) return;
      isDrawn = false;
      setTimeout(() => {
        isDrawn = true;
        if (chat === opened) look();
      }, 16);
    });
  }

  /** What the view does after each drawing and each scroll. */
  function look(): void {
    if (!chat) return;
    const { vm, list } = chat;
    // No view is there to keep this up to date, so it is worked out at each look: the button shows
    // if later pages are still to be loaded or the list isn't at its end.
    vm.showScrollToBottomBtn = vm.pullupHasMore || list.distanceToEnd() > 0;
    // True for a single look. Away, `look` sets `wasOutOfSight`; the first look with the user back
    // finds it set and clears it, so the second one gets false again. Both lines must come before
    // the early return, or the time away would go unnoticed.
    const hasReturned = wasOutOfSight && isAttended;
    wasOutOfSight = !isAttended;
    if (!isAttended || vm.lookAtList(hasReturned)) return;
    void vm.markVisibleAsRead();
    // Reminders that are neither done nor told yet. Those whose message is out of view are left
    // for a later look.
    const left = vm.currentConversation?.reminders.filter(({ reminderID, done }) => !done && !finished.has(reminderID));
    const inView = new Set(list.visibleMessages().map(({ messageSeq }) => messageSeq));
    const ids = (left ?? []).flatMap(({ reminderID, messageSeq }) => (inView.has(messageSeq) ? reminderID : []));
    // Noted before the call is made, so that another look during it doesn't tell the same ones
    // again. A call that fails isn't repeated either.
    for (const id of ids) finished.add(id);
    im.reminderManager.done(ids).catch(() => {});
  }

  // Looks even if there is no row to scroll to.
  function scroll(): void {
    const row = random.pick(chat?.shown() ?? []);
    if (row) chat?.list.scrollToMessage(row, 0);
    look();
  }

  // Does nothing if no chat is open, so callers needn't check. `markUnread` comes first, while the
  // chat is still mounted.
  function close(options?: { keepalive: boolean }): void {
    chat?.vm.markUnread(options);
    chat?.close();
    chat = undefined;
  }

  const somebody = (): Where => ({ id: random.pick(others) ?? '', type: CHANNEL_TYPE_PERSON });

  const listed = (): Where[] =>
    store.conversations.map(({ channel }) => ({ id: channel.channelID, type: channel.channelType }));

  // Writing

  const makeText = () => new PlainTextContent(newText());
  // The `1 +` keeps a file from being empty.
  const makeFile = (name: string, type: string) => new File([newText().repeat(1 + random.below(200))], name, { type });

  // The weights needn't add up to 100; here they come to 91, of which plain text has 60. A maker
  // may give undefined, as when there is nothing to quote, and then `write` sends nothing.
  const KINDS: [weight: number, make: () => MessageContent | undefined][] = [
    [60, makeText],
    [3, () => Object.assign(makeText(), { mention: { uids: ['ann'] } })],
    [8, makeReply],
    [5, () => createRichTextContent([makeTextBlock(newText()), { type: 'image', url: '/file/none.png' }])],
    [4, () => new ImageContent(makeFile(`${newText()}.png`, 'image/png'), 'data:,', 30, 20)],
    [4, () => new FileContent(makeFile('notes.txt', 'text/plain'), `${newText()}.txt`, 'txt', 4)],
    [2, () => Object.assign(new Card(), { uid: 'bo', name: newText() })],
    [2, () => Object.assign(new LottieSticker(), { url: newText() })],
    [3, makeHistory],
  ];

  // Leaves out the system notices, so that no step replies to one, edits it or forwards it.
  const isWritten = ({ contentType }: MessageWrap) => !isSystemContentType(contentType);
  // Counts back from the newest written message: a draw of 0 gives `at(-1)`, the last one, and a
  // draw of 7 gives `at(-8)`. In a chat of five messages the latter is undefined, so each caller
  // has to do without a message at times.
  const chosen = () =>
    chat
      ?.shown()
      .filter(isWritten)
      .at(-1 - random.below(12));

  function makeReply(): MessageContent | undefined {
    const quoted = chosen()?.message;
    // A message that has no ID yet can't be quoted.
    if (!quoted?.messageID) return undefined;
    const { messageID, messageSeq, fromUID } = quoted;
    return Object.assign(makeText(), {
      reply: { messageID, messageSeq, fromUID, fromName: fromUID, content: getEffectiveContent(quoted) },
    });
  }

  // Bundles up to three of the latest written messages. Unsent ones, whose `messageSeq` is 0, and
  // revoked ones are left out before the three are taken, so they don't use up a place.
  function makeHistory(): MessageContent | undefined {
    const messages =
      chat?.shown().filter((message) => isWritten(message) && message.messageSeq > 0 && !message.revoke) ?? [];
    return messages.length > 0 ? chat?.vm.buildMergeforwardContent(messages.slice(-3), mergeforwardKit) : undefined;
  }

  async function write(): Promise<void> {
    const content = random.weighted(KINDS)?.();
    if (chat && content) note(await chat.vm.sendMessage(content));
  }

  // Sends to one chat of the list and to a second that is drawn from the list or from `others`. An
  // empty list gives no target, which `flatMap` drops, and both draws may fall on the same chat.
  // The message must be stored already.
  async function forward(): Promise<void> {
    const message = chosen();
    const targets = [random.pick(listed()), random.chance(0.5) ? somebody() : random.pick(listed())].flatMap((to) =>
      to ? new Channel(to.id, to.type) : [],
    );
    if (!message?.messageSeq || !isMessageSelectable(message.message)) return;
    await ForwardService.send(targets, () => getEffectiveContent(message.message), {
      spaceId: ZERuv.shared.currentSpaceId,
      messageMode: 'parallel',
      onSent: note,
    });
  }

  // Only those of the open chat, since `retry` sends them through its view model. The `failed`
  // that the page returns goes through the send queue of all chats instead.
  const failed = () => chat?.shown().filter(({ status }) => status === MessageStatus.failed) ?? [];

  async function retry(): Promise<void> {
    const message = random.pick(failed());
    if (!message || !chat) return;
    const task = im.taskManager.taskMap.get(message.clientMsgNo);
    // If the upload's task is still there, half of the tries restart it. The message then keeps
    // its `clientMsgNo`, so there is nothing to note. Otherwise a successor is sent with a number
    // of its own, and the old number goes to `replaced` once that call has succeeded.
    if (task && random.chance(0.5)) return void task.restart();
    const successor = await chat.vm.resendMessage(message.message);
    replaced.push(message.clientMsgNo);
    note(successor);
  }

  // A count and not a flag, since a second deletion may begin while the first is still being
  // tried. `isDeleting` holds until the last one is done.
  let deletions = 0;

  /** Another window would hear nothing of it, so there is none until it is done. The user tries again until then. */
  async function insistAlone(deletion: () => Promise<unknown>): Promise<void> {
    if (!isAlone()) return;
    deletions++;
    const pause = () => new Promise((resolve) => setTimeout(resolve, 1000));
    // Each rejection leads to another attempt a second later, without limit, so the awaited
    // promise settles only when a deletion has gone through.
    const attempt = (): Promise<unknown> => deletion().catch(() => pause().then(attempt));
    await attempt();
    deletions--;
  }

  /** What the user deletes they have seen. */
  async function remove(message: Message): Promise<void> {
    // Kept in a constant, so that later attempts go to the same chat even if the user has opened
    // another meanwhile. With `browseToMessageSeq` at 40, message 40 can be deleted and message 41
    // is left alone.
    const vm = chat?.vm;
    if (vm && message.messageSeq <= vm.browseToMessageSeq) await insistAlone(() => vm.deleteMessages([message]));
  }

  async function clearHistory(): Promise<void> {
    // The channel is kept for the same reason: attempts go on after the chat is closed.
    const channel = chat?.vm.channel;
    if (channel) await insistAlone(() => clearChannelSettingMessages(channel));
  }

  /** A step that is taken on one of the newest stored messages. */
  const onStored = (act: (message: Message) => unknown) => () => {
    // Does nothing if the draw finds no message or one that isn't stored yet. What `act` returns
    // is passed on, so the step lasts as long as the work does.
    const message = chosen();
    return message?.messageSeq ? act(message.message) : undefined;
  };

  // Does nothing while the list is empty.
  const onListed = (act: (row: ConversationWrap) => unknown) => () => {
    const row = random.pick(store.conversations);
    return row && act(row);
  };

  /** Mostly a page or two before the end, where paging meets the live messages. */
  function someSeq(): number {
    // With a last message of 200, a draw of 69 gives 131. With a last message of 30, a draw of 50
    // would give -20, which is raised to 1, the lowest number a stored message has.
    const lastSeq = chat?.vm.lastMessage?.messageSeq ?? 1;
    return Math.max(1, lastSeq - random.below(random.chance(0.7) ? 70 : lastSeq));
  }

  // The weights come to 116, of which writing has 32. Each step reads `chat` only when it is
  // taken, and those that need an open chat do nothing without one. A promise that a step returns
  // is what `step` waits for, so a step that should be awaited must return its promise.
  const STEPS: [weight: number, step: () => unknown][] = [
    [32, write],
    [4, forward],
    [4, retry],
    [1, () => im.connect()],
    [6, () => chat?.vm.pulldownMessages()],
    [14, () => chat?.vm.pullupHasMore && chat.vm.pullupMessages()],
    [3, () => chat?.vm.requestMessagesAroundMessageSeq(someSeq())],
    [1, () => chat?.vm.syncMessages(someSeq())],
    [3, () => chat?.vm.onDownArrow()],
    [3, () => chat?.list.scrollToEnd(false)],
    [4, scroll],
    [4, () => chat?.vm.markVisibleAsRead()],
    [
      3,
      () => {
        // Only turns the flag. `wasOutOfSight` follows at the next look, so going away and coming
        // back with no look in between passes unnoticed.
        isAttended = !isAttended;
      },
    ],
    [4, () => openSome()],
    [8, goBack],
    [1, () => openSome(true)],
    [2, () => open(somebody())],
    [1, () => close()],
    [1, () => store.refresh({ reload: random.chance(0.5) })],
    [1, onListed(markAsRead)],
    [1, onListed(({ channel }) => hideChat(channel))],
    [3, onStored((message) => chat?.vm.revokeMessage(message))],
    [1, onStored(remove)],
    [1, clearHistory],
    [
      5,
      onStored(({ messageID, messageSeq, channel: { channelID, channelType } }) => {
        // The new content is plain text whatever the message was before, so an edited picture is
        // compared as text.
        const edited = JSON.stringify({ type: BuiltInContentType.text, content: `edit ${newText()}` });
        return chat?.vm.editMessage(messageID, messageSeq, channelID, channelType, edited);
      }),
    ],
    [
      5,
      onStored(({ messageID: messageId, channel: { channelID: channelId, channelType } }) =>
        new MessageReactionService().toggle({ messageId, channelId, channelType, emoji: '👍' }),
      ),
    ],
  ];

  // Without `atSomeMessage` the chat opens with 0, which stands for no particular message. The `1
  // +` keeps a drawn place from being that 0.
  function openSome(atSomeMessage = false): void {
    const chosen = random.pick(store.conversations);
    if (!chosen) return;
    const { channelID: id, channelType: type } = chosen.channel;
    open({ id, type }, atSomeMessage ? 1 + random.below(lastSeqOf(chosen.conversation)) : 0);
  }

  // Draws from the last five visits, leaving out chats that have gone from the list since. Repeats
  // stay in: after visits to A, B and A, the draw has A twice and B once. The chat that is open
  // now may be drawn too, and is then closed and opened anew.
  function goBack(): void {
    const earlier = visited
      .slice(-5)
      .filter(({ id, type }) => listed().some((row) => row.id === id && row.type === type));
    const chosen = random.pick(earlier);
    if (chosen) open(chosen);
  }

  // What shows, and what should

  const isHere = (message: MessageWrap) => !isFromOtherSpace(message.channel, message.message, pageScope);

  return {
    uid,
    written,
    replaced,
    // A getter, as are `isDeleting` and `isOpening`. A plain property would keep the value from
    // when the page was opened.
    get spaceId() {
      return ZERuv.shared.currentSpaceId;
    },
    get isDeleting() {
      return deletions > 0;
    },
    listed,
    open,
    openSome,
    goBack,
    close,
    get isOpening() {
      return chat?.vm.isOpening ?? false;
    },

    /** Answers a promise that settles with the step. The service refuses some, and the line fails others. */
    step: async () => random.weighted(STEPS)?.(),

    // Leaves no chat open. The old chat is closed once the new context has been applied.
    switchSpace(next: string): void {
      applyImSpaceContext({ space_id: next, name: next });
      close();
    },

    /** The last moment of a page. */
    hide(): void {
      // Closing comes before the flush, as in `signOut` it comes before the erasing.
      close({ keepalive: true });
      unsent.flush();
    },

    /** What wasn't sent by then never will be. */
    signOut(): void {
      close({ keepalive: true });
      unsent.erase();
      // Takes in whatever the send queue still holds, in all chats, so that the exchange doesn't
      // wait for these messages in the record.
      replaced.push(...[...ConversationVM.sendQueue.values()].flat().map(({ clientMsgNo }) => clientMsgNo));
    },

    refreshList: () => store.refreshInBackground(true),

    /** The user comes back to the window, with a good line. */
    wakeUp(): void {
      im.connect();
      ZERuv.mittBus.emit('vz:app-foreground');
    },

    /** The messages that the server has refused, or that a bad line has kept from it. */
    failed: () =>
      [...ConversationVM.sendQueue.values()].flat().map((message) => ({
        clientMsgNo: message.clientMsgNo,
        isInOpenChat: isHere(message) && Boolean(chat?.vm.channel.isEqual(message.channel)),
      })),

    /** What is still under way or has failed, which is nothing once the line has been good for a while. */
    unsettled: () => ({
      sending: im.chatManager.sendingClientSeqs.size,
      loading: chat?.vm.loading ?? false,
      loadFailed: chat?.vm.loadFailed ?? false,
      list: store.freshness,
    }),

    /** The stretch of the record that the open chat should show. */
    shownStretch() {
      // Says which numbers the open chat can be held to. With 40 to 69 loaded and more on both
      // sides, that is 40 to 69. Once the beginning is reached it starts at 1, even if message 1
      // itself is deleted, and with no later page left it has no upper end, since new messages
      // then belong to it. If nothing is loaded but more is to come, it runs from 1 to 0 and is
      // empty. The loaded messages must be in ascending order for this.
      if (!chat) return undefined;
      const { vm } = chat;
      const loaded = vm.messagesOfOrigin.map(({ messageSeq }) => messageSeq).filter((seq) => seq > 0);
      return {
        channel: { id: vm.channel.channelID, type: vm.channel.channelType },
        from: vm.pulldownFinished ? 1 : (loaded[0] ?? 1),
        upTo: vm.pullupHasMore ? (loaded.at(-1) ?? 0) : Number.POSITIVE_INFINITY,
      };
    },

    /** The open chat's stored messages, and what they would be in a page that is opened now. */
    rowsBeside(record: WireMessage[]): [is: string[], shouldBe: string[]] {
      // The record goes through the same conversion, the same filters and the same `describe` as
      // the shown messages, so the two arrays can be compared text by text. Messages deleted in
      // the record, or belonging to another space, are not expected to show.
      const shown = chat?.shown().filter(({ messageSeq }) => messageSeq > 0) ?? [];
      const stored = record.filter((wire) => wire.is_deleted !== 1);
      const rows = stored.map((wire) => new MessageWrap(Convert.toMessage(wire))).filter(isHere);
      // A notice that repeats another isn't shown.
      return [shown.filter(isWritten).map(describe), rows.filter(isWritten).map(describe)];
    },

    // Names rows by `clientMsgNo`, as they have no `messageSeq` to go by.
    unsentRows: () => chat?.shown().flatMap(({ messageSeq, clientMsgNo }) => (messageSeq ? [] : clientMsgNo)) ?? [],

    /**
     * The rows of the list, and what the service's record says of this space. A person with whom nothing was written here
     * may keep a row until the next sync, or get one with it once that history is cleared. So may a chat that was hidden in
     * another window while this one was still sending to it. A failed message is known here alone.
     */
    listBeside(
      records: ServerConversation[],
      mentions: Where[],
    ): [is: Record<string, string>, shouldBe: Record<string, string>] {
      const is: Record<string, string> = {};
      const shouldBe: Record<string, string> = {};
      // Filled by the first loop below and read by `rowOf` for both sides, so the list has to be
      // gone through before the records. A chat whose last message failed reads `last failed` on
      // both sides, since the record can't know of that message.
      const failed = new Set<string>();
      const mentioned = new Set(mentions.map(({ id, type }) => new Channel(id, type).getChannelKey()));
      const rowOf = (
        key: string,
        unread: unknown,
        isMentioned: boolean,
        last?: Message,
        timestamp = last?.timestamp,
      ) => {
        // A row may read `2 unread, last 7,1700,hi`: number, time and text of its last message.
        // The list passes its own `timestamp`, while a record falls back on that of the message,
        // so a row with the wrong time is noticed. Without a last message nothing follows `last`.
        const ends = last ? [last.messageSeq, timestamp, says(new MessageWrap(last))] : [];
        return `${isMentioned ? '@me ' : ''}${unread} unread, last ${failed.has(key) ? 'failed' : ends}`;
      };

      for (const { channel, conversation, lastMessage, timestamp } of store.conversations) {
        const key = channel.getChannelKey();
        if (conversation.lastMessage?.status === MessageStatus.failed) failed.add(key);
        const isMentioned = conversation.reminders.some(({ done }) => !done);
        is[key] = rowOf(key, unreadInSpace(conversation, pageScope), isMentioned, lastMessage, timestamp);
      }
      for (const { channel_id, channel_type, recents, unread, space_unread, space_last_message } of records) {
        const key = new Channel(channel_id, channel_type).getChannelKey();
        const isPerson = channel_type === CHANNEL_TYPE_PERSON;
        // The last message of this space goes before the first of `recents`, which may belong to
        // another space.
        const wire = space_last_message ?? recents?.[0];
        const last = wire && Convert.toMessage(wire);
        // A group's last message always counts. A person's counts only if it names no space or the
        // current one. This constant hides the function of the same name above.
        const isHere = last && (!isPerson || ['', ZERuv.shared.currentSpaceId].includes(spaceIdOfMessage(last)));
        // A person without a message here is expected only if the list has a row for them, and
        // that row must then show no last message. A group is expected in any case.
        if (isHere || !isPerson || is[key]) {
          shouldBe[key] = rowOf(key, isPerson ? space_unread : unread, mentioned.has(key), isHere ? last : undefined);
        }
      }
      // Must come last, as `??=` fills only the gaps that the records have left. A row whose last
      // message was sent by this user, and which no record accounts for, is expected just as it
      // is.
      for (const { channel, lastMessage } of store.conversations) {
        const key = channel.getChannelKey();
        if (lastMessage?.send) shouldBe[key] ??= is[key] ?? '';
      }
      return [is, shouldBe];
    },
  };
}

/**
 * Puts into one line all that is compared of a message. Reactions that were taken back are left
 * out, and the rest are sorted, so `bo, ann` and `ann, bo` count as equal. The sorted array is a
 * new one, so the message keeps its own order. A revoked message counts as quoting nothing.
 */
function describe(message: MessageWrap): string {
  const { messageSeq, status, clientMsgNo, content } = message;
  const reactions = (message.message.zunoReactions ?? []).flatMap(({ uid, isDeleted }) => (isDeleted ? [] : uid));
  const quoted = message.revoke ? undefined : content.reply?.messageID;
  return [messageSeq, status, clientMsgNo, quoted, says(message), reactions.sort()].join(' ');
}

/**
 * Revocation is asked first, so what a revoked message once said makes no difference. Text is
 * compared as it is shown. Other kinds are compared by a few encoded fields, where a missing one
 * becomes null, and a bundled history by the IDs of its messages alone. A field that isn't picked
 * here, such as a picture's size, can differ without being noticed.
 */
function says(message: MessageWrap): string {
  if (message.revoke) return 'revoked';
  if (message.contentType === BuiltInContentType.text) return shownTextOf(message) ?? '';
  const { name, plain, url, uid, msgs } = message.content.encodeJSON();
  const history = Array.isArray(msgs) && msgs.map(({ message_id }) => message_id);
  return JSON.stringify([message.contentType, name, url, plain, uid, history]);
}
