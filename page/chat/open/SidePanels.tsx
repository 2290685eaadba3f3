/*
 * Draws the panels beside a chat conversation: it reads from the state of `PanelsVM` which ones
 * are open, and hands closings and changes back to it. `SidePanels` picks the panels,
 * `ThreadColumn` and `SearchColumn` combine a list with the preview of a file, and `Column` gives
 * them a common frame. Most of the content comes from functions on `ZERuv.endpoints`, called from
 * within `Supplied`. Nothing here subscribes to the view model, so whoever renders `SidePanels`
 * has to render it again when the panels change.
 */
import type { ReactNode } from 'react';
import { flushSync } from 'react-dom';
import type { ConversationHandle, FileMessageReference } from '@/conversation/ConversationHandle';
import { ZERuv } from '@/framework/app/ZERuv';
import { classNames } from '@/framework/controls/classNames';
import { ErrorBoundary } from '@/framework/controls/ErrorBoundary';
import { currentImRuntime } from '@/framework/im/currentImRuntime';
import { lateView } from '@/framework/late/lateView';
import { PlaceContext } from '@/framework/leaving/useUnfinishedWork';
import { useI18n } from '@/framework/text/I18nProvider';
import { isConversationClosed } from '@/imClient/cache/groupDisband';
import { Pane } from '../layout/Pane';
import { PanelSplitter } from '../layout/PanelSplitter';
import { isPreviewInThreadContext } from '../layout/panelState';
import { Supplied } from '../layout/Supplied';
import { ThreadPanel } from '../threads/lateThreadPanel';
import type { PanelsVM } from './PanelsVM';
import { SettingsDrawer } from './SettingsDrawer';
import { previewOfFileHit, previewOfMediaHit } from './searchPreview';

/**
 * The import runs inside a function, so this module does not pull in the panel's code when it
 * loads itself.
 */
const WebhookIssuePreviewPanel = lateView(() =>
  import('@/preview/panel/WebhookIssuePreviewPanel').then((m) => m.WebhookIssuePreviewPanel),
);

interface PanelProps {
  panels: PanelsVM;
  /** The main conversation. */
  view: ConversationHandle | undefined;
}

/** Whichever panel is open. Most of them are supplied by other features, and only get their place here. */
export function SidePanels({ panels, view }: PanelProps) {
  // The settings drawer is mounted whenever a feature fills `channelSettingPanel`, also while it
  // is closed, and learns through `open` and `isOpen` whether to show. The other panels are
  // mounted only while their state field is set.
  const { endpoints } = ZERuv;
  const { channel, state, page } = panels;
  const issue = state.webhookIssuePreviewTarget;
  return (
    <PlaceContext value={panels.place}>
      {state.showThreadPanel && <ThreadColumn panels={panels} view={view} />}
      {state.showChannelSearch && <SearchColumn panels={panels} />}
      {state.showSummaryPanel && (
        <Column kind="summary">
          {page && panels.layout === 'split' && <PanelSplitter page={page} column="summary" />}
          <Pane awaitsWords={state.summaryPanelView === 'new'}>
            <Supplied draw={() => endpoints.chatSummaryPanel(channel, panels.closeSummary, state.summaryPanelView)} />
          </Pane>
        </Column>
      )}
      {issue && <WebhookIssuePreviewPanel target={issue} onClose={panels.closeWebhookPreview} />}
      {endpoints.isFilled('channelSettingPanel') && (
        <SettingsDrawer open={!!state.showChannelSetting} onClose={panels.closeSettings}>
          <Supplied
            draw={() =>
              endpoints.channelSettingPanel({
                channel,
                isOpen: !!state.showChannelSetting,
                conversationContext: view,
                onClose: panels.closeSettings,
              })
            }
          />
        </SettingsDrawer>
      )}
    </PlaceContext>
  );
}

/**
 * The error boundary sits inside the frame, so a panel that throws while rendering fails within
 * its own column and the conversation's other panels stay.
 */
function Column({ kind, children }: { kind?: 'resizable' | 'summary' | 'whole'; children: ReactNode }) {
  return (
    <div className={classNames('vz-chat-panel', kind && `vz-chat-panel--${kind}`)} data-desktop-overlay>
      <ErrorBoundary>{children}</ErrorBoundary>
    </div>
  );
}

/** The threads of a group, the preview of a file, or both side by side when the file is the thread's. */
function ThreadColumn({ panels, view }: PanelProps) {
  // Without a file only the threads show. With a file and `previewHadThreadShell` both panes are
  // mounted, and the threads are covered unless the file belongs to the thread and the layout is
  // `split`. With a file and no such shell the preview stands alone.
  const { state, layout, page } = panels;
  const { previewFile: file, previewHadThreadShell } = state;
  // Undefined when there are no threads to offer, which leaves out the thread pane and gives the
  // preview no group.
  const groupNo = panels.hasThreads ? panels.channel.channelID : undefined;
  const inThread = isPreviewInThreadContext(state);
  // A file outside a thread can be resized in the `split` layout. A thread's file takes the
  // `whole` kind instead and gets no splitter.
  const isResizable = !!file && !inThread && layout === 'split';
  // The reply belongs where the file came from. Either view can be undefined, and then no reply is
  // offered.
  const replyView = inThread ? panels.threadView : view;
  const canReply = replyView && !isConversationClosed(currentImRuntime(), replyView.channel());

  // `flushSync` applies the React updates of the closing before the next line runs, so the
  // composer is uncovered by the time the reply reaches it. In the `split` layout the preview
  // stays open.
  function reply(reference: FileMessageReference) {
    // A preview that covers the composer makes way first, or nothing would seem to happen.
    if (layout === 'overlay') flushSync(panels.closePreview);
    // `replyView` is the one from the drawing that made this function. Closing the preview just
    // before therefore cannot send the reply for a thread's file to the main conversation.
    replyView?.replyToFileMessage(reference);
  }

  return (
    <Column kind={inThread ? 'whole' : isResizable ? 'resizable' : undefined}>
      {page && isResizable && <PanelSplitter page={page} column="preview" />}
      {groupNo && (!file || previewHadThreadShell) && (
        <Pane className="vz-chat-pane--threads" covered={!!file && !(inThread && layout === 'split')}>
          <ThreadPanel
            groupNo={groupNo}
            thread={state.activeThread}
            activePreviewMessageId={inThread ? file?.messageId : undefined}
            bindConversationContext={panels.bindThreadView}
            onThreadSelect={panels.selectThread}
            onThreadDeleted={panels.dropThread}
            onBackFromThread={state.threadFromDirectory ? undefined : panels.close}
            onClose={panels.close}
          />
        </Pane>
      )}
      {file && (
        <Pane>
          <Supplied
            draw={() =>
              ZERuv.endpoints.filePreviewPane({
                file,
                place: 'column',
                groupNo,
                showBackButton: layout === 'overlay' || !!previewHadThreadShell,
                returnsToThread: previewHadThreadShell,
                onFileChange: panels.previewFile,
                onReplyFile: canReply ? reply : undefined,
                onClose: panels.closePreview,
              })
            }
          />
        </Pane>
      )}
    </Column>
  );
}

function SearchColumn({ panels }: Pick<PanelProps, 'panels'>) {
  const { t } = useI18n();
  const { channel } = panels;
  // While a hit is previewed the search pane stays mounted and is only covered, so closing the
  // preview leads back to the same search.
  const file = panels.state.channelSearchPreviewFile;
  const drawSearch = () =>
    ZERuv.endpoints.channelSearchPanel({
      channel,
      initialState: panels.searchState,
      onStateChange: panels.saveSearchState,
      // A hit without a file becomes undefined and is passed on like that, so `previewSearchHit`
      // has to accept it.
      onPreviewFile: (hit) => panels.previewSearchHit(previewOfFileHit(hit, channel)),
      onPreviewMedia: (hit) => panels.previewSearchHit(previewOfMediaHit(hit, channel)),
      onClose: panels.closeSearch,
    });
  const onClose = panels.closePreview;

  return (
    <Column>
      <Pane moduleName={t('base.chatPage.searchModuleName')} covered={!!file}>
        <Supplied draw={drawSearch} />
      </Pane>
      {file && (
        <Pane>
          <Supplied
            draw={() => ZERuv.endpoints.filePreviewPane({ file, place: 'search', showBackButton: false, onClose })}
          />
        </Pane>
      )}
    </Column>
  );
}
