// What the sign-in page doesn't need comes in three downloads, each side by side with the texts and with what
// an earlier page has left.
import { subscribeBus } from '@/framework/app/bus';
import { ZERuv } from '@/framework/app/ZERuv';
import { recoverStorages } from '@/framework/durable/durableStorage';
import { currentImRuntime } from '@/framework/im/currentImRuntime';
import { lateCode } from '@/framework/late/lateCode';
import { loadBaseTexts } from '@/framework/text/i18n';
import { PinnedService } from '@/im/sidebar/pins';
import { CategoryService, SidebarService } from '@/im/sidebar/sidebarServices';
import { ConnectStatus } from '@/imClient/connectManager';
import { chooseScreen, thisVisit } from './chooseScreen';

/** For a list that doesn't come. */
const LONGEST_HOLD_MS = 5000;

function withTexts<Code>(download: () => Promise<Code>) {
  return lateCode(async () => (await Promise.all([download(), loadBaseTexts(), recoverStorages()]))[0]);
}

export const mainWindow = withTexts(() => import('./MainWindow').then((m) => m.MainWindow));
export const joinScreens = withTexts(() => import('./JoinScreens').then((m) => m.JoinScreens));
export const sessionWork = withTexts(() => import('./SessionWork').then((m) => m.SessionWork));

/**
 * Begins with what this visit needs side by side with the first texts, instead of after the first render. All that can
 * wait is held until the list of chats stands.
 */
export function preloadFirstScreen(letOthersBegin: () => void): void {
  const { kind } = chooseScreen(thisVisit());
  if (kind === 'main') askForList(letOthersBegin);
  else letOthersBegin();
  if (kind === 'inviteLanding' || kind === 'spaceGate') joinScreens.retry();
  if (kind === 'main' || kind === 'spaceGate') mainWindow.retry();
  if (ZERuv.shared.isLogined()) sessionWork.retry();
}

/**
 * The data comes beside the code that shows it. None of it is taken over once changes have arrived that it may lack: the
 * list itself hears of them from the moment that the line is up, and its own first request may have left by then.
 */
function askForList(letOthersBegin: () => void): void {
  const { apiClient, shared } = ZERuv;
  const { config, connectManager, chatManager } = currentImRuntime();
  const forgetChats = apiClient.ahead.ask(() => [
    config.provider.syncConversationsCallback?.({ canCommit: () => false }),
    PinnedService.list(),
  ]);
  const forgetFollowed = apiClient.ahead.ask(() => [
    SidebarService.sync({ tab: 'follow', device_uuid: shared.deviceId }),
    CategoryService.list(shared.currentSpaceId),
  ]);
  const listening = [
    connectManager.addConnectStatusListener((status) => status === ConnectStatus.connected && forgetChats()),
    chatManager.addMessageListener(forgetFollowed),
    chatManager.addCommandListener(forgetFollowed),
    subscribeBus('conversation-list-refreshed', letOthersBegin),
  ];
  setTimeout(() => {
    for (const end of [...listening, forgetChats, forgetFollowed, letOthersBegin]) end();
  }, LONGEST_HOLD_MS);
}
