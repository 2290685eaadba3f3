/*
 * Keeps the current user's screenshot settings, read from local storage, and calls its listeners
 * when another user is set.
 */
import { ListenerList } from '@/framework/registry/listenerList';
import { readStoredJson, safeLocalStorage } from '@/framework/session/safeStorage';
import { isJsonObject } from '@/imClient/frames';

const STORAGE_KEY = 'zuno.screenshot.v1';

interface ScreenshotSettings {
  hideChatWindow: boolean;
}

function readSettings(key: string): ScreenshotSettings {
  const stored = readStoredJson(safeLocalStorage, key);
  // Only a stored `true` counts; a missing entry, a value that isn't an object or another type
  // gives false.
  return { hideChatWindow: isJsonObject(stored) && stored.hideChatWindow === true };
}

/** This device's screenshot settings, kept for each user apart. */
class ScreenshotSettingsStore {
  readonly #listeners = new ListenerList();
  #settings = readSettings(STORAGE_KEY);

  readonly getSnapshot = (): ScreenshotSettings => this.#settings;

  readonly subscribe = (listener: () => void): (() => void) => this.#listeners.add(listener);

  setUserId(uid: string): void {
    // The uid is encoded to form the key, and an empty uid falls back to the shared one.
    this.#settings = readSettings(uid ? `${STORAGE_KEY}.${encodeURIComponent(uid)}` : STORAGE_KEY);
    this.#listeners.call();
  }
}

export const screenshotSettingsStore = new ScreenshotSettingsStore();
