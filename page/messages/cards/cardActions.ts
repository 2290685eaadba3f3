import { ZERuv } from '@/framework/app/ZERuv';
import { CHANNEL_TYPE_PERSON } from '@/imClient/channelIds';
import { recordOf } from '../payload';

interface CardAction {
  messageId: string;
  /** From `resolveCardActionChannelId`. */
  channelId: string;
  channelType: number;
  actionId: string;
  inputs: Record<string, unknown>;
}

/** Tells the service of a press on a card's submit button. Nothing is tried again here. */
export async function submitCardAction(action: CardAction): Promise<{ accepted: boolean; replay: boolean }> {
  const reply = recordOf(
    await ZERuv.apiClient.post('message/card/action', {
      message_id: action.messageId,
      channel_id: action.channelId,
      channel_type: action.channelType,
      action_id: action.actionId,
      inputs: action.inputs,
      client_token: ZERuv.shared.generateUUID(),
    }),
  );
  return { accepted: reply.accepted !== false, replay: Boolean(reply.replay) };
}

/** A received message of a person chat may name its receiver as its channel; the service wants the other person. */
export function resolveCardActionChannelId(
  channelType: number,
  channelId: string,
  senderUid: string,
  ownUid: string,
): string {
  return channelType === CHANNEL_TYPE_PERSON && channelId === ownUid && senderUid ? senderUid : channelId;
}

/** Whether the user is asked to try again, rather than told of a failure. */
export function isRetryableCardActionError(error: unknown): boolean {
  const { status } = recordOf(error);
  return status === 409 || (typeof status === 'number' && status >= 500);
}
