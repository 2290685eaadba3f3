/*
 * Maps the number of a message's content type to the React component that draws it. A lookup goes
 * through three stages: the list of unsupported types, the table of cells, and the test for system
 * types. The first that applies decides, and a number that none of them knows yields undefined,
 * which leaves the choice to the caller.
 */
import type { ComponentType } from 'react';
import { InteractiveCardCell } from '@/bots/cards/InteractiveCardCell';
import { MessageContentTypeConst as Type, unsupportMessageTypes } from '@/im/model/contentTypes';
import { isSystemContentType } from '@/imClient/contentRegistry';
import { BuiltInContentType } from '@/imClient/contents';
import type { CellProps } from '@/messages/contracts';
import { DocumentShareCardCell } from '@/messages/documents/DocumentShareCardCell';
import { FileCell } from '@/messages/files/FileCell';
import { MergeforwardCell } from '@/messages/forward/MergeforwardCell';
import { GifCell } from '@/messages/images/GifCell';
import { ImageCell } from '@/messages/images/ImageCell';
import {
  ApproveGroupMemberCell,
  CardCell,
  JoinOrganizationCell,
  SignalMessageCell,
} from '@/messages/invitations/cells';
import { LocationCell } from '@/messages/media/LocationCell';
import { VideoCell } from '@/messages/media/VideoCell';
import { VoiceCell } from '@/messages/media/VoiceCell';
import { SystemCell } from '@/messages/notices/SystemCell';
import { HistorySplitCell, TimeCell } from '@/messages/notices/separators';
import { TypingCell } from '@/messages/notices/TypingCell';
import { UnsupportCell } from '@/messages/notices/unshownCells';
import { LottieStickerCell } from '@/messages/stickers/LottieStickerCell';
import { ScreenshotCell, SummaryNotifyCell } from '@/messages/summary/noticeCells';
import { SummaryCardCell } from '@/messages/summary/SummaryCardCell';
import { RichTextCell, TextCell } from '@/messages/text/textCells';
import { ThreadCreatedCell } from '@/messages/threads/ThreadCreatedCell';

/**
 * The keys come from two sets of constants, whose numbers must not overlap: in an object literal
 * the later entry replaces the earlier. Types may share a cell, as both Lottie stickers do. The
 * type promises a component for any number, but a lookup can still come back undefined, so read
 * the table through cellOf.
 */
const CELLS: Record<number, ComponentType<CellProps>> = {
  [Type.image]: ImageCell,
  [Type.mergeForward]: MergeforwardCell,
  [Type.historySplit]: HistorySplitCell,
  [Type.typing]: TypingCell,
  [Type.time]: TimeCell,
  [BuiltInContentType.text]: TextCell,
  [Type.richText]: RichTextCell,
  [Type.interactiveCard]: InteractiveCardCell,
  [Type.gif]: GifCell,
  [Type.voice]: VoiceCell,
  [Type.smallVideo]: VideoCell,
  [Type.location]: LocationCell,
  [Type.card]: CardCell,
  [Type.lottieSticker]: LottieStickerCell,
  [Type.lottieEmojiSticker]: LottieStickerCell,
  [Type.file]: FileCell,
  [Type.summaryCard]: SummaryCardCell,
  [Type.joinOrganization]: JoinOrganizationCell,
  [Type.docShareCard]: DocumentShareCardCell,
  [Type.screenshot]: ScreenshotCell,
  [Type.summaryNotify]: SummaryNotifyCell,
  [BuiltInContentType.signalMessage]: SignalMessageCell,
  [BuiltInContentType.encrypted]: SignalMessageCell,
  [Type.approveGroupMember]: ApproveGroupMemberCell,
  [Type.threadCreated]: ThreadCreatedCell,
};

/** Without an answer the cell of unknown content draws the message. */
export function cellOf(contentType: number): ComponentType<CellProps> | undefined {
  // Asked before the table, so a listed type is drawn as unsupported even if it has a cell of its
  // own.
  if (unsupportMessageTypes.includes(contentType)) return UnsupportCell;
  // An entry in the table wins over the general system cell. A system type therefore needs one
  // only if it is to look different from other notices.
  return CELLS[contentType] ?? (isSystemContentType(contentType) ? SystemCell : undefined);
}
