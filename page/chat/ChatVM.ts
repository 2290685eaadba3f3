import type { BusEvents } from '@/framework/app/bus';
import { ZERuv } from '@/framework/app/ZERuv';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import type { ConversationWrap } from '@/im/model/conversationWrap';
import type { Channel } from '@/imClient/records';
import { chatPageTitleController } from './chatPageTitleController';
import { isConversationPinned } from './sidebar/pins';
import { getCurrentImConversationStore } from './store/conversationStore';

/** The chat page's hold on the conversation store, and the end of the selection when menu or space change. */
export class ChatVM extends ProviderListener {
  readonly #store = getCurrentImConversationStore();
  #cleanups: (() => void)[] = [];

  /** The store puts a new conversation at its very head, so the pinned ones are lifted here. */
  get conversations(): ConversationWrap[] {
    const all = this.#store.conversations;
    return [...all.filter(isConversationPinned), ...all.filter((wrap) => !isConversationPinned(wrap))];
  }

  get loading(): boolean {
    return this.#store.loading;
  }

  get loadFailed(): boolean {
    return this.#store.freshness === 'unavailable';
  }

  readonly open = (channel: Channel): void => {
    ZERuv.endpoints.showConversation(channel, { fromSidebarList: true, preserveCurrentConversation: true });
  };

  /** A failure shows in the store's freshness. */
  readonly retryConversationLoad = (): void => {
    this.#store.refresh().catch(() => undefined);
  };

  override didMount(): void {
    const onMenuChanged = ({ menuId }: BusEvents['vz:active-menu-changed']) => {
      if (menuId !== 'chat') this.#dropSelection();
    };
    ZERuv.mittBus.on('vz:active-menu-changed', onMenuChanged);
    this.#cleanups = [
      () => ZERuv.mittBus.off('vz:active-menu-changed', onMenuChanged),
      this.#store.subscribe((change) => (change === 'space' ? this.#clearSpacePresentation() : this.notifyListener())),
      this.#store.retain(),
      () => chatPageTitleController.clear(),
    ];
    this.notifyListener();
  }

  override didUnMount(): void {
    for (const cleanup of this.#cleanups.splice(0)) cleanup();
  }

  #clearSpacePresentation(): void {
    this.#dropSelection();
    if (ZERuv.currentMenuId === 'chat') ZERuv.routeRight.popToRoot();
    ZERuv.shared.notifyListener();
  }

  #dropSelection(): void {
    chatPageTitleController.clear();
    ZERuv.shared.openChannel = undefined;
    this.notifyListener();
  }
}
