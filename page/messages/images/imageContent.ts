/*
 * Carries an image message both ways: the constructor builds one from a picked file, `decodeJSON`
 * fills one from a payload, and `encodeJSON` writes the payload. Several pictures are kept in
 * `images`, a single one in the fields of the message itself, and `getImageMessageImages` reads
 * either form.
 */
import { getExtension } from '@/framework/format/files';
import { t } from '@/framework/text/i18n';
import { MessageContentTypeConst } from '@/im/model/contentTypes';
import { nameOf, textOf, UploadContent } from '@/imClient/contents';
import type { JsonObject } from '@/imClient/frames';
import { amountOf, textsOf } from '../payload';
import { getImageMessageImages } from './messageImages';

/** One picture, or several that were sent as one message. */
export class ImageContent extends UploadContent {
  /** A local address to show until the picture is uploaded. */
  imgData?: string;
  /** Pixels; 0 when unknown. */
  width: number;
  height: number;
  caption: string;
  mentionUids: string[];
  name?: string;
  images?: { url: string; width: number; height: number; name?: string }[];

  constructor(file?: File, imgData?: string, width = 0, height = 0, caption = '', mentionUids: string[] = []) {
    super();
    this.file = file;
    this.name = file?.name;
    this.extension = getExtension('', file?.name);
    this.imgData = imgData;
    this.width = width;
    this.height = height;
    this.caption = caption;
    this.mentionUids = mentionUids;
  }

  override get contentType(): number {
    return MessageContentTypeConst.image;
  }

  override get conversationDigest(): string {
    // Without a caption the filter drops the empty part, so no space trails after the label.
    return [t('base.message.digest.image'), this.caption].filter(Boolean).join(' ');
  }

  /** A message of several pictures need not have an address of its own. */
  override get isStored(): boolean {
    return getImageMessageImages(this).some(({ url }) => url);
  }

  override decodeJSON(json: JsonObject): void {
    this.width = amountOf(json.width);
    this.height = amountOf(json.height);
    this.caption = textOf(json.caption);
    this.mentionUids = textsOf(json.mention_uids);
    this.name = nameOf(json.name) || undefined;
    // An absent or empty list leaves `images` undefined. Without this check
    // `getImageMessageImages` would fall back on the payload itself and turn a single picture into
    // a list of one.
    if (Array.isArray(json.images) && json.images.length > 0) {
      // `filename` goes back to `name`, the key under which the list is read and encoded again.
      // `imageIndex` is dropped, as the place in the array yields it anew.
      this.images = getImageMessageImages(json).map(({ url, width, height, filename }) => ({
        url,
        width,
        height,
        ...(filename && { name: filename }),
      }));
    }
  }

  override encodeJSON(): JsonObject {
    const { width, height, remoteUrl, caption, mentionUids, name, images } = this;
    return {
      width,
      height,
      url: remoteUrl,
      ...(caption && { caption }),
      ...(mentionUids.length > 0 && { mention_uids: mentionUids }),
      ...(name && { name }),
      ...(images?.length && { images }),
    };
  }
}
