import { useEffect, useEffectEvent } from 'react';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import { ReviewRequests } from '../client/ReviewRequests';
import type { OwnPlugin } from './ownRows';

/** What the user submitted, for a list of their own plugins. That may learn first that one was turned down. */
export function useOwnReviews(listed: readonly Pick<OwnPlugin, 'id' | 'displayStatus'>[]): ReviewRequests {
  const reviews = useViewModel(() => ReviewRequests.ofUser());
  const askForReasons = useEffectEvent(() => {
    const lacksReason = listed.some(
      ({ id, displayStatus }) => displayStatus === 'rejected' && !reviews.stateByPlugin.get(id)?.rejected,
    );
    if (lacksReason && !reviews.isLoading) reviews.refresh();
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: it runs once for each answer
  useEffect(() => askForReasons(), [listed]);
  return reviews;
}
