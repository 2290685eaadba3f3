import { escapeRegExp } from '@/framework/format/escapeRegExp';
import { ListenerList } from '@/framework/registry/listenerList';
import { APIClient } from '@/framework/rest/apiClient';
import { readStoredJson, type SafeStorage, safeLocalStorage } from '@/framework/session/safeStorage';
import { isJsonObject } from '@/imClient/frames';
import { BUILTIN_CUSTOM_EMOJIS, UNICODE_EMOJIS } from './builtInEmoji';
import { type ManifestItem, manifestSignature, resolveManifestUrl, sanitizeManifestList } from './emojiManifest';

export const EMOJI_MANIFEST_CACHE_KEY = 'emoji_manifest_v1';

/** A skin tone, a joiner or a variation selector. */
const SIGN_GOES_ON = '\\ud83c[\\udffb-\\udfff]|\\u200d|\\ufe0f';

export interface Emoji {
  /** The text that stands for the emoji. */
  key: string;
  name: string;
  image: string;
}

declare module '@/framework/registry/slots' {
  interface EmojiService extends Pick<DefaultEmojiService, keyof DefaultEmojiService> {}
}

type EmojiApi = Pick<APIClient, 'get' | 'config'>;

/** Every emoji that the client draws as a picture: a fixed Unicode set, and the custom ones of the service. */
export class DefaultEmojiService {
  static #shared?: DefaultEmojiService;

  static get shared(): DefaultEmojiService {
    DefaultEmojiService.#shared ??= new DefaultEmojiService();
    return DefaultEmojiService.#shared;
  }

  readonly #api: EmojiApi;
  readonly #storage: SafeStorage;
  readonly #listeners = new ListenerList((error) => console.warn('[EmojiService] onChange listener threw', error));
  #customItems: ManifestItem[] = [];
  /** Custom keys come first, which is also their rank in the pattern. */
  #byKey = new Map<string, Emoji>();
  #pattern?: RegExp;

  constructor(api: EmojiApi = APIClient.shared, storage = safeLocalStorage) {
    this.#api = api;
    this.#storage = storage;
    const cached = this.#readCache();
    const builtIn = BUILTIN_CUSTOM_EMOJIS.map(({ key }) => ({ key, name: key.slice(1, -1), url: '' }));
    this.#rebuild(cached.length > 0 ? cached : builtIn);
  }

  /** Finds the first key in a text, in its one capturing group; not one that is only a part of a longer sign. */
  emojiRegExp(): RegExp {
    this.#pattern ??= new RegExp(
      `(?<!\\u200d)(${[...this.#byKey.keys()].map(escapeRegExp).join('|')})(?!${SIGN_GOES_ON})`,
    );
    return this.#pattern;
  }

  getImage(key: string): string {
    return this.#byKey.get(key)?.image ?? '';
  }

  getAllEmoji(): Emoji[] {
    return [...this.#byKey.values()];
  }

  isCustomEmoji(key: string): boolean {
    return this.#customItems.some((item) => item.key === key);
  }

  /** After a failure the present table stays. */
  async load(): Promise<void> {
    const manifest = await this.#api.get('common/emojis');
    if (!isJsonObject(manifest) || !Array.isArray(manifest.list)) return;
    this.applyManifest(manifest);
    const { version = 0, list } = manifest;
    this.#storage.setItem(EMOJI_MANIFEST_CACHE_KEY, JSON.stringify({ version, list }));
  }

  applyManifest(manifest: { list?: unknown }): void {
    const before = manifestSignature(this.#customItems);
    this.#rebuild(sanitizeManifestList(manifest.list));
    if (manifestSignature(this.#customItems) !== before) this.#listeners.call();
  }

  onChange(listener: () => void): () => void {
    return this.#listeners.add(listener);
  }

  #readCache(): ManifestItem[] {
    const cached = readStoredJson(this.#storage, EMOJI_MANIFEST_CACHE_KEY);
    return isJsonObject(cached) ? sanitizeManifestList(cached.list) : [];
  }

  #rebuild(customItems: ManifestItem[]): void {
    this.#customItems = customItems;
    this.#byKey = new Map(customItems.map((item) => [item.key, this.#toEmoji(item)]));
    for (const { key, baseId } of UNICODE_EMOJIS) {
      if (!this.#byKey.has(key)) this.#byKey.set(key, { key, name: baseId, image: localPicture(baseId) });
    }
    this.#pattern = undefined;
  }

  #toEmoji({ key, name, url }: ManifestItem): Emoji {
    const builtIn = BUILTIN_CUSTOM_EMOJIS.find((emoji) => emoji.key === key);
    const published = resolveManifestUrl(url, this.#api.config.apiURL, globalThis.location?.href);
    return { key, name, image: published || (builtIn ? localPicture(builtIn.baseId) : '') };
  }
}

function localPicture(baseId: string): string {
  return `/emoji/${baseId}.png`;
}
