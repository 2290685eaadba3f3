// Fills every place that the conversation's page keeps for other features. The journeys build it into a page of their own.
import { useState } from 'react';
import { ChatContentPage, register } from '@/base/conversationCode';
import { isChannelSearchEnabled } from '@/chat/open/channelSearch';
import { type WorkspaceGroupHost, WorkspaceGroupProvider } from '@/chat/workspaceGroup/workspaceGroupHost';
import type { AppModule } from '@/framework/app/appModule';
import { ZERuv } from '@/framework/app/ZERuv';
import type { ChannelSearchPanelParam, FilePreviewPaneParam } from '@/framework/registry/slots';

const LINK = {
  projectId: 'p1',
  projectName: 'Trail maps',
  groupName: 'Design',
  linkedByName: 'Ann Lee',
  source: 'linked_existing',
  canOpen: true,
  canManage: true,
  isAllMemberGroup: false,
} as const;

const workspaceHost: WorkspaceGroupHost = {
  getContext: async (group) => (group.channelId === 'design' ? { ...group, ...LINK } : null),
  subscribe: () => () => {},
  open: () => Promise.reject(new Error('The workspace is gone')),
  manage: async () => {},
};

export const testPanels: AppModule = {
  id: () => 'TestPanels',
  init() {
    const { endpoints, mittBus } = ZERuv;
    endpoints.registerChannelSettingPanel('test', ({ channel, onClose }) => (
      <>
        <input aria-label={`Name of ${channel.channelID}`} />
        <button type="button" onClick={onClose}>
          Done
        </button>
        <button type="button" hidden>
          Hidden
        </button>
      </>
    ));
    endpoints.registerChannelSearchPanel('test', (param) => <Search {...param} />);
    endpoints.registerFilePreviewPane('test', (param) => <Preview {...param} />);
    endpoints.registerThreadWebhookPanel('test', ({ channel, threadShortId, isManager }) => {
      if (threadShortId === 'release-notes') throw new Error('A broken page');
      return <p>{`Hooks of ${channel.channelID}/${threadShortId} for a ${isManager ? 'manager' : 'member'}`}</p>;
    });
    endpoints.registerChatSummaryPanel('test', ({ summaryPanelView }) => <p>{`Summary: ${summaryPanelView}`}</p>);
    endpoints.registerChatWebhookIssuePreview('test', ({ onClose }) => (
      <button type="button" onClick={onClose}>
        Close the issue
      </button>
    ));
    // This page stands in for the one whose loading registers the cells and buttons.
    register();
    endpoints.registerConversationPage({
      Page: (props) => (
        <WorkspaceGroupProvider value={workspaceHost}>
          <ChatContentPage {...props} />
        </WorkspaceGroupProvider>
      ),
      canSearch: isChannelSearchEnabled,
    });
    // What messages and other features would do.
    Object.assign(window, {
      emit: mittBus.emit,
      openIssue: () => ZERuv.shared.activeConversationContext?.openWebhookPreview?.({} as never),
    });
  },
};

function Search({ onPreviewFile, onClose }: ChannelSearchPanelParam) {
  const [keyword, setKeyword] = useState('');
  return (
    <>
      <input aria-label="Keyword" value={keyword} onChange={(event) => setKeyword(event.target.value)} />
      <button type="button" onClick={() => onPreviewFile({ file: { name: 'hit.txt', url: keyword } })}>
        Show the hit
      </button>
      <button type="button" onClick={onClose}>
        End the search
      </button>
    </>
  );
}

function Preview({ file, onReplyFile, onClose }: FilePreviewPaneParam) {
  const reply = {
    messageId: '1',
    messageSeq: 1,
    fromUID: 'bo',
    channelId: file.sourceChannelId ?? '',
    channelType: file.sourceChannelType ?? 0,
    conversationDigest: `About ${file.name}`,
  };
  return (
    <section aria-label={file.name}>
      <button type="button" onClick={() => onReplyFile?.(reply)}>
        Answer the file
      </button>
      <button type="button" onClick={onClose}>
        Close the file
      </button>
    </section>
  );
}
