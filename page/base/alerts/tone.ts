import { isDesktopPowered } from '@/framework/desktop/desktopBridge';
import { quickMuteStore } from '../quickMute/quickMuteStore';
import { allowedDuring, isDocumentFocusScene } from './decision';
import toneUrl from './msg-tip.mp3';

let messageTone: HTMLAudioElement | undefined;

/** A browser plays nothing until the user has touched the page. */
export function isToneRefused(): boolean {
  return !isDesktopPowered() && navigator.userActivation?.hasBeenActive === false;
}

/** Whether it may sound is the caller's question. */
export function tipsAudio(): void {
  messageTone ??= new Audio(toneUrl);
  messageTone.currentTime = 0;
  messageTone.play().catch(() => {});
}

/** Sounds in every window, and also while notifications are switched off. */
export async function playFriendRequestTone(): Promise<void> {
  if (!isDocumentFocusScene() && allowedDuring(await quickMuteStore.getState()).playSound) tipsAudio();
}
