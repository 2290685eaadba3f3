/*
 * Shows a delivery status as a toned icon. A status without an entry in the table gets the clock,
 * so a newly added one does too.
 */
import { Clock } from 'lucide-react';
import { type Tone, ToneIcon } from '@/framework/controls/ToneIcon';
import type { DeliveryStatus } from './gateway/records';

export const DELIVERY_TONES: { [Status in DeliveryStatus]?: Tone } = {
  delivered: 'success',
  partially_delivered: 'warning',
  not_delivered: 'error',
};

export function DeliveryIcon({ status, size = 16 }: { status: DeliveryStatus; size?: number }) {
  const tone = DELIVERY_TONES[status];
  return tone ? <ToneIcon tone={tone} size={size} /> : <Clock size={size} />;
}
