import type { ComponentType, ReactNode, Ref } from 'react';
import type { Channel, ImConversation } from '@/imClient/records';
import type { Bus } from '../app/bus';
import { rightPane } from '../leaving/places';
import { EndpointID } from '../registry/endpointKeys';
import type { EndpointManager } from '../registry/endpointManager';
import type { WorkspaceEmbedding } from '../registry/slots';

/** Lets the chat menu's own page take the right pane first. */
const MENU_SETTLE_MS = 50;

export interface ShowConversationOptions {
  fromSidebarList?: boolean;
  fromSearch?: boolean;
  /** Opens it beside the current menu's page, and leaves the list of chats alone. */
  underCurrentMenu?: boolean;
  /** In the conversation that is open the message is found in place, and what stands beside it stays. */
  initLocateMessageSeq?: number;
  openChannelSearch?: boolean;
  /** Called once the page shows. */
  onCommitted?: () => void;
  workspaceEmbedding?: WorkspaceEmbedding;
}

export interface ConversationPageHandle {
  updateWorkspaceEmbedding(embedding: WorkspaceEmbedding | undefined, onShown?: () => void): void;
  locateMessage(messageSeq: number): void;
}

export interface ConversationPageProps {
  channel: Channel;
  /** 0 for none. */
  initLocateMessageSeq: number;
  initialShowChannelSearch: boolean;
  workspaceEmbedding?: WorkspaceEmbedding;
  /** The page fills it with `useImperativeHandle`; that is how its mounting is known. */
  ref: Ref<ConversationPageHandle>;
}

export interface ConversationPage {
  Page: ComponentType<ConversationPageProps>;
  canSearch(channel: Channel): boolean;
}

interface Host {
  registry: EndpointManager;
  bus: Bus;
  app: {
    openChannel: Channel | undefined;
    readonly currentSpaceId: string;
    notifyListener(): void;
  };
  /** Both are missing while there is no main window. */
  mainWindow: { currentMenuId?: string; switchToMenuById?: (menuId: string, afterSwitch?: () => void) => void };
  rightPane: { replaceToRoot(view: ReactNode): void; popToRoot(): void };
  findConversation(channel: Channel): ImConversation | undefined;
}

interface OpenPage {
  channelKey: string;
  spaceId: string;
  key: string;
  locateSeq: number;
  handle?: ConversationPageHandle;
}

/** The last message before the unread ones, or 0 when there is none. */
function lastReadSeq(conversation: ImConversation | undefined): number {
  const unread = conversation?.unread ?? 0;
  const lastSeq = conversation?.lastMessage?.messageSeq ?? 0;
  // With messages of another space among them they can't be counted back; the conversation then finds the place itself.
  const { spaceUnread = unread, spaceLastMessage } = conversation?.extra ?? {};
  if (spaceUnread !== unread || spaceLastMessage) return 0;
  return unread > 0 && lastSeq > unread ? lastSeq - unread : 0;
}

/** Puts conversations into the right pane, in the order in which they were asked for. */
export class ConversationOpener {
  page: ConversationPage | undefined;

  readonly #host: Host;
  readonly #waiting: (() => void)[] = [];
  #current: OpenPage | undefined;

  constructor(host: Host) {
    this.#host = host;
    host.registry.setMethod(
      EndpointID.showConversation,
      (param: { channel: Channel; opts?: ShowConversationOptions }) => this.#open(param.channel, param.opts ?? {}),
    );
  }

  /** Asks first when that would end something unfinished. */
  show(channel: Channel, opts?: ShowConversationOptions): void {
    const shown = this.#current;
    // What another menu has put into its place goes.
    const staysMounted = shown?.handle && this.#pageFor(channel, opts ?? {}).key === shown.key;
    if (staysMounted) this.#showInTurn(channel, opts);
    else rightPane.leave(() => this.#showInTurn(channel, opts));
  }

  /** Unasked, under whichever menu the conversation stands. What another menu has put into the pane stays. */
  close(): void {
    if (this.#current?.handle || this.#host.mainWindow.currentMenuId === 'chat') {
      this.#host.rightPane.popToRoot();
      // The composer goes with the next render, and has nothing to say about what opens before that.
      void rightPane.end();
    }
    this.#current = undefined;
  }

  #showInTurn(channel: Channel, opts?: ShowConversationOptions): void {
    const { app, registry, mainWindow } = this.#host;
    const action = () => {
      app.openChannel = channel;
      registry.invoke(EndpointID.showConversation, { channel, opts });
      app.notifyListener();
    };

    const staysInMenu = opts?.underCurrentMenu || this.#openPageWithMessage(channel, opts);
    if (mainWindow.switchToMenuById && mainWindow.currentMenuId !== 'chat' && !staysInMenu) {
      mainWindow.switchToMenuById('chat', () => this.#defer(action));
    } else if (this.#waiting.length > 0) {
      // Run now, it would be replaced by the earlier one, and the user would write to the wrong person.
      this.#defer(action);
    } else {
      action();
    }
  }

  /** For a message of the conversation that is open nothing has to be left, not even another menu. */
  #openPageWithMessage(channel: Channel, options: ShowConversationOptions = {}): ConversationPageHandle | undefined {
    return (options.initLocateMessageSeq ?? 0) > 0 ? this.#pageFor(channel, options).handle : undefined;
  }

  #defer(action: () => void): void {
    if (this.#waiting.push(action) > 1) return;
    setTimeout(() => {
      for (const waiting of this.#waiting.splice(0)) waiting();
    }, MENU_SETTLE_MS);
  }

  #open(channel: Channel, options: ShowConversationOptions): void {
    const { bus } = this.#host;
    const { initLocateMessageSeq = 0, onCommitted } = options;
    bus.emit('vz:conversation-shown');
    const located = this.#openPageWithMessage(channel, options);
    if (located) {
      located.locateMessage(initLocateMessageSeq);
      onCommitted?.();
      return;
    }

    if (options.fromSidebarList) {
      bus.emit('vz:sidebar-conversation-opened', channel);
    } else if (!options.underCurrentMenu) {
      bus.emit('vz:switch-sidebar-tab', 'recent');
      bus.emit('vz:temporarily-pin-conversation', { channel, fromSearch: options.fromSearch });
    }

    const page = this.#pageFor(channel, options);
    const { handle } = page;
    if (handle) {
      const commit = () => page.handle === handle && this.#isCurrent(page) && onCommitted?.();
      handle.updateWorkspaceEmbedding(options.workspaceEmbedding, onCommitted && commit);
    } else {
      this.#replacePage({ ...page }, channel, options);
    }
  }

  /** The open page where that may be kept, else a new one. */
  #pageFor(channel: Channel, options: ShowConversationOptions): OpenPage {
    const { app, findConversation } = this.#host;
    const channelKey = channel.getChannelKey();
    const spaceId = app.currentSpaceId;
    const askedSeq = Math.max(options.initLocateMessageSeq ?? 0, 0);
    const shown = this.#current;
    const isShown = shown?.handle && shown.channelKey === channelKey && shown.spaceId === spaceId;
    // A new page would open at another message, and take along what is unfinished in this one.
    if (isShown && !options.openChannelSearch) return shown;

    const locateSeq = askedSeq || lastReadSeq(findConversation(channel));
    return { channelKey, spaceId, key: locateSeq > 0 ? `${channelKey}-${locateSeq}` : channelKey, locateSeq };
  }

  #replacePage(opened: OpenPage, channel: Channel, options: ShowConversationOptions): void {
    if (!this.page) return;
    const { Page, canSearch } = this.page;
    this.#current = opened;

    let committed = false;
    const ref = (handle: ConversationPageHandle | null) => {
      opened.handle = handle ?? undefined;
      // React hands the handle over again whenever the page makes a new one.
      if (!handle || committed || !this.#isCurrent(opened)) return;
      committed = true;
      options.onCommitted?.();
    };

    this.#host.rightPane.replaceToRoot(
      <Page
        key={opened.key}
        ref={ref}
        channel={channel}
        initLocateMessageSeq={opened.locateSeq}
        initialShowChannelSearch={Boolean(options.openChannelSearch) && canSearch(channel)}
        workspaceEmbedding={options.workspaceEmbedding}
      />,
    );
  }

  #isCurrent(opened: OpenPage): boolean {
    return this.#current === opened && opened.spaceId === this.#host.app.currentSpaceId;
  }
}
