import { useEffect, useState } from 'react';
import { useLatest } from '@/framework/viewModel/useLatest';
import { useCurrentSummarySpaceId } from '../workbench/useCurrentSummarySpaceId';

/** Each space has summaries of its own, so a page about one of them closes when the window goes to another space. */
export function useSpaceLeft(close: () => void): void {
  const spaceId = useCurrentSummarySpaceId();
  const [ownSpaceId] = useState(spaceId);
  const latest = useLatest(close);
  useEffect(() => {
    if (ownSpaceId && spaceId !== ownSpaceId) latest()();
  }, [spaceId, ownSpaceId, latest]);
}
