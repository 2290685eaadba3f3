/*
 * Answers what kind of message something is: whether its content type counts as an attachment,
 * whether its author is an AI, and whether it is a summary tip. The tip is built and recognised
 * here from one template, so the two sides can't drift apart. Nothing is kept between calls.
 */
import { ZERuv } from '@/framework/app/ZERuv';
import { currentImRuntime } from '@/framework/im/currentImRuntime';
import { getImChannelInfo } from '@/imClient/cache/channelInfo';
import { CHANNEL_TYPE_PERSON } from '@/imClient/channelIds';
import { isJsonObject } from '@/imClient/frames';
import { MessageContentTypeConst } from '../model/contentTypes';
import { SYSTEM_BOTS } from '../model/roles';

const { image, gif, voice, smallVideo, file, richText } = MessageContentTypeConst;
const ATTACHMENT_CONTENT_TYPES: ReadonlySet<number | undefined> = new Set([
  image,
  gif,
  voice,
  smallVideo,
  file,
  richText,
]);

/** Part of the wire format: every client recognises a summary tip by this very text. */
const SUMMARY_TIP_TEMPLATE = '{0}总结了群聊内容';

export function isAttachmentContentType(contentType: number | undefined): boolean {
  return ATTACHMENT_CONTENT_TYPES.has(contentType);
}

/** Goes by what is cached; it never fetches. */
export function isMessageAuthorAi(
  uid: string | undefined,
  im = currentImRuntime(),
  assistantUids: readonly string[] = ZERuv.remoteConfig.zunoAssistantUids,
): boolean {
  // Comes first, so that an empty uid is no AI even if the list of assistants holds an empty
  // string.
  if (!uid) return false;
  const person = getImChannelInfo(im, { channelID: uid, channelType: CHANNEL_TYPE_PERSON });
  // Any one sign is enough. A person who isn't cached can still be known by the two lists.
  return person?.orgData.robot === 1 || assistantUids.includes(uid) || SYSTEM_BOTS.has(uid);
}

export function createSummaryTipPayload(uid: string, name: string) {
  return { content: SUMMARY_TIP_TEMPLATE, extra: [{ uid, name }] };
}

/** Takes a payload, or a content that holds one as its `content`. */
export function isSummaryTipContent(value: unknown): boolean {
  // A payload's own `content` is a string, so only a wrapping content is opened here.
  const payload = isJsonObject(value) && isJsonObject(value.content) ? value.content : value;
  if (!isJsonObject(payload) || payload.content !== SUMMARY_TIP_TEMPLATE) return false;
  // Becomes false unless there is exactly one author, and the check below then refuses it.
  const author: unknown = Array.isArray(payload.extra) && payload.extra.length === 1 && payload.extra[0];
  return isJsonObject(author) && typeof author.uid === 'string' && typeof author.name === 'string';
}
