import type { ListingState, Visibility } from '../records/vocabulary';

interface Stored {
  listingState?: ListingState;
  visibility: Visibility;
}

/** Whether saving may also publish: what is listed already stays so, unless it goes to another audience. */
export function offersPublication(stored: Stored | undefined, visibility: Visibility | undefined): boolean {
  if (stored?.listingState !== 'published') return true;
  return visibility !== undefined && visibility !== stored.visibility;
}

/** Whether the choice takes it off the market until it is published again. */
export function unlists(stored: Stored | undefined, visibility: Visibility | undefined): boolean {
  return stored?.listingState === 'published' && offersPublication(stored, visibility);
}
