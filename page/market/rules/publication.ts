import type { ListingState, Visibility } from '../records/vocabulary';

/** Whether saving may also publish: what is listed already stays so, unless it goes to another audience. */
export function offersPublication(
  stored: { listingState?: ListingState; visibility: Visibility } | undefined,
  visibility: Visibility | undefined,
): boolean {
  if (stored?.listingState !== 'published') return true;
  return visibility !== undefined && visibility !== stored.visibility;
}
