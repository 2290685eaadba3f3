import { APIClient } from '@/framework/rest/apiClient';
import { type SafeStorage, safeSessionStorage } from '@/framework/session/safeStorage';
import { type MessageContent, PlainTextContent, textOf } from '@/imClient/contents';
import { listOf } from '../sources/sourceRecords';
import { WordFilter } from './wordFilter';

const STORAGE_KEY = 'prohibitwords';

interface ProhibitedWord {
  content: string;
  version: number;
}

type WordStorage = Pick<SafeStorage, 'getItem' | 'setItem'>;

/** The service's list of words that the client masks in the messages it shows. Nothing is masked on sending. */
export class ProhibitwordsService {
  static readonly shared = new ProhibitwordsService();

  readonly #api: Pick<APIClient, 'get'>;
  readonly #storage: WordStorage;
  readonly #filter = new WordFilter();
  #words: ProhibitedWord[] = [];

  constructor(api: Pick<APIClient, 'get'> = APIClient.shared, storage: WordStorage = safeSessionStorage) {
    this.#api = api;
    this.#storage = storage;
    // In force before the first list of chats, which would otherwise be asked for twice.
    this.load();
    this.refresh();
  }

  /** Changes when words come in, so that what was masked before can be masked again. */
  get revision(): number {
    return this.#words.length;
  }

  async sync(): Promise<void> {
    const param = { version: this.#cursor };
    const answer = listOf(await this.#api.get<ProhibitedWord[]>('message/prohibit_words/sync', { param }));
    // Read again: an overlapping sync may have brought some of them meanwhile.
    const cursor = this.#cursor;
    const added = answer.filter(({ version }) => version > cursor);
    if (added.length === 0) return;
    this.#words = [...this.#words, ...added];
    this.refresh();
    this.save();
  }

  load(): void {
    const stored = this.#storage.getItem(STORAGE_KEY);
    if (!stored) return;
    try {
      this.#words = listOf(JSON.parse(stored));
    } catch (error) {
      console.error('Failed to parse prohibitwords:', error);
      this.#words = [];
    }
  }

  save(): void {
    this.#storage.setItem(STORAGE_KEY, JSON.stringify(this.#words));
  }

  refresh(): void {
    for (const { content } of this.#words) this.#filter.add(textOf(content));
  }

  filter(text: unknown): string {
    return this.#filter.filter(textOf(text));
  }

  /**
   * Masks a text content in place and answers whether its text changed. It still encodes what was written, so a
   * message that is yet to go out, a resend and a forward carry no asterisks.
   */
  maskContent(content: MessageContent | undefined): boolean {
    if (!(content instanceof PlainTextContent)) return false;
    const written = content.unmaskedText ?? content.text;
    const masked = this.filter(written);
    if (masked === content.text) return false;
    content.unmaskedText = written;
    content.text = masked;
    return true;
  }

  get #cursor(): number {
    return this.#words.at(-1)?.version ?? 0;
  }
}
