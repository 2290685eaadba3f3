/*
 * Turns a match into the record that a search answers with: the shared fields of room, sender and
 * time come first, then those of its kind. The combined form chooses between file, media and
 * message and nests the chosen hit under the name of that kind. Media fields are built in one
 * place for both message and media hits, which then rename or drop some of them.
 */
import { ContentType, numberOf, textOf } from '../../im/protocol';
import type { Payload } from '../../store/MessageLog';
import { senderNameOf } from '../messageRecords';
import { downloadUrl, keyOfAddress, objects } from '../objects';
import { channelFields } from '../rooms';
import { isoTime } from '../time';
import { nameOf } from '../users';
import type { Keyword } from './keyword';
import type { Match, Searcher } from './matches';
import { asMedia, extensionOf, fileText, innerMessages, ownText, recordsIn } from './searchedTexts';

// Matches in the forms of the wire.

const INNER_MESSAGES_SHOWN = 4;

export type ToHit = (searcher: Searcher, match: Match, keyword: Keyword) => object;

const isMedia = ({ type }: Payload) => type === ContentType.image || type === ContentType.video;

/**
 * Zero counts as unknown and becomes undefined, so a missing width or duration does not read as a
 * real 0.
 */
const amountOf = (value: unknown) => numberOf(value) || undefined;

/** A sender writes these addresses, so only those that lead into the object store are handed on. */
function addressOf({ service, origin }: Searcher, stored: unknown): string | undefined {
  const key = keyOfAddress(textOf(stored));
  return key && objects(service).has(key) ? downloadUrl(origin, key) : undefined;
}

function commonFields({ service, uid, origin }: Searcher, { room, message }: Match) {
  return {
    message_id: message.id,
    message_seq: message.seq,
    ...channelFields(room, uid),
    sender_id: message.fromUid,
    sender_name: senderNameOf(service, message),
    sender_avatar_url: `${origin}/v1/users/${message.fromUid}/avatar`,
    sent_at: isoTime(message.timestamp),
  };
}

function mediaFields(searcher: Searcher, payload: Payload) {
  const isVideo = payload.type === ContentType.video;
  // Where the payload lists images, address and measures come from the first of them, otherwise
  // from the payload itself.
  const shown = recordsIn(payload.images)[0] ?? payload;
  const url = addressOf(searcher, shown.url);
  return {
    kind: isVideo ? 'video' : 'image',
    url,
    thumb_url: isVideo ? addressOf(searcher, payload.cover) : url,
    duration_ms: amountOf(numberOf(payload.second) * 1000),
    width: amountOf(shown.width),
    height: amountOf(shown.height),
  };
}

/** The inner messages that match, or the first ones where none does. */
function forwardFields({ service }: Searcher, history: Payload, keyword: Keyword) {
  // This list is flat and leaves out messages that burn after reading, while child_count counts
  // the direct entries. A history of one text and one inner history with three texts has a
  // child_count of 2, yet four messages to choose from.
  const all = [...innerMessages(history)];
  const matching = all.filter(({ payload }) => keyword.isIn(ownText(payload)));
  return {
    message_kind: 'forward',
    outer_preview: { title: keyword.mark(ownText(history)), child_count: recordsIn(history.msgs).length },
    inner_messages: (matching.length > 0 ? matching : all).slice(0, INNER_MESSAGES_SHOWN).map(({ entry, payload }) => {
      // The timestamp comes in seconds. An invalid date gives null from toJSON, where toISOString
      // would throw, so one bad entry does not spoil the whole hit.
      const sentAt = new Date(numberOf(entry.timestamp) * 1000);
      return {
        message_id: textOf(entry.message_id),
        type: amountOf(payload.type),
        search_text: keyword.snippet(ownText(payload)),
        sender_id: textOf(entry.from_uid),
        sender_name: nameOf(service, textOf(entry.from_uid)),
        sent_at: sentAt.toJSON() ?? undefined,
      };
    }),
  };
}

function richTextFields(searcher: Searcher, payload: Payload) {
  // The address is set after the spread, so a sender's own url never gets through: it is replaced
  // by a download address or by undefined.
  const content = recordsIn(payload.content).map((block) => ({ ...block, url: addressOf(searcher, block.url) }));
  return { rich_text: { content, plain: ownText(payload), mention: payload.mention } };
}

export const messageHit: ToHit = (searcher, match, keyword) => {
  const { payload } = match;
  if (isMedia(payload)) {
    // The full address is dropped here. A picture still has it as thumb_url, while a video keeps
    // only the address of its cover.
    const { kind, url: _, ...picture } = mediaFields(searcher, payload);
    return { ...commonFields(searcher, match), message_kind: kind, ...picture };
  }
  // Later fields win, so a forwarded history replaces 'text' or 'quote' with 'forward'. Whether it
  // is a quote is read from the message as first stored, not from its edited payload.
  return {
    ...commonFields(searcher, match),
    message_kind: match.message.payload.reply ? 'quote' : 'text',
    snippet: keyword.snippet(ownText(payload)),
    ...(payload.type === ContentType.richText && richTextFields(searcher, payload)),
    ...(payload.type === ContentType.forwardedHistory && forwardFields(searcher, payload, keyword)),
  };
};

export const mediaHit: ToHit = (searcher, match) => {
  // A rich text is shown as its first picture here, although the combined form treats the same
  // message as a text.
  const { kind, url, ...picture } = mediaFields(searcher, asMedia(match.payload));
  return { ...commonFields(searcher, match), media_kind: kind, preview_url: url, download_url: url, ...picture };
};

export const fileHit: ToHit = (searcher, match, keyword) => {
  const { payload } = match;
  const name = ownText(payload);
  const url = addressOf(searcher, payload.url);
  // Without a keyword there is nothing to show from the content, so the stored file is not read.
  const content = keyword.isEmpty ? '' : fileText(searcher.service, payload);
  // An empty keyword is found in every text, so without the first test each file would get a
  // highlight.
  const isFoundIn = (text: string) => !keyword.isEmpty && keyword.isIn(text);
  return {
    ...commonFields(searcher, match),
    file_name: name,
    file_size_bytes: amountOf(payload.size) ?? 0,
    file_ext: extensionOf(payload),
    preview_url: url,
    download_url: url,
    name_highlight: isFoundIn(name) ? keyword.mark(name, { escaped: true }) : undefined,
    content_snippet: isFoundIn(content) ? keyword.snippet(content, { escaped: true }) : undefined,
  };
};

export const combinedHit: ToHit = (searcher, match, keyword) => {
  const kind = match.payload.type === ContentType.file ? 'file' : isMedia(match.payload) ? 'media' : 'message';
  const toHit = { file: fileHit, media: mediaHit, message: messageHit }[kind];
  return { result_type: kind, sorted_at: isoTime(match.time), [kind]: toHit(searcher, match, keyword) };
};
