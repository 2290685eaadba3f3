// What the sign-in page doesn't need comes in three downloads, each side by side with the texts and with what
// an earlier page has left.
import { subscribeBus } from '@/framework/app/bus';
import { ZERuv } from '@/framework/app/ZERuv';
import { recoverStorages } from '@/framework/durable/durableStorage';
import { currentImRuntime } from '@/framework/im/currentImRuntime';
import { lateCode } from '@/framework/late/lateCode';
import { loadBaseTexts } from '@/framework/text/i18n';
import { applyUnreadConversationUpdate, getBrowserUnreadConversationSync } from '@/im/services/unreadConversationSync';
import { PinnedService } from '@/im/sidebar/pins';
import { CategoryService, SidebarService } from '@/im/sidebar/sidebarServices';
import { ConnectStatus } from '@/imClient/connectManager';
import { textReader } from '@/messages/digest/textReader';
import { chooseScreen, thisVisit } from './chooseScreen';

/** For a list that doesn't come. */
const LONGEST_HOLD_MS = 5000;

function withTexts<Code>(download: () => Promise<Code>) {
  return lateCode(async () => (await Promise.all([download(), loadBaseTexts(), recoverStorages()]))[0]);
}

export const mainWindow = withTexts(() => import('./MainWindow').then((m) => m.MainWindow));
export const joinScreens = withTexts(() => import('./JoinScreens').then((m) => m.JoinScreens));
export const sessionWork = withTexts(() => import('./SessionWork').then((m) => m.SessionWork));
const sessionCode = lateCode(() => import('@/base/sessionCode'));

/**
 * Begins with what this visit needs side by side with the first texts, instead of after the first render. All that can
 * wait is held until the list of chats stands or, on any other screen, until that is drawn. Answers what to call then.
 */
export function preloadFirstScreen(letOthersBegin: () => void): () => void {
  const { kind } = chooseScreen(thisVisit());
  if (kind === 'main') askForList(letOthersBegin);
  // Only then is what they tell no longer missing from an answer that was asked for ahead.
  getBrowserUnreadConversationSync().subscribe((update) => applyUnreadConversationUpdate(update));
  if (kind === 'inviteLanding' || kind === 'spaceGate') joinScreens.retry();
  if (kind === 'main' || kind === 'spaceGate') mainWindow.retry();
  if (ZERuv.shared.isLogined()) sessionWork.retry();
  // The page that follows a sign-in finds it downloaded, and doesn't wait for a connection that downloads it just then.
  if (kind === 'signIn') for (const code of [mainWindow, sessionWork, sessionCode, textReader]) code.fetchAhead();
  return kind === 'main' ? () => {} : letOthersBegin;
}

/**
 * The data comes beside the code that shows it. Until that code is there, nobody hears of changes that an answer may
 * lack: what is followed is then asked for anew, while the list of chats shows at once and is brought up to date.
 */
function askForList(letOthersBegin: () => void): void {
  const { apiClient, shared, mittBus } = ZERuv;
  const { config, connectManager, chatManager } = currentImRuntime();
  const forgetChats = apiClient.ahead.ask(() => [
    config.provider.syncConversationsCallback?.({ canCommit: () => false }),
    PinnedService.list(),
  ]);
  const forgetFollowed = apiClient.ahead.ask(() => [
    SidebarService.sync({ tab: 'follow', device_uuid: shared.deviceId }),
    CategoryService.list(shared.currentSpaceId),
  ]);
  let isOutdated = false;
  const noteChats = () => {
    isOutdated ||= forgetChats.isWaiting();
  };
  const onChange = () => {
    noteChats();
    forgetFollowed();
  };
  const listening = [
    // The line never brings what came before it.
    connectManager.addConnectStatusListener((status) => status === ConnectStatus.connected && noteChats()),
    chatManager.addMessageListener(onChange),
    chatManager.addCommandListener(onChange),
    getBrowserUnreadConversationSync().subscribe(onChange),
  ];
  // However late: an answer that was taken in time may still be on its way.
  const stop = subscribeBus('conversation-list-refreshed', () => {
    stop();
    // The list is drawn at the end of this turn.
    setTimeout(() => {
      letOthersBegin();
      if (isOutdated) mittBus.emit('conversations-outdated');
    });
  });
  setTimeout(() => {
    for (const end of [...listening, forgetChats, forgetFollowed, letOthersBegin]) end();
  }, LONGEST_HOLD_MS);
}
