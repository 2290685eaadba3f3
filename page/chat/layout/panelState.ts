// Which panel stands beside the open conversation. At most one does; every change makes a new record.
import type { WebhookIssuePreviewParam } from '@/framework/registry/slots';
import type { ThreadRecord } from '@/im/sources/sourceRecords';
import { CHANNEL_TYPE_THREAD } from '@/imClient/channelIds';
import type { PreviewFile } from '@/messages/files/previewFile';
import type { LayoutPanelKind } from './layoutRule';

export interface ChatRightPanelState {
  showChannelSetting?: boolean;
  /** The thread panel's column, which also carries the file preview. */
  showThreadPanel?: boolean;
  /** Without one the panel shows its list. */
  activeThread?: ThreadRecord;
  /** The thread was picked from the panel's own list, so Back leads there. */
  threadFromDirectory?: boolean;
  previewFile?: PreviewFile;
  /** The thread panel was open before the first preview, so closing the preview returns to it. */
  previewHadThreadShell?: boolean;
  showSummaryPanel?: boolean;
  summaryPanelView?: 'new' | 'history';
  showChannelSearch?: boolean;
  channelSearchPreviewFile?: PreviewFile;
  webhookIssuePreviewTarget?: WebhookIssuePreviewParam;
}

const FLAGS = {
  channelSetting: { showChannelSetting: true },
  thread: { showThreadPanel: true },
  summary: { showSummaryPanel: true },
  channelSearch: { showChannelSearch: true },
  filePreview: { showThreadPanel: true },
  webhookPreview: {},
} satisfies Record<string, ChatRightPanelState>;

export function closeChatRightPanels(): ChatRightPanelState {
  return {};
}

export function openChatRightPanel(kind: keyof typeof FLAGS, extra?: ChatRightPanelState): ChatRightPanelState {
  return { ...FLAGS[kind], ...extra };
}

export function withFilePreview(state: ChatRightPanelState, previewFile: PreviewFile): ChatRightPanelState {
  const { activeThread, threadFromDirectory } = state;
  const previewHadThreadShell = state.previewFile ? state.previewHadThreadShell : state.showThreadPanel;
  return openChatRightPanel('filePreview', { previewFile, previewHadThreadShell, activeThread, threadFromDirectory });
}

/** Closes the search's own preview too. */
export function withoutFilePreview(state: ChatRightPanelState): ChatRightPanelState {
  if (!state.previewFile) return { ...state, channelSearchPreviewFile: undefined };
  if (!state.previewHadThreadShell) return closeChatRightPanels();
  const { activeThread, threadFromDirectory } = state;
  return openChatRightPanel('thread', { activeThread, threadFromDirectory });
}

/** Picked from the panel's list, or that list again. The file of the thread that was shown goes with it. */
export function withThread(state: ChatRightPanelState, activeThread: ThreadRecord | undefined): ChatRightPanelState {
  const shown = isPreviewInThreadContext(state) ? withoutFilePreview(state) : state;
  return { ...shown, activeThread, threadFromDirectory: activeThread !== undefined };
}

/** A preview that is open stays, and has nothing to return to any more. */
export function withoutThreadPanel(state: ChatRightPanelState): ChatRightPanelState {
  if (!state.showThreadPanel) return state;
  const { previewFile } = state;
  return previewFile ? openChatRightPanel('filePreview', { previewFile }) : closeChatRightPanels();
}

/** The previewed file comes from the thread that the panel shows. */
export function isPreviewInThreadContext({ previewFile, activeThread }: ChatRightPanelState): boolean {
  if (!previewFile || !activeThread) return false;
  return (
    previewFile.sourceChannelType === CHANNEL_TYPE_THREAD && previewFile.sourceChannelId === activeThread.channel_id
  );
}

/** The settings drawer takes no room, and the issue preview finds its own. */
export function layoutKindOf(state: ChatRightPanelState): LayoutPanelKind {
  if (state.showChannelSearch) return 'search';
  if (state.showSummaryPanel) return 'summary';
  if (state.previewFile) return state.previewHadThreadShell ? 'threadPreview' : 'preview';
  return state.showThreadPanel ? 'thread' : 'none';
}
