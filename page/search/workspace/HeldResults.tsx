import { type ReactNode, useLayoutEffect, useRef } from 'react';
import { useLasting } from '@/framework/viewModel/useLasting';

const QUICK_MS = 1000;

interface HeldResultsProps {
  loading: boolean;
  /** There are none to hold. */
  isEmpty: boolean;
  children: ReactNode;
}

/** What was found stays in view until the next answer is there or is long in coming, so that typing brings no flash. */
export function HeldResults({ loading, isEmpty, children }: HeldResultsProps) {
  const isSlow = useLasting(loading, QUICK_MS);
  const found = useRef<ReactNode>(null);
  useLayoutEffect(() => {
    if (!loading) found.current = isEmpty ? null : children;
  });
  return (loading && !isSlow && found.current) || children;
}
