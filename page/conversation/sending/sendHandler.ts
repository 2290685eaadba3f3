import { beginDeed } from '@/framework/controls/deed';
import { t } from '@/framework/text/i18n';
import { VoiceFeedback } from '@/voice/clients/voiceFeedback';
import { isImageFile } from '../composer/parts/fileKinds';
import { buildChatSendPlan, type ChatSendOperation } from '../composer/plan/buildPlan';
import { type ChatTransport, executeChatSendPlan } from '../composer/plan/executePlan';
import { settleChatSendExecution } from '../composer/plan/settleExecution';
import type { AttachmentFile, ChatSendOutcome, ChatSendProgress, ChatSendRequest } from '../contracts';
import { isDrawable } from './localImage';
import { SendRefusal } from './sendFailure';

export const SEND_FAILED = 'base.conversation.message.sendFailed';

/** Tells the user that one operation failed, or without one that nothing was sent. */
export type ReportFailure = (error?: unknown, operation?: ChatSendOperation) => void;

/** Call it when the user sends: the attempt may have to wait, and by then he may be somewhere else. */
export function beginSending(channelKey: string, files: readonly AttachmentFile[]): ReportFailure {
  const complain = beginDeed(SEND_FAILED, channelKey);
  const beginFile = ({ file }: AttachmentFile) =>
    beginDeed('base.conversation.upload.fileSendFailed', `${channelKey} ${file.name}`);
  const ofFiles = new Map(files.map((file) => [file.id, beginFile(file)]));
  return (error, operation) => {
    const words = error instanceof SendRefusal ? error.msg : undefined;
    if (operation?.kind !== 'send_media') return complain(words);
    const { id, file } = operation.attachment;
    const values = { name: file.name };
    ofFiles.get(id)?.(words ?? t('base.conversation.upload.fileSendFailed', { values }));
  };
}

/** Sends one compose, tells the user of each part that failed, and answers what has to go back. */
export async function sendCompose(
  request: ChatSendRequest,
  transport: ChatTransport,
  progress: ChatSendProgress,
  reportFailure: ReportFailure,
): Promise<ChatSendOutcome> {
  VoiceFeedback.shared.submitAll(request.text);
  const plan = await planOf(request);
  if (plan.length === 0) reportFailure();
  progress.setExpectedPartIds(plan.flatMap(({ partIds }) => partIds));
  const enqueued = await executeChatSendPlan(plan, transport, {
    onEnqueued: ({ partIds }) => progress.markPartsEnqueued(partIds),
    onFailed(operation, error) {
      if (!(error instanceof SendRefusal)) console.error(`[Conversation] ${operation.kind} operation failed:`, error);
      reportFailure(error, operation);
    },
  });
  return settleChatSendExecution(request, enqueued);
}

/**
 * A text goes out together with its pictures. One that isn't what its name says would hold them all back, now and at
 * every further try, so it goes as a file, and the text behind it.
 */
async function planOf(request: ChatSendRequest): Promise<ChatSendOperation[]> {
  const plan = buildChatSendPlan(request);
  const parts = plan.flatMap((operation) => ('parts' in operation ? operation.parts : []));
  const images = parts.flatMap((part) => ('image' in part ? part.image : []));
  const drawable = await Promise.all(images.map(isDrawable));
  if (drawable.every(Boolean)) return plan;
  return buildChatSendPlan(request, (file) => isImageFile(file) && drawable[images.indexOf(file)] !== false);
}
