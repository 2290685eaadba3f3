import { decodeMention, type MessageContent, UploadContent } from '@/imClient/contents';
import { isJsonObject, type JsonObject } from '@/imClient/frames';

interface Injection {
  /** Given for a person chat only: there the content is all that tells in which space it was sent. Empty for none. */
  spaceId?: string;
  mentionHumans?: boolean;
  mentionAis?: boolean;
}

/**
 * The content to hand to the IM client. It is a view that inherits from the given one: it is of the same class
 * and reads the same fields, but what an upload writes lands on the view. So one content can go to many channels.
 */
export function wrapSendContentForInjection<Content extends MessageContent>(
  content: Content,
  { spaceId, mentionHumans, mentionAis }: Injection,
): Content {
  const entities = [content.mention, decodeMention(content.contentObj?.mention)]
    .map((mention) => mention?.entities)
    .find((list) => list?.length);
  const mention = { ...(entities && { entities }), ...(mentionHumans && { humans: 1 }), ...(mentionAis && { ais: 1 }) };
  const hasMention = Object.keys(mention).length > 0;
  if (spaceId === undefined && !hasMention && !(content instanceof UploadContent)) return content;

  const inject = (json: JsonObject): JsonObject => ({
    ...json,
    // It may name one already, as a forwarded or resent message does.
    ...(spaceId !== undefined && { space_id: spaceId || undefined }),
    ...(hasMention && { mention: { ...(isJsonObject(json.mention) && json.mention), ...mention } }),
  });
  const view: Content = Object.create(content);
  view.encodeJSON = function () {
    return inject(content.encodeJSON.call(this));
  };
  view.encodePayload = function () {
    return inject(content.encodePayload.call(this));
  };
  // Made at each read, because a forward of this message must find the address that the upload has written.
  return Object.defineProperty(view, 'contentObj', {
    get(this: Content) {
      if (content.contentObj) return inject(content.contentObj);
      // A class without an encoding of its own reads `contentObj`, which must not lead back here.
      const ownJson = content.encodeJSON.call(Object.create(this, { contentObj: { value: undefined } }));
      return inject({ ...ownJson, type: content.contentType });
    },
  });
}
