import { useViewModel } from '@/framework/viewModel/useViewModel';
import { SpaceRoleVM } from './SpaceRoleVM';

/** Whether the user decides what the current space publishes. */
export function useSpaceRole(): { role: number | undefined; isReviewer: boolean; loading: boolean } {
  const { role, isReviewer, isLoading } = useViewModel(() => new SpaceRoleVM());
  return { role, isReviewer, loading: isLoading };
}
