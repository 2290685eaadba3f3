/*
 * Holds what a summary card tells, read from the payload's snake-case keys and written back under
 * the same ones. Text and numbers pass through converters on the way in, so the card's cell and
 * its helpers can work with plain fields. Empty text and 0 stand for what the payload doesn't
 * tell.
 */
import { t } from '@/framework/text/i18n';
import { MessageContentTypeConst } from '@/im/model/contentTypes';
import { MessageContent, nameOf, textOf } from '@/imClient/contents';
import type { JsonObject } from '@/imClient/frames';
import { numericOf } from '../payload';

/** A finished summary of one or several conversations. */
export class SummaryCardContent extends MessageContent {
  schemaVersion = 1;
  taskId = 0;
  taskNo = '';
  /** Set when the card brings a shared copy, which has an access grant of its own. */
  shareId = '';
  title = '';
  sourceName = '';
  /**
   * The counts are shown from 1 upwards; at 0 the wording leaves them out. This one matters only
   * while the source has no name.
   */
  sourceCount = 0;
  participantCount = 0;
  totalMsgCount = 0;
  preview = '';
  /**
   * Kept as text and parsed when shown. If either end is no readable date, the card shows no time
   * at all.
   */
  timeRangeStart = '';
  timeRangeEnd = '';
  /** 1: the sources are groups. 2: they are members. */
  summaryMode = 1;
  spaceId = '';

  override get contentType(): number {
    return MessageContentTypeConst.summaryCard;
  }

  override get conversationDigest(): string {
    return t('base.message.digest.summaryCard');
  }

  override decodeJSON(json: JsonObject): void {
    // A missing version, or 0, counts as 1.
    this.schemaVersion = numericOf(json.schema_version) || 1;
    this.taskId = numericOf(json.task_id);
    this.taskNo = textOf(json.task_no);
    this.shareId = textOf(json.share_id);
    this.title = nameOf(json.title);
    this.sourceName = nameOf(json.source_name);
    this.sourceCount = numericOf(json.source_count);
    this.participantCount = numericOf(json.participant_count);
    this.totalMsgCount = numericOf(json.total_msg_count);
    this.preview = textOf(json.preview);
    this.timeRangeStart = textOf(json.time_range_start);
    this.timeRangeEnd = textOf(json.time_range_end);
    // Falls back to groups in the same way, so 0 can't be told from a missing mode.
    this.summaryMode = numericOf(json.summary_mode) || 1;
    this.spaceId = textOf(json.space_id);
  }

  override encodeJSON(): JsonObject {
    // Has to keep step with decodeJSON: a key added to one of them alone would be lost when a card
    // is read and sent on.
    return {
      type: this.contentType,
      schema_version: this.schemaVersion,
      task_id: this.taskId,
      task_no: this.taskNo,
      share_id: this.shareId,
      title: this.title,
      source_name: this.sourceName,
      source_count: this.sourceCount,
      participant_count: this.participantCount,
      total_msg_count: this.totalMsgCount,
      preview: this.preview,
      time_range_start: this.timeRangeStart,
      time_range_end: this.timeRangeEnd,
      summary_mode: this.summaryMode,
      space_id: this.spaceId,
    };
  }
}
