import { ListenerList } from '@/framework/registry/listenerList';
import { readStoredJson, safeLocalStorage } from '@/framework/session/safeStorage';
import { isJsonObject, type JsonObject } from '@/imClient/frames';
import {
  LOCAL_FIELDS,
  normalizeLocalUrl,
  normalizeVoiceSettings,
  VOICE_PROTOCOL_VERSION,
  type VoiceSettings,
} from './voiceSettings';

const BASE_KEY = 'zuno.voice-input.v1';

/** What is noted beside a record: that the user has changed it, and which migrations have had their turn. */
type Marker =
  | 'user-configured'
  | 'local-settings-user-configured'
  | 'legacy-local-config-migrated'
  | `legacy-space-setting-migrated.${string}`;

/** This device's preferences for voice input, kept for each user apart. */
class VoiceSettingsStore {
  readonly #listeners = new ListenerList<[Readonly<VoiceSettings>]>();
  #key = BASE_KEY;
  #settings = normalizeVoiceSettings(this.stored);

  constructor() {
    // A write stores the whole record, so one from a stale copy would undo what another window has chosen.
    globalThis.addEventListener?.('storage', ({ key }) => key === this.#key && this.#read());
  }

  /** The same object until something has changed. */
  readonly get = (): Readonly<VoiceSettings> => this.#settings;

  readonly subscribe = (listener: (settings: Readonly<VoiceSettings>) => void) => this.#listeners.add(listener);

  get knowsUser(): boolean {
    return this.#key !== BASE_KEY;
  }

  /** The record as it lies in storage, unchecked. */
  get stored(): JsonObject | undefined {
    const record = readStoredJson(safeLocalStorage, this.#key);
    return isJsonObject(record) ? record : undefined;
  }

  /** Throws, and changes nothing, when the storage refuses. */
  set(patch: Partial<VoiceSettings>): Readonly<VoiceSettings> {
    if (!this.#write(patch)) throw new Error('The voice settings could not be stored');
    this.mark('user-configured');
    if (LOCAL_FIELDS.some((field) => field in patch)) this.mark('local-settings-user-configured');
    return this.#publish();
  }

  /** A change that the program makes, which doesn't count as the user's choice. Answers whether it was stored. */
  setInternal(patch: Partial<VoiceSettings>): boolean {
    const isStored = this.#write(patch);
    if (isStored) this.#publish();
    return isStored;
  }

  acknowledge(protocolVersion = VOICE_PROTOCOL_VERSION): Readonly<VoiceSettings> {
    return this.set({ consent: { protocolVersion, ackedAt: new Date().toISOString() } });
  }

  /** The defaults then count as chosen, so no migration changes them. */
  reset(): void {
    safeLocalStorage.removeItem(this.#key);
    this.mark('user-configured');
    this.mark('local-settings-user-configured');
    this.#settings = normalizeVoiceSettings();
    this.#publish();
  }

  setUserId(uid: string): void {
    this.#key = uid ? `${BASE_KEY}.${encodeURIComponent(uid)}` : BASE_KEY;
    this.#read();
  }

  isMarked(marker: Marker): boolean {
    return safeLocalStorage.getItem(`${this.#key}.${marker}`) === '1';
  }

  mark(marker: Marker): void {
    safeLocalStorage.setItem(`${this.#key}.${marker}`, '1');
  }

  #read(): void {
    this.#settings = normalizeVoiceSettings(this.stored);
    this.#publish();
  }

  #write(patch: Partial<VoiceSettings>): boolean {
    const before = this.#settings;
    const next = {
      ...before,
      ...patch,
      localProbeUrl: normalizeLocalUrl(patch.localProbeUrl, before.localProbeUrl),
      localTranscribeUrl: normalizeLocalUrl(patch.localTranscribeUrl, before.localTranscribeUrl),
    };
    const isStored = safeLocalStorage.setItem(this.#key, JSON.stringify(next));
    if (isStored) this.#settings = next;
    return isStored;
  }

  #publish(): Readonly<VoiceSettings> {
    this.#listeners.call(this.#settings);
    return this.#settings;
  }
}

export const voiceSettingsStore = new VoiceSettingsStore();
