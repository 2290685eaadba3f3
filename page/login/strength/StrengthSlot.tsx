import { lazy, Suspense, useDeferredValue } from 'react';
import { ErrorBoundary } from '@/framework/controls/ErrorBoundary';

const PasswordStrengthIndicator = lazy(() => import('./PasswordStrengthIndicator'));

/** The meter brings a long list of common passwords. The form waits neither for that nor for a rating. */
export function StrengthSlot({ password }: { password: string }) {
  const rated = useDeferredValue(password);
  return (
    <ErrorBoundary fallback={null}>
      <Suspense fallback={null}>
        <PasswordStrengthIndicator password={rated} />
      </Suspense>
    </ErrorBoundary>
  );
}
