import { Zoz } from '@/framework/analytics/zoz';
import { ZERuv } from '@/framework/app/ZERuv';

/** The user has gone from the contacts to a chat. */
export function trackContactMessage(uid: string, isBot: boolean): void {
  Zoz.shared.track('contact_message_clicked', {
    object_id: uid,
    contact_type: isBot ? 'ai' : 'user',
    is_ai: isBot,
    space_id: ZERuv.shared.currentSpaceId || undefined,
  });
}
