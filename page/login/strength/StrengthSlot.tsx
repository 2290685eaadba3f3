import { useDeferredValue } from 'react';
import { lateCode } from '@/framework/late/lateCode';
import { useLateCode } from '@/framework/late/useLateCode';

const meter = lateCode(() => import('./PasswordStrengthIndicator').then((m) => m.default));

/** The meter brings a long list of common passwords. The form waits neither for that nor for a rating. */
export function StrengthSlot({ password }: { password: string }) {
  const Meter = useLateCode(meter);
  const rated = useDeferredValue(password);
  return Meter && <Meter password={rated} />;
}
