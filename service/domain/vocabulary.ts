import type { Service } from '../service';
import { nextNumber, table } from '../store/table';

/** An empty address means that the client has the picture itself. */
export const customEmojis = {
  version: 1,
  list: ['使命必达', '崇尚行动', '有品位', '尚方宝剑'].map((name) => ({ key: `[${name}]`, name, url: '' })),
};

/** Words that clients mask in the messages they show. */
export const prohibitedWords = table<{ content: string; version: number }>('prohibitedWords');

export function prohibitWord(service: Service, content: string): void {
  if (prohibitedWords(service).has(content)) return;
  prohibitedWords(service).set(content, { content, version: nextNumber(service, 'prohibitedWord') });
}
