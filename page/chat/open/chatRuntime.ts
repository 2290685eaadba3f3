/*
 * Lets a `ManagedChatClient` work on the application's own IM services. Loading goes through
 * `toSyncOptions` to the conversation provider, listening goes to the current runtime's chat
 * manager, and sending goes to the view bound last. That view is held in the closure of
 * `createLegacyChatRuntime`, and one must be bound before a message can be sent.
 */
import { ZERuv } from '@/framework/app/ZERuv';
import type { ChatChannelRef, ChatMessageAdapter } from '@/framework/chatClient/chatAdapters';
import { ManagedChatClient } from '@/framework/chatClient/managedChatClient';
import { currentImRuntime } from '@/framework/im/currentImRuntime';
import { SyncMessageOptions } from '@/im/model/messagePaging';
import type { MessageContent } from '@/imClient/contents';
import { PullMode } from '@/imClient/frames';
import { Channel } from '@/imClient/records';

interface SendingView {
  sendMessage(content: MessageContent, channel?: Channel): Promise<unknown>;
}

interface ChatRuntime {
  client: ManagedChatClient;
  /** Sends go through the view bound last. The answer unbinds it, and leaves a successor alone. */
  bindConversationContext(context: SendingView): () => void;
}

/** Counts of messages, from the sequence number `anchor`. */
interface LoadOptions {
  older?: number;
  newer?: number;
  around?: number;
  anchor?: number | string;
}

let runtime: ChatRuntime | undefined;

/** The page's one chat client, on which conversations are shown. */
export function getLegacyChatRuntime(): ChatRuntime {
  if (!runtime) {
    runtime = createLegacyChatRuntime();
    // Not awaited, so the caller gets the runtime while the client may still be starting.
    void runtime.client.start({});
  }
  return runtime;
}

/** The application owns the IM connection, so connecting and opening have nothing to do here. */
export function createLegacyChatRuntime(): ChatRuntime {
  // The adapter gets a function that reads this variable, not its value, because views are bound
  // after the client has been made.
  let bound: SendingView | undefined;
  const nothing = async () => {};
  const client = new ManagedChatClient(
    { connect: nothing, disconnect: nothing },
    { openConversation: async (channel) => ({ channel }), closeConversation: nothing },
    { messageAdapter: createMessageAdapter(() => bound) },
  );
  return {
    client,
    bindConversationContext(context) {
      bound = context;
      return () => {
        if (bound === context) bound = undefined;
      };
    },
  };
}

function createMessageAdapter(boundView: () => SendingView | undefined): ChatMessageAdapter {
  return {
    loadMessages: async (channel, options?: LoadOptions) =>
      ZERuv.conversationProvider?.syncMessages(toSdkChannel(channel), toSyncOptions(options)) ?? [],
    subscribeMessages: (listener) => currentImRuntime().chatManager.addMessageListener(listener),
    // An ack without a message ID is reported under its client sequence number, as text.
    subscribeMessageStatus: (listener) =>
      currentImRuntime().chatManager.addMessageStatusListener((ack) =>
        listener(ack.messageID || String(ack.clientSeq), ack),
      ),
    // Being async, it turns the error for an unbound view into a rejection.
    async sendMessage(content: MessageContent, channel) {
      const view = boundView();
      if (!view) throw new Error('Legacy chat send requires a mounted ConversationWindow context.');
      return view.sendMessage(content, toSdkChannel(channel));
    },
  };
}

function toSdkChannel({ channelId, channelType }: ChatChannelRef): Channel {
  return new Channel(channelId, channelType);
}

/**
 * The first count given wins, in the order older, newer, around. A count of 0 is still a request,
 * since the checks compare with undefined.
 */
export function toSyncOptions({ older, newer, around, anchor }: LoadOptions = {}): SyncMessageOptions {
  // A missing or unreadable anchor gives NaN and counts as 0, as does a negative one; the text
  // '100' gives 100.
  const seq = Number.isFinite(Number(anchor)) ? Math.max(Number(anchor), 0) : 0;
  const page = (limit: number, start: number, pullMode: PullMode) =>
    new SyncMessageOptions({ limit, startMessageSeq: Math.max(start, 0), pullMode });

  // Going down starts one below the anchor: 100 gives 99, and 1 gives 0.
  if (older !== undefined) return page(older, seq - 1, PullMode.down);
  if (newer !== undefined) return page(newer, seq, PullMode.up);
  // Half the count lies before the anchor: 31 around 100 starts at 100 - 15 = 85, while 30 around
  // 10 would start at -5 and is raised to 0.
  if (around !== undefined) return page(around, seq - Math.floor(around / 2), PullMode.up);
  return new SyncMessageOptions({ limit: ZERuv.config.pageSizeOfMessage });
}
