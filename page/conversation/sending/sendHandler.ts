import { toast } from '@/framework/controls/toast';
import { t } from '@/framework/text/i18n';
import { VoiceFeedback } from '@/voice/clients/voiceFeedback';
import { buildChatSendPlan, type ChatSendOperation } from '../composer/plan/buildPlan';
import { type ChatTransport, executeChatSendPlan } from '../composer/plan/executePlan';
import { settleChatSendExecution } from '../composer/plan/settleExecution';
import type { ChatSendOutcome, ChatSendProgress, ChatSendRequest } from '../contracts';
import { ToastedError } from './sendFailure';

/** Sends one compose, tells the user of each part that failed, and answers what has to go back. */
export async function sendCompose(
  request: ChatSendRequest,
  transport: ChatTransport,
  progress: ChatSendProgress,
): Promise<ChatSendOutcome> {
  VoiceFeedback.shared.submitAll(request.text);
  const plan = buildChatSendPlan(request);
  if (plan.length === 0) toast.error(t('base.conversation.message.sendFailed'));
  progress.setExpectedPartIds(plan.flatMap(({ partIds }) => partIds));
  const enqueued = await executeChatSendPlan(plan, transport, {
    onEnqueued: ({ partIds }) => progress.markPartsEnqueued(partIds),
    onFailed: reportFailure,
  });
  return settleChatSendExecution(request, enqueued);
}

function reportFailure(operation: ChatSendOperation, error: unknown): void {
  if (error instanceof ToastedError) return;
  console.error(`[Conversation] ${operation.kind} operation failed:`, error);
  toast.error(
    operation.kind === 'send_media'
      ? t('base.conversation.upload.fileSendFailed', { values: { name: operation.attachment.file.name } })
      : t('base.conversation.message.sendFailed'),
  );
}
