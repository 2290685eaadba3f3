import { MessageContentTypeConst as Type, unsupportMessageTypes } from '@/im/model/contentTypes';
import type { ContentFactory } from '@/imClient/contentRegistry';
import { InteractiveCardContent } from '@/messages/cards/interactiveCardContent';
import { DocumentShareCardContent } from '@/messages/documents/documentShareCardContent';
import { FileContent } from '@/messages/files/fileContent';
import { MergeforwardContent } from '@/messages/forward/mergeforwardContent';
import { GifContent } from '@/messages/images/gifContent';
import { ImageContent } from '@/messages/images/imageContent';
import { Card } from '@/messages/invitations/cardContent';
import { JoinOrganizationContent } from '@/messages/invitations/joinOrganizationContent';
import { LocationContent } from '@/messages/media/locationContent';
import { VideoContent } from '@/messages/media/videoContent';
import { VoiceContent } from '@/messages/media/voiceContent';
import { UnsupportContent } from '@/messages/notices/unsupportContent';
import { LottieSticker } from '@/messages/stickers/stickerContent';
import { ScreenshotContent } from '@/messages/summary/screenshotContent';
import { SummaryCardContent } from '@/messages/summary/summaryCardContent';
import { SummaryNotifyContent } from '@/messages/summary/summaryNotifyContent';
import { RichTextContent } from '@/messages/text/richTextContent';
import { ThreadCreatedContent } from '@/messages/threads/threadCreatedContent';

/**
 * The class of each content type. They are registered on the sign-in page already, because what is decoded without
 * its class stays unknown for good. So a class imports no view.
 */
export const CONTENT_CLASSES: [type: number, create: ContentFactory][] = [
  [Type.image, () => new ImageContent()],
  [Type.gif, () => new GifContent()],
  [Type.voice, () => new VoiceContent()],
  [Type.smallVideo, () => new VideoContent()],
  [Type.location, () => new LocationContent()],
  [Type.card, () => new Card()],
  [Type.file, () => new FileContent()],
  [Type.mergeForward, () => new MergeforwardContent()],
  [Type.richText, () => new RichTextContent()],
  [Type.summaryCard, () => new SummaryCardContent()],
  [Type.joinOrganization, () => new JoinOrganizationContent()],
  [Type.interactiveCard, () => new InteractiveCardContent()],
  [Type.docShareCard, () => new DocumentShareCardContent()],
  [Type.screenshot, () => new ScreenshotContent()],
  [Type.summaryNotify, () => new SummaryNotifyContent()],
  [Type.lottieSticker, () => new LottieSticker()],
  [Type.lottieEmojiSticker, () => new LottieSticker()],
  [Type.threadCreated, () => new ThreadCreatedContent()],
  ...unsupportMessageTypes.map((type): [number, ContentFactory] => [type, () => new UnsupportContent()]),
];
