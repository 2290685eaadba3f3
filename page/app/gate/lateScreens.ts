// What the sign-in page doesn't need comes in three downloads, each side by side with the texts and with what
// an earlier page has left.
import { ZERuv } from '@/framework/app/ZERuv';
import { recoverStorages } from '@/framework/durable/durableStorage';
import { lateCode } from '@/framework/late/lateCode';
import { loadBaseTexts } from '@/framework/text/i18n';
import { chooseScreen, thisVisit } from './chooseScreen';

function withTexts<Code>(download: () => Promise<Code>) {
  return lateCode(async () => (await Promise.all([download(), loadBaseTexts(), recoverStorages()]))[0]);
}

export const mainWindow = withTexts(() => import('./MainWindow').then((m) => m.MainWindow));
export const joinScreens = withTexts(() => import('./JoinScreens').then((m) => m.JoinScreens));
export const sessionWork = withTexts(() => import('./SessionWork').then((m) => m.SessionWork));

/** Starts the downloads that this visit needs side by side with the first texts, instead of after the first render. */
export function preloadFirstScreen(): void {
  const { kind } = chooseScreen(thisVisit());
  if (kind === 'inviteLanding' || kind === 'spaceGate') joinScreens.retry();
  if (kind === 'main' || kind === 'spaceGate') mainWindow.retry();
  if (ZERuv.shared.isLogined()) sessionWork.retry();
}
