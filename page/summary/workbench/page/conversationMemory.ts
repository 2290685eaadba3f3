// What a reload or a closed panel must not lose: which conversation belongs to a place, and what was being typed there.

import { safeLocalStorage, safeSessionStorage } from '@/framework/session/safeStorage';
import type { ChannelRef } from '@/imClient/channelIds';

interface Place {
  uid: string;
  spaceId: string;
  /** The chat from which the workbench was opened. */
  channel?: ChannelRef;
}

/** All windows go on with the same conversation. The unsent text belongs to one window, and signing out removes it. */
export class ConversationMemory {
  readonly #sessionKey: string;
  readonly #textKey: string;

  constructor({ uid, spaceId, channel }: Place) {
    const parts = [uid, spaceId, ...(channel ? [channel.channelID, 'type', channel.channelType] : ['global'])];
    const place = parts.map(encodeURIComponent).join(':');
    this.#sessionKey = `summary-workbench-session:v2:${place}`;
    this.#textKey = `agent-chat-text:${place}`;
  }

  get sessionId(): string | undefined {
    return safeLocalStorage.getItem(this.#sessionKey) || undefined;
  }

  set sessionId(id: string | undefined) {
    if (id) safeLocalStorage.setItem(this.#sessionKey, id);
    else safeLocalStorage.removeItem(this.#sessionKey);
  }

  get text(): string {
    return safeSessionStorage.getItem(this.#textKey) ?? '';
  }

  set text(text: string) {
    if (text) safeSessionStorage.setItem(this.#textKey, text);
    else safeSessionStorage.removeItem(this.#textKey);
  }
}
