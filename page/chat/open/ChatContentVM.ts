/*
 * Keeps the state of one open conversation's page and ties it to the window's title and to the
 * app-wide active conversation. Mounting activates the title and starts the subscriptions, and
 * unmounting undoes both. In between, the view hands itself over through onContext and its
 * selection through onSelectionStateChange, which notifies listeners only of real changes.
 */
import type { ConversationHandle } from '@/conversation/ConversationHandle';
import type { SelectionState } from '@/conversation/conversationProps';
import { subscribeBus } from '@/framework/app/bus';
import { ZERuv } from '@/framework/app/ZERuv';
import { addCurrentImChannelInfoListener, getCurrentImChannelInfo } from '@/framework/im/currentImChannels';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import { threadStatusOf } from '@/im/model/quietChannels';
import { ThreadStatus } from '@/im/model/threads';
import { awaitThreadReactivation } from '@/im/threads/archiveState';
import { CHANNEL_TYPE_THREAD, parseThreadChannelId } from '@/imClient/channelIds';
import type { Channel } from '@/imClient/records';
import { chatPageTitleController } from '../chatPageTitleController';
import { trackPageOpened } from './openingAnalytics';

/** The page of one open conversation: its view, the view's selection, and the window's title. */
export class ChatContentVM extends ProviderListener {
  readonly channel: Channel;
  view: ConversationHandle | undefined;
  selection: SelectionState = { editOn: false, checkedCount: 0 };

  /**
   * Filled on mounting and emptied on unmounting, so its length also tells whether the page is
   * mounted.
   */
  readonly #stops: (() => void)[] = [];

  constructor(channel: Channel) {
    super();
    this.channel = channel;
  }

  /**
   * Read from the current channel info at each call and not stored, so it can change without a
   * notification from here.
   */
  get isArchivedThread(): boolean {
    if (this.channel.channelType !== CHANNEL_TYPE_THREAD) return false;
    return threadStatusOf(getCurrentImChannelInfo(this.channel)) === ThreadStatus.Archived;
  }

  override didMount(): void {
    chatPageTitleController.activate(this.channel, this);
    this.#stops.push(
      addCurrentImChannelInfoListener((info) => chatPageTitleController.handleChannelInfoChanged(info)),
      subscribeBus('conversation-list-refreshed', chatPageTitleController.renew),
    );
    trackPageOpened(this.channel);
  }

  override didUnMount(): void {
    // splice empties the list before the first stop runs, so a second unmounting would stop
    // nothing twice.
    for (const stop of this.#stops.splice(0)) stop();
    chatPageTitleController.deactivate(this);
    // Another page may have entered its own view by now, and that one must stay.
    if (ZERuv.shared.activeConversationContext === this.view) ZERuv.shared.activeConversationContext = undefined;
  }

  readonly onContext = (view: ConversationHandle): void => {
    this.view = view;
    ZERuv.shared.activeConversationContext = view;
    // A new view needn't have the selection of the one before, so its state is read at once.
    this.onSelectionStateChange({ editOn: view.editOn(), checkedCount: view.getCheckedMessageCount() });
  };

  readonly onSelectionStateChange = (selection: SelectionState): void => {
    const { editOn, checkedCount } = this.selection;
    if (selection.editOn === editOn && selection.checkedCount === checkedCount) return;
    this.selection = selection;
    this.notifyListener();
  };

  /**
   * Changes only the view; the selection field here stays as it is until onSelectionStateChange is
   * called.
   */
  readonly cancelSelection = (): void => {
    this.view?.clearCheckedMessages();
    this.view?.setEditOn(false);
  };

  readonly onMessageSent = (): void => {
    const ids = parseThreadChannelId(this.channel.channelID);
    if (!ids || !this.isArchivedThread) return;
    // The callback turns false once the page is unmounted, which tells the waiting code that
    // nobody is here any more.
    void awaitThreadReactivation(ids, () => this.#stops.length > 0);
  };
}
