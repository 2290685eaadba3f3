// Hits as the service sends them, to `SearchItem`s. Senders wrote much of them, so a field of the wrong kind is missing.
import { ZERuv } from '@/framework/app/ZERuv';
import { personName } from '@/im/channels/channelName';
import { decodeMention, finiteNumberOf, textOf } from '@/imClient/contents';
import { isJsonObject, type JsonObject } from '@/imClient/frames';
import { withLinkWords } from '@/messages/clipboard/writtenLinks';
import { textReader } from '@/messages/digest/textReader';
import { amountOf, idOf, numberOf, recordOf, recordsOf } from '@/messages/payload';
import { decodeBlock } from '@/messages/text/richTextContent';
import { monthLabel, toSeconds } from './searchDates';
import type { ForwardInnerMessage, SearchForward, SearchItem, SearchMedia, SearchRichText } from './searchRecords';

/** Turns a path on the service, without its leading slashes, into an address. */
export interface SearchAssetResolver {
  image(path: string): string;
  file(path: string): string;
}

/** The conversation of a hit that names none. */
export interface MappingContext {
  channelId: string;
  channelType: number;
}

export type HitMapper = (
  hit: JsonObject,
  context: MappingContext,
  assets?: SearchAssetResolver,
) => SearchItem | undefined;

/**
 * The data source is looked up at each call, not when this module loads, so it may be set up
 * later.
 */
const serviceAssets: SearchAssetResolver = {
  image: (path) => ZERuv.dataSource.commonDataSource.getImageURL(path),
  file: (path) => ZERuv.dataSource.commonDataSource.getFileURL(path),
};

/**
 * `message_kind` decides the shape. Pictures and videos leave early with their media, forwards and
 * quotes get their own kind, and everything else, such as `poll`, becomes plain text instead of
 * being dropped.
 */
export function mapMessageHit(hit: JsonObject, context: MappingContext, assets = serviceAssets): SearchItem {
  const common = commonFields(hit, context, assets);
  // The blocks of a rich text hold no Markdown.
  const found = textOf(hit.snippet);
  // An empty snippet has to become undefined here, because the `??` further down would keep an
  // empty string and never reach the plain text of the rich text.
  const snippet = filledText(hit.rich_text ? found : readFound(withLinkWords(found)));
  const kind = hit.message_kind;
  if (kind === 'image' || kind === 'video') {
    const media = mediaFields(hit, assets);
    // A picture uses its thumbnail as address and preview too. For a video the thumbnail is only a
    // still, so both stay undefined.
    const url = kind === 'image' ? media.thumbUrl : undefined;
    return { ...common, kind, text: snippet ?? '', matchReason: snippet, media: { ...media, url, previewUrl: url } };
  }

  const richText = normalizeRichText(hit.rich_text);
  // The snippet wins even over a longer plain text, since it carries the marks of what was found.
  const matchReason = snippet ?? richText?.plain;
  const message = { ...common, text: matchReason ?? '', matchReason, richText };
  if (kind === 'forward') return { ...message, kind: 'merge_forward', forward: forwardOf(hit) };
  return { ...message, kind: kind === 'quote' ? 'quote' : 'text' };
}

/** What was found in a message, as the list of chats would show it. To the reader, the service's tags are letters. */
function readFound(found: string): string {
  // Two Unicode noncharacters, which ordinary text has no use for. As single characters they let
  // the reader see the asterisks of `**<mark>Rel</mark>ease**` as a pair around one word.
  const tags = { '<mark>': '\ufdee', '</mark>': '\ufdef' };
  // Tags match in either case and are put back in lower case, so `<MARK>` returns as `<mark>`.
  const written = found.replace(/<\/?mark>/gi, (tag) => tags[tag.toLowerCase() as keyof typeof tags]);
  const read = textReader.current?.(written) ?? written;
  // One that was found by the address of its link stays as it was written.
  if (read.split('\ufdee').length < written.split('\ufdee').length) return found;
  return read.replaceAll('\ufdee', '<mark>').replaceAll('\ufdef', '</mark>');
}

/**
 * The file's addresses are used just as they were sent; `assets` serves only the sender's picture.
 * `url` prefers the preview, then the download, and is empty when there is neither.
 */
export function mapFileHit(hit: JsonObject, context: MappingContext, assets = serviceAssets): SearchItem {
  const previewUrl = filledText(hit.preview_url);
  const downloadUrl = filledText(hit.download_url);
  const file = {
    name: textOf(hit.file_name),
    size: amountOf(hit.file_size_bytes),
    extension: filledText(hit.file_ext),
    url: previewUrl ?? downloadUrl ?? '',
    downloadUrl,
    previewUrl,
    nameHighlight: decodeServerEscapedHighlight(textOf(hit.name_highlight)) || undefined,
    contentSnippet: decodeServerEscapedHighlight(textOf(hit.content_snippet)) || undefined,
  };
  return { ...commonFields(hit, context, assets), kind: 'file', file };
}

export function mapMediaHit(hit: JsonObject, context: MappingContext, assets = serviceAssets): SearchItem {
  // Whatever isn't called a video is treated as an image, which also decides the resolver for the
  // preview and the stored address. Downloads go through the file resolver in both cases.
  const kind = hit.media_kind === 'video' ? 'video' : 'image';
  const resolve = kind === 'image' ? assets.image : assets.file;
  const previewUrl = addressOf(hit.preview_url, resolve);
  const downloadUrl = addressOf(hit.download_url, assets.file);
  // The first field with any text wins, in this order. With an empty `url` and a `video_url` of
  // `//a.mp4`, the latter is taken.
  const stored = [hit.media_url, hit.url, hit.file_url, hit.image_url, hit.video_url].find(filledText);
  const url = previewUrl ?? addressOf(stored, resolve) ?? downloadUrl;
  const media = { ...mediaFields(hit, assets), url, previewUrl, downloadUrl };
  return { ...commonFields(hit, context, assets), kind, media };
}

/**
 * A map accepts a `result_type` of any kind as a key and, unlike an object, doesn't answer to
 * inherited names such as `constructor`.
 */
const MAPPERS = new Map<unknown, HitMapper>([
  ['message', mapMessageHit],
  ['file', mapFileHit],
  ['media', mapMediaHit],
]);

/** Nothing for a kind of hit that only a newer client knows, or one without its payload. */
export function mapCombinedHit(hit: JsonObject, context: MappingContext, assets = serviceAssets) {
  // The payload lies under the key that `result_type` names, while `sorted_at` stands beside it on
  // the outer hit.
  const payload = hit[textOf(hit.result_type)];
  const item = isJsonObject(payload) ? MAPPERS.get(hit.result_type)?.(payload, context, assets) : undefined;
  return item && hit.sorted_at ? { ...item, timestamp: sentAtToSeconds(hit.sorted_at) } : item;
}

function commonFields(hit: JsonObject, context: MappingContext, assets: SearchAssetResolver): Omit<SearchItem, 'kind'> {
  const messageId = idOf(hit.message_id);
  const messageSeq = numberOf(hit.message_seq);
  const uid = textOf(hit.sender_id);
  // An empty id falls back to the conversation searched in, hence `||`. The type below uses `??`,
  // so that a 0 from the service would count.
  const channelId = textOf(hit.channel_id) || context.channelId;
  const channelType = finiteNumberOf(hit.channel_type) ?? context.channelType;
  const chat = { channelID: channelId, channelType };
  return {
    id: messageId || String(messageSeq),
    messageId,
    messageSeq,
    channelId,
    channelType,
    senderUid: uid,
    sender: {
      uid,
      name: personName(uid, textOf(hit.sender_name), chat) || uid,
      avatarUrl: addressOf(hit.sender_avatar_url, assets.image),
    },
    timestamp: sentAtToSeconds(hit.sent_at),
  };
}

function mediaFields(hit: JsonObject, assets: SearchAssetResolver): SearchMedia {
  // Missing stays undefined and 0 stays 0; 1500 ms become 2 seconds.
  const milliseconds = finiteNumberOf(hit.duration_ms);
  return {
    thumbUrl: addressOf(hit.thumb_url, assets.image),
    duration: milliseconds && Math.round(milliseconds / 1000),
    width: finiteNumberOf(hit.width),
    height: finiteNumberOf(hit.height),
    monthBucket: textOf(hit.month_bucket) || monthLabel(sentAtToSeconds(hit.sent_at)),
  };
}

/**
 * Inner messages that are no list stay undefined, which keeps "not sent" apart from an empty
 * history. `forwardLines` can then still give the number of children.
 */
function forwardOf({ outer_preview, inner_messages }: JsonObject): SearchForward {
  const { title, child_count } = recordOf(outer_preview);
  return {
    title: textOf(title),
    innerMessages: Array.isArray(inner_messages) ? recordsOf(inner_messages).map(mapForwardInnerMessage) : undefined,
    childCount: finiteNumberOf(child_count),
  };
}

function mapForwardInnerMessage(inner: JsonObject): ForwardInnerMessage {
  return {
    messageId: idOf(inner.message_id),
    type: numberOf(inner.type),
    text: readFound(textOf(inner.search_text)),
    senderUid: filledText(inner.sender_id),
    senderName: filledText(personName(textOf(inner.sender_id), textOf(inner.sender_name))),
    timestamp: optionalSentAtToSeconds(inner.sent_at),
  };
}

function normalizeRichText(value: unknown): SearchRichText | undefined {
  const json = recordOf(value);
  // Blocks that decode to no type are dropped. If neither a block nor plain text remains, the
  // message counts as having no rich text, as it does when the field is missing.
  const content = recordsOf(json.content)
    .map(decodeBlock)
    .filter((block) => block.type);
  const plain = filledText(json.plain);
  if (content.length === 0 && !plain) return undefined;
  const mention = decodeMention(json.mention);
  // Positions outside these bounds couldn't be cut from the text.
  const entities = mention?.entities?.filter(({ offset, length }) => offset >= 0 && length > 0);
  return { content, plain, mention: mention && { ...mention, entities } };
}

/**
 * The pattern below lists the same five. An entity added here alone would stay undecoded.
 */
const ENTITIES: Record<string, string> = { '&lt;': '<', '&gt;': '>', '&#34;': '"', '&#39;': "'", '&amp;': '&' };

/** In one pass, so that `&amp;lt;` is decoded only once. */
function decodeServerEscapedHighlight(text: string): string {
  return text.replace(/&(?:lt|gt|#34|#39|amp);/g, (entity) => ENTITIES[entity] ?? entity);
}

/**
 * Full addresses pass unchanged. Anything else is a path on the service, even `//a.mp4`, which a
 * browser would read as a host.
 */
function addressOf(value: unknown, resolve: (path: string) => string): string | undefined {
  const address = filledText(value);
  return !address || /^(?:https?|data|blob):/i.test(address) ? address : resolve(address.replace(/^\/+/, ''));
}

/**
 * An unreadable date gives NaN seconds, which end up as undefined.
 */
function optionalSentAtToSeconds(value: unknown): number | undefined {
  return finiteNumberOf(toSeconds(new Date(textOf(value))));
}

function sentAtToSeconds(value: unknown): number {
  return optionalSentAtToSeconds(value) ?? toSeconds(new Date());
}

/**
 * Turns empty text into undefined, so that `??` can move on to the next choice.
 */
function filledText(value: unknown): string | undefined {
  return textOf(value) || undefined;
}
