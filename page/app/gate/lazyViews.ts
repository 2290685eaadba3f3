// What the sign-in page doesn't need comes in three downloads.
import { lazy } from 'react';
import { ZERuv } from '@/framework/app/ZERuv';
import { chooseScreen, thisVisit } from './chooseScreen';

const loadMainWindow = () => import('./MainWindow');
const loadJoinScreens = () => import('./JoinScreens');
export const loadSessionWork = () => import('./SessionWork');

export const MainWindow = lazy(loadMainWindow);
export const JoinScreens = lazy(loadJoinScreens);

/** Starts the downloads that this visit needs side by side with the texts, instead of after the first render. */
export function preloadFirstScreen(): void {
  const { kind } = chooseScreen(thisVisit());
  // A download that fails is reported by the view that needs it.
  void Promise.allSettled([
    (kind === 'inviteLanding' || kind === 'spaceGate') && loadJoinScreens(),
    (kind === 'main' || kind === 'spaceGate') && loadMainWindow(),
    ZERuv.shared.isLogined() && loadSessionWork(),
  ]);
}
