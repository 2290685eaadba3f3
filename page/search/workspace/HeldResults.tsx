import { Fragment, type ReactNode, useLayoutEffect, useRef, useState } from 'react';
import { useLasting } from '@/framework/viewModel/useLasting';
import { SearchLoading } from './SearchStates';

interface HeldResultsProps {
  loading: boolean;
  /** There are none to hold. */
  isEmpty: boolean;
  /** The next answer goes into the same view, which keeps its focus. Others are looked at from their beginning. */
  inPlace?: boolean;
  children: ReactNode;
}

/** What was found stays in view until the next answer is there or is long in coming, so that typing brings no flash. */
export function HeldResults({ loading, isEmpty, inPlace = false, children }: HeldResultsProps) {
  const isSlow = useLasting(loading);
  const found = useRef<ReactNode>(null);
  useLayoutEffect(() => {
    if (!loading) found.current = isEmpty ? null : children;
  });
  const [answers, setAnswers] = useState({ count: 0, isAwaited: loading });
  if (loading !== answers.isAwaited) setAnswers({ count: answers.count + Number(!loading), isAwaited: loading });
  // In place, each part would show as it comes, and push away those below.
  const held = found.current ?? (inPlace && <SearchLoading />);
  return <Fragment key={inPlace ? 0 : answers.count}>{(loading && !isSlow && held) || children}</Fragment>;
}
