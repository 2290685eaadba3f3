import { ChannelManager } from './channelManager';
import { ChatManager } from './chatManager';
import { type Clock, promptClock } from './clock';
import { ImConfig } from './config';
import { ConnectManager } from './connectManager';
import { type ContentFactory, ContentRegistry, isSystemContentType } from './contentRegistry';
import { ConversationManager } from './conversationManager';
import type { SocketFactory } from './link';
import { ReceiptManager } from './receiptManager';
import { ReminderManager } from './reminderManager';
import { TaskManager } from './taskManager';

export interface ImClientOptions {
  createSocket?: SocketFactory;
  clock?: Clock;
}

/**
 * The live connection to the IM server and what it keeps up to date. It knows nothing of the application:
 * the login comes in through `config`, all service data through `config.provider`.
 */
export class ImClient {
  readonly config = new ImConfig();
  readonly contents = new ContentRegistry();
  readonly taskManager = new TaskManager();
  readonly channelManager = new ChannelManager(this.config);
  readonly conversationManager: ConversationManager;
  readonly reminderManager: ReminderManager;
  readonly receiptManager: ReceiptManager;
  readonly chatManager: ChatManager;
  readonly connectManager: ConnectManager;

  constructor({ createSocket = (address) => new WebSocket(address), clock = promptClock }: ImClientOptions = {}) {
    const { config } = this;
    this.conversationManager = new ConversationManager(this, clock);
    this.reminderManager = new ReminderManager(config, this.conversationManager);
    this.receiptManager = new ReceiptManager(config, clock);
    this.chatManager = new ChatManager({
      config,
      clock,
      contents: this.contents,
      conversations: this.conversationManager,
      tasks: this.taskManager,
      write: (frame) => this.connectManager.send(frame),
      hurry: () => this.connectManager.hurry(),
    });
    this.connectManager = new ConnectManager(config, clock, createSocket, this.chatManager.traffic);
  }

  connect(): void {
    this.connectManager.connect();
  }

  /** Closes the connection and stops every timer. Unsent messages wait for the same user's next `connect`. */
  disconnect(): void {
    this.receiptManager.clear();
    this.connectManager.disconnect();
  }

  registerMessageContent(type: number, factory: ContentFactory): void {
    this.contents.register(type, factory);
  }

  isSystemMessage(type: number): boolean {
    return isSystemContentType(type);
  }
}
