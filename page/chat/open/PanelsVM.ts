import type { ConversationHandle } from '@/conversation/ConversationHandle';
import { Zoz } from '@/framework/analytics/zoz';
import { type BusEvents, subscribeBus } from '@/framework/app/bus';
import { ZERuv } from '@/framework/app/ZERuv';
import { beginDeed } from '@/framework/controls/deed';
import { downloadFile } from '@/framework/download/download';
import { Place, rightPane } from '@/framework/leaving/places';
import type { WebhookIssuePreviewParam } from '@/framework/registry/slots';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import { buildThreadStub } from '@/im/model/threads';
import type { ThreadRecord } from '@/im/sources/sourceRecords';
import { CHANNEL_TYPE_GROUP, parseThreadChannelId, stripSpacePrefix } from '@/imClient/channelIds';
import type { Channel } from '@/imClient/records';
import type { PreviewFile } from '@/messages/files/previewFile';
import type { ChannelSearchPanelState } from '@/search/channel/ChannelSearchVM';
import { isChannelSearchEnabled } from '@/search/channel/channelSearch';
import { type ChatLayoutObserver, observeChatLayout } from '../layout/layoutObserver';
import type { PanelLayout } from '../layout/layoutRule';
import {
  type ChatRightPanelState,
  closeChatRightPanels,
  isPreviewInThreadContext,
  layoutKindOf,
  openChatRightPanel,
  withFilePreview,
  withoutFilePreview,
  withoutThreadPanel,
  withThread,
} from '../layout/panelState';
import { trackThreadOpened } from './openingAnalytics';
import { PanelFocus } from './panelFocus';

declare module '@/framework/app/bus' {
  interface BusEvents {
    'vz:close-thread-panel': undefined;
    'vz:toggle-summary-panel': {
      channelId: string;
      channelType: number;
      summaryPanelView: 'new' | 'history';
      forceOpen?: boolean;
    };
  }
}

/** The panels beside one open conversation: which is open, how it is laid out, and where the focus goes after it. */
export class PanelsVM extends ProviderListener {
  readonly channel: Channel;
  state = closeChatRightPanels();
  layout: PanelLayout = 'overlay';
  /** The page's element, while it stands. */
  page: HTMLElement | undefined;
  /** Holds what is unfinished in the open thread, in the settings or in a summary. */
  readonly place = new Place(rightPane);
  /** The conversation in the thread panel, while one is shown. */
  threadView: ConversationHandle | undefined;
  /** What the search panel last reported. It ends with the search, unless that only made way for what it has found. */
  searchState: ChannelSearchPanelState | undefined;

  #observer: ChatLayoutObserver | undefined;
  #focus: PanelFocus | undefined;

  constructor(channel: Channel) {
    super();
    this.channel = channel;
  }

  /** The configuration may switch threads off without telling anybody. An open panel keeps its content till it does. */
  get hasThreads(): boolean {
    if (this.channel.channelType !== CHANNEL_TYPE_GROUP) return false;
    return ZERuv.remoteConfig.threadOn || ['thread', 'threadPreview'].includes(layoutKindOf(this.state));
  }

  get hasColumn(): boolean {
    return layoutKindOf(this.state) !== 'none';
  }

  get coversConversation(): boolean {
    return this.hasColumn && (this.layout === 'overlay' || isPreviewInThreadContext(this.state));
  }

  /** Starts on the page's element. Answers the stop. */
  attach(page: HTMLElement): () => void {
    this.page = page;
    const observer = observeChatLayout(page, ({ panelLayout }) => {
      this.layout = panelLayout;
      if (this.hasColumn) this.notifyListener();
    });
    observer.update(layoutKindOf(this.state));
    this.#observer = observer;
    this.#focus = new PanelFocus(page);
    const stops = [
      () => observer.dispose(),
      subscribeBus('vz:file-preview', (file) => this.previewFile(file)),
      subscribeBus('vz:close-thread-panel', () => this.#change(withoutThreadPanel)),
      subscribeBus('vz:toggle-summary-panel', (wish) => this.#isMeant(wish) && this.#toggleSummary(wish)),
      subscribeBus('vz:open-channel-search', (wish) => this.#isMeant(wish) && this.openSearch()),
      ZERuv.remoteConfig.addListener(() => this.#followConfig()),
      ZERuv.remoteConfig.addConfigChangeListener(() => this.#followConfig()),
    ];
    return () => {
      for (const stop of stops) stop();
      this.page = undefined;
    };
  }

  /** Closes whatever is open and gives the focus back. A file preview goes first, and alone. */
  readonly close = (): void => {
    if (this.state.previewFile) this.closePreview();
    else this.#change(closeChatRightPanels);
  };

  /** Whoever asks for the conversation or one of its messages sees it. What only stands beside it stays. */
  uncover(): void {
    const { searchState } = this;
    if (this.state.previewFile && this.coversConversation) this.closePreview();
    const isUnderIssue = this.page?.dataset.resizableRightPanelLayout === 'overlay';
    if (this.coversConversation || this.state.showChannelSetting || isUnderIssue) this.close();
    this.searchState = searchState;
  }

  toggleSettings(): void {
    if (this.state.showChannelSetting) this.close();
    else this.#open(openChatRightPanel('channelSetting'), 'group_info_panel_opened');
  }

  // A supplied panel may ask to close after it has given way, and must not close its successor then.
  readonly closeSettings = this.#closerOf('showChannelSetting');
  readonly closeSearch = this.#closerOf('showChannelSearch');
  readonly closeSummary = this.#closerOf('showSummaryPanel');
  readonly closeWebhookPreview = this.#closerOf('webhookIssuePreviewTarget');
  readonly closePreview = (): void => this.previewFile(undefined);

  // Threads

  /** From a thread or a preview the header's entry leads to the list; only from there does it close the panel. */
  toggleThreads(): void {
    if (layoutKindOf(this.state) === 'thread' && !this.state.activeThread) this.close();
    else this.#open(openChatRightPanel('thread'), 'channel_subchannel_panel_opened');
  }

  readonly openThread = (channelId: string, name: string): void => {
    const ids = parseThreadChannelId(channelId);
    if (!ids || !this.hasThreads) return;
    const activeThread = buildThreadStub(ids.shortId, ids.groupNo, channelId, name);
    const isThere = this.state.activeThread?.channel_id === channelId;
    this.#open(openChatRightPanel('thread', { activeThread }));
    // One that comes takes the focus by itself.
    if (isThere) this.notifyListener(() => this.threadView?.focusComposer());
  };

  readonly selectThread = (activeThread: ThreadRecord | undefined): void => {
    this.#change((state) => withThread(state, activeThread));
  };

  /** For a thread that is gone: there is nothing left to send its attachments to, so nobody is asked. */
  readonly dropThread = ({ channel_id }: ThreadRecord): void => {
    if (this.state.activeThread?.channel_id === channel_id) this.#apply(withThread(this.state, undefined));
  };

  readonly bindThreadView = (view: ConversationHandle): (() => void) => {
    const hold = (held: ConversationHandle | undefined) => {
      this.threadView = held;
      this.notifyListener();
    };
    hold(view);
    return () => this.threadView === view && hold(undefined);
  };

  // Previews

  readonly previewFile = (file: PreviewFile | undefined): void => {
    if (!file) this.#change(withoutFilePreview);
    else if (ZERuv.endpoints.isFilled('filePreviewPane')) this.#change((state) => withFilePreview(state, file));
    else download(file);
  };

  readonly openWebhookPreview = (webhookIssuePreviewTarget: WebhookIssuePreviewParam): void => {
    this.#open(openChatRightPanel('webhookPreview', { webhookIssuePreviewTarget }));
  };

  // The search and the summary

  openSearch(): void {
    if (isChannelSearchEnabled(this.channel)) this.#open(openChatRightPanel('channelSearch'));
  }

  readonly saveSearchState = (state: ChannelSearchPanelState): void => {
    if (this.state.showChannelSearch) this.searchState = state;
  };

  previewSearchHit(file: PreviewFile | undefined): void {
    if (!file || !this.state.showChannelSearch) return;
    const complain = beginDeed('base.channelSearch.downloadUnavailable');
    if (!file.url) complain(undefined, { tone: 'warning' });
    else if (!ZERuv.endpoints.isFilled('filePreviewPane')) download(file);
    else this.#apply({ ...this.state, channelSearchPreviewFile: file });
  }

  #toggleSummary({ summaryPanelView, forceOpen }: BusEvents['vz:toggle-summary-panel']): void {
    if (this.state.showSummaryPanel && !forceOpen) this.close();
    else if (ZERuv.endpoints.isFilled('chatSummaryPanel'))
      this.#open(openChatRightPanel('summary', { summaryPanelView }));
  }

  #closerOf(panel: keyof ChatRightPanelState): () => void {
    return () => {
      if (this.state[panel]) this.close();
    };
  }

  #isMeant({ channelId, channelType }: { channelId: string; channelType: number }): boolean {
    return channelId === this.channel.channelID && channelType === this.channel.channelType;
  }

  /** A panel whose feature the service has switched off closes. */
  #followConfig(): void {
    const searchEnds = this.state.showChannelSearch && !isChannelSearchEnabled(this.channel);
    const state = ZERuv.remoteConfig.threadOn ? this.state : withoutThreadPanel(this.state);
    this.#apply(searchEnds ? closeChatRightPanels() : state);
  }

  #open(state: ChatRightPanelState, groupEvent?: string): void {
    const { channelID, channelType } = this.channel;
    this.#change(() => state);
    if (groupEvent && channelType === CHANNEL_TYPE_GROUP) {
      Zoz.shared.track(groupEvent, { channel_id: stripSpacePrefix(channelID) });
    }
  }

  /** What is unfinished in a thread, in the settings or in a summary goes with them. */
  #change(step: (state: ChatRightPanelState) => ChatRightPanelState): void {
    const workplaceOf = ({ activeThread, showChannelSetting, summaryPanelView }: ChatRightPanelState) =>
      activeThread?.channel_id ?? showChannelSetting ?? summaryPanelView;
    const apply = () => this.#apply(step(this.state));
    if (workplaceOf(step(this.state)) === workplaceOf(this.state)) apply();
    else this.place.leave(apply);
  }

  #apply(next: ChatRightPanelState): void {
    const previous = this.state;
    const thread = next.activeThread;
    this.state = next;
    // A new configuration mostly changes nothing here.
    if (!next.showChannelSearch && next !== previous) this.searchState = undefined;
    if (thread && thread.channel_id !== previous.activeThread?.channel_id) {
      trackThreadOpened(thread.group_no, thread.short_id);
    }
    // Before the drawing, so that a panel never covers the conversation for a moment.
    this.#observer?.update(layoutKindOf(next));
    this.notifyListener(this.#focus?.follow(previous, next));
  }
}

/** Without a feature that previews files, the next best thing. */
function download({ downloadUrl, url, name }: PreviewFile): void {
  void downloadFile(downloadUrl || url, name);
}
