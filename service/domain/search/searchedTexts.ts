import { isJsonObject } from '@/imClient/frames';
import { ContentType, textOf } from '../../im/protocol';
import type { Service } from '../../service';
import type { Payload } from '../../store/MessageLog';
import { table } from '../../store/table';
import { keyOfAddress, objects } from '../objects';
import type { Keyword } from './keyword';

const SEARCHED_BYTES = 1024 * 1024;
const TEXT_TYPES = /^text\/|^application\/([\w.-]+\+)?(x-nd)?(jsonl?|xml|yaml)\b/;

/** By the hash of the content, which never changes. */
const fileTexts = table<string>('searchedFileTexts', { saved: false });

export const recordsIn = (value: unknown): Payload[] => (Array.isArray(value) ? value.filter(isJsonObject) : []);

export const burnsAfterReading = (payload: Payload) => payload.flame === 1;

/** What a message says by itself: its text, the name of its file, or the title of the history that it forwards. */
export function ownText(payload: Payload): string {
  switch (payload.type) {
    case ContentType.text:
      return textOf(payload.content);
    case ContentType.richText:
      return textOf(payload.plain) || recordsIn(payload.content).reduce((all, { text }) => all + textOf(text), '');
    case ContentType.file:
      return textOf(payload.name);
    case ContentType.forwardedHistory:
      return textOf(payload.title);
    default:
      return '';
  }
}

/** A text with pictures counts as a picture, too, which is its first one. Any other message is what it is. */
export function asMedia(payload: Payload): Payload {
  const blocks = payload.type === ContentType.richText ? recordsIn(payload.content) : [];
  const picture = blocks.find(({ type, url }) => type === 'image' && textOf(url));
  return picture ? { ...picture, type: ContentType.image } : payload;
}

/** The messages of a forwarded history, with those of the histories inside it. */
export function* innerMessages(history: Payload): Generator<{ entry: Payload; payload: Payload }> {
  for (const entry of recordsIn(history.msgs)) {
    const { payload } = entry;
    if (!isJsonObject(payload) || burnsAfterReading(payload)) continue;
    if (payload.type === ContentType.forwardedHistory) yield* innerMessages(payload);
    else yield { entry, payload };
  }
}

/** The beginning of a file message's stored file; empty unless that is a text. */
export function fileText(service: Service, { url }: Payload): string {
  const object = objects(service).get(keyOfAddress(textOf(url)) ?? '');
  if (!object || !TEXT_TYPES.test(object.contentType)) return '';
  const text =
    fileTexts(service).get(object.hash) ??
    new TextDecoder().decode(service.store.blobs.read(object.blobId, 0, Math.min(object.size, SEARCHED_BYTES)));
  fileTexts(service).set(object.hash, text);
  return text;
}

/** Pictures and videos have no text, so they are found only without a keyword. */
export function holdsKeyword(service: Service, payload: Payload, keyword: Keyword): boolean {
  if (keyword.isEmpty || keyword.isIn(ownText(payload))) return true;
  if (payload.type === ContentType.file) return keyword.isIn(fileText(service, payload));
  if (payload.type !== ContentType.forwardedHistory) return false;
  return [...innerMessages(payload)].some((inner) => keyword.isIn(ownText(inner.payload)));
}

export function extensionOf({ extension, name }: Payload): string {
  return (textOf(extension).replace(/^\./, '') || /\.([^.]+)$/.exec(textOf(name))?.[1] || '').toLowerCase();
}
