import { ZERuv } from '@/framework/app/ZERuv';
import { PagedList, type PageSource } from '@/framework/requests/pagedList';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import type { ChannelRef } from '@/imClient/channelIds';
import type { ViewMode } from '../renderer';
import { type ConversationFile, conversationFileOf } from './conversationFiles';
import { onFileStored, onMessageGone, onReconnected } from './messageEvents';

const PAGE_SIZE = 30;

/** The preview beside a conversation: how it shows its file, and which other files there are. */
export class FilePaneVM extends ProviderListener {
  readonly files = new PagedList<ConversationFile>(({ id }) => id);
  viewMode: ViewMode = 'preview';
  isTocOpen = false;
  isTocAvailable = false;
  isFilePanelOpen = false;

  /** Answers the end, which empties the list and drops what is on its way: no chat's files stand under another's. */
  listFilesOf({ channelID, channelType }: ChannelRef): () => void {
    const pages: PageSource<ConversationFile, number> = async (page = 1) => {
      const source = ZERuv.dataSource.channelDataSource;
      const reply = await source.channelFiles(channelID, channelType, { page, limit: PAGE_SIZE });
      const items = reply.files.map(conversationFileOf).filter(({ url }) => url);
      return { items: items.sort((a, b) => b.timestamp - a.timestamp), next: reply.has_more ? page + 1 : undefined };
    };
    void this.files.start(pages);
    const renew = () => void this.files.renew();
    const stops = [
      // The pages behind a file that is gone have shifted, and one that is on its way may still hold it.
      onMessageGone((messageId) => {
        const { items, status } = this.files.getSnapshot();
        if (status === 'loading' || items.some(({ id }) => id === messageId)) renew();
      }),
      // Who has gone on to further pages keeps their place instead.
      onFileStored({ channelID, channelType }, () => this.files.getSnapshot().items.length <= PAGE_SIZE && renew()),
      onReconnected(renew),
    ];
    return () => {
      for (const stop of stops) stop();
      this.files.clear();
    };
  }

  readonly setViewMode = (viewMode: ViewMode): void =>
    this.#change({ viewMode, isTocOpen: this.isTocOpen && viewMode === 'preview' });

  readonly setTocAvailable = (isTocAvailable: boolean): void => {
    if (isTocAvailable !== this.isTocAvailable) this.#change({ isTocAvailable });
  };

  readonly toggleToc = (): void => this.#change({ isTocOpen: !this.isTocOpen });

  readonly toggleFilePanel = (): void => this.#change({ isFilePanelOpen: !this.isFilePanelOpen });

  #change(fields: Partial<FilePaneVM>): void {
    Object.assign(this, fields);
    this.notifyListener();
  }
}
