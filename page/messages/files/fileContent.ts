/*
 * Holds the content of a file message and converts it to and from the JSON that is sent. The
 * address goes out as `url`, taken from the inherited `remoteUrl`, while the caption and the
 * mentions belong to the text written along with the file.
 */
import { t } from '@/framework/text/i18n';
import { MessageContentTypeConst } from '@/im/model/contentTypes';
import { nameOf, textOf, UploadContent } from '@/imClient/contents';
import type { JsonObject } from '@/imClient/frames';
import { amountOf, textsOf } from '../payload';

export class FileContent extends UploadContent {
  name: string;
  /** Bytes. */
  size: number;
  caption: string;
  mentionUids: string[];

  constructor(file?: File, name = '', extension = '', size = 0, caption = '', mentionUids: string[] = []) {
    super();
    this.file = file;
    this.name = name;
    this.extension = extension;
    this.size = size;
    this.caption = caption;
    this.mentionUids = mentionUids;
  }

  override get contentType(): number {
    return MessageContentTypeConst.file;
  }

  override get conversationDigest(): string {
    // Dropping an empty caption keeps a stray space off the end of the digest.
    return [t('base.message.digest.file'), this.caption].filter(Boolean).join(' ');
  }

  override decodeJSON(json: JsonObject): void {
    this.name = nameOf(json.name);
    this.extension = textOf(json.extension);
    this.size = amountOf(json.size);
    this.caption = textOf(json.caption);
    this.mentionUids = textsOf(json.mention_uids);
  }

  /**
   * An empty caption or mention list leaves its key out altogether, since spreading an empty text
   * or `false` adds nothing.
   */
  override encodeJSON(): JsonObject {
    const { name, extension, size, remoteUrl, caption, mentionUids } = this;
    return {
      name,
      extension,
      size,
      url: remoteUrl,
      ...(caption && { caption }),
      ...(mentionUids.length > 0 && { mention_uids: mentionUids }),
    };
  }
}
