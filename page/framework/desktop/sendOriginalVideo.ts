/*
 * Keeps one on/off choice in local storage and tells subscribers in this page when the setter is
 * called.
 */
import { ListenerList } from '../registry/listenerList';
import { safeLocalStorage } from '../session/safeStorage';

const KEY = 'zuno.videoCompress.sendOriginalVideo.v1';
const listeners = new ListenerList<[isOn: boolean]>();

/** Whether large videos go out as they are, without the shell's compression. */
export function getSendOriginalVideo(): boolean {
  // A missing entry counts as off, as does a value other than "1".
  return safeLocalStorage.getItem(KEY) === '1';
}

/**
 * The value is stored before the listeners run, so one that reads it back finds the new choice.
 */
export function setSendOriginalVideo(isOn: boolean): void {
  safeLocalStorage.setItem(KEY, isOn ? '1' : '0');
  listeners.call(isOn);
}

export function subscribeSendOriginalVideo(listener: (isOn: boolean) => void): () => void {
  return listeners.add(listener);
}
