import { ListenerList } from '@/framework/registry/listenerList';
import { safeLocalStorage } from '@/framework/session/safeStorage';

const STORAGE_KEY = 'zuno.screenshot.v1';

interface ScreenshotSettings {
  hideChatWindow: boolean;
}

function readSettings(key: string): ScreenshotSettings {
  try {
    return { hideChatWindow: JSON.parse(safeLocalStorage.getItem(key) ?? '{}').hideChatWindow === true };
  } catch {
    return { hideChatWindow: false };
  }
}

/** This device's screenshot settings, kept for each user apart. */
class ScreenshotSettingsStore {
  readonly #listeners = new ListenerList();
  #settings = readSettings(STORAGE_KEY);

  readonly getSnapshot = (): ScreenshotSettings => this.#settings;

  readonly subscribe = (listener: () => void): (() => void) => this.#listeners.add(listener);

  setUserId(uid: string): void {
    this.#settings = readSettings(uid ? `${STORAGE_KEY}.${encodeURIComponent(uid)}` : STORAGE_KEY);
    this.#listeners.call();
  }
}

export const screenshotSettingsStore = new ScreenshotSettingsStore();
