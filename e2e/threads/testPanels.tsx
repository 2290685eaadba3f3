// Fills every place that the conversation's page keeps for other features. The journeys build it into a page of their own.
import { ChatContentPage, register } from '@/base/conversationCode';
import { type WorkspaceGroupHost, WorkspaceGroupProvider } from '@/chat/workspaceGroup/workspaceGroupHost';
import type { AppModule } from '@/framework/app/appModule';
import { ZERuv } from '@/framework/app/ZERuv';
import { isChannelSearchEnabled } from '@/search/channel/channelSearch';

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

const ISSUE = { workspaceSlug: 'trail', issueIdentifier: 'TR-7', sourceUrl: 'https://issues.test/TR-7' };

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
      breakWebhooks: () =>
        endpoints.registerChannelWebhookPanel('test', () => {
          throw new Error('A broken page');
        }),
      openIssue: () => ZERuv.shared.activeConversationContext?.openWebhookPreview?.(ISSUE),
    });
  },
};
